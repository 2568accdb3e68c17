#pragma once

#include <godot_cpp/classes/node3d.hpp>

using namespace godot;

// The root of the farm that is played. So far only what others read of it.
class World : public Node3D {
    GDCLASS(World, Node3D)

public:
    Vector3 cam_target; // the point that the camera looks at

protected:
    static void _bind_methods() {}
};
