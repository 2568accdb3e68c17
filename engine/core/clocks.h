#pragma once

namespace engine {

// Moves the ticks and the date of `Time` forward, for game time that passed without real waiting.
void skip_time(double seconds);

// Sets the date ahead of the real one (negative: behind), as if the player had changed the device's clock. The ticks
// are not affected.
void set_clock_ahead(double seconds);

// While the clocks are held, only skip_time() moves the ticks and the date, however slow the machine is.
void hold_clocks(bool on);

} // namespace engine
