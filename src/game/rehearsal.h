#pragma once

namespace godot {
class Node3D;
}

using namespace godot;

class World;

// The driver makes a shader when it is first drawn, and the picture stands still meanwhile. So behind the loading
// screen a speck of everything that the farm may show one day stands before the camera, by daylight and by lamplight.
// The caller shows its children in their order, a few a frame, and frees it. Source: quality/rehearsal.cpp.
Node3D *rehearse(World *world);
