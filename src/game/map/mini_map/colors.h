#pragma once

#include "src/game/models/kit/parts.h"

// Colours used both on the cards of the farm's areas and on the shared map seen from above.
namespace map_colors {

inline constexpr Color DARK(0.08f, 0.08f, 0.1f), NAME_EDGE(0, 0, 0, 0.55f);
inline constexpr Color OWN_LAND = parts::Paint("5a9e34"), HERE = parts::Paint("ffd54f");
inline constexpr Color PLAYER = parts::Paint("ff5252"), TRUCK = parts::Paint("ffa726");

} // namespace map_colors
