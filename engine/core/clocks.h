#pragma once

namespace engine {

// Sets forward what `Time` tells, ticks and date alike. For time that has passed in the game and that nobody waited
// for.
void skip_time(double seconds);

} // namespace engine
