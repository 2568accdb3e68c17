#pragma once

namespace godot {
class Node3D;
}

using namespace godot;

class World;

// The driver compiles a shader when it is first drawn, which freezes the picture. So behind the loading screen a speck
// of everything that the farm may ever show is put before the camera, by daylight and by lamplight. The caller shows
// the returned node's children in order, a few a frame, and frees it. Source: quality/rehearsal.cpp.
Node3D *rehearse(World *world);
