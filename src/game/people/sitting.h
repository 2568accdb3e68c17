#pragma once

class Walker;

// Moves somebody one step closer to sitting on a chair. `seat_y`: the height of the seat above the ground; `share`: the
// fraction of the remaining movement to make.
void sit(Walker &sitter, float seat_y, float share);
