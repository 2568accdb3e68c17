#pragma once

namespace engine {

// Sets forward what `Time` tells, ticks and date alike. For time that has passed in the game and that nobody waited
// for.
void skip_time(double seconds);

// Puts the date so far ahead of the true one, as somebody who sets the device's clock (negative: behind). Ticks go on.
void set_clock_ahead(double seconds);

// While they are held only skip_time() moves the ticks and the date, however long the machine takes for its work.
void hold_clocks(bool on);

} // namespace engine
