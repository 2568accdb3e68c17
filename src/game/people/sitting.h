#pragma once

class Walker;

// One step toward the pose of somebody on a chair. `seat_y`: from the ground; `share`: of the way that is left.
void sit(Walker &sitter, float seat_y, float share);
