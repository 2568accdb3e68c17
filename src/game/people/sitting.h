#pragma once

class Walker;

// Moves somebody one step closer to sitting on a chair. `seat_y`: the height of the seat above the ground; `share`: how
// much of the remaining way to cover.
void sit(Walker &sitter, float seat_y, float share);
