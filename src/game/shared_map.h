#pragma once

#include <godot_cpp/classes/node3d.hpp>

class World;

using namespace godot;

// The landscape in which the farms of up to four players lie. Alone it is never on.
class SharedMap : public Node3D {
    GDCLASS(SharedMap, Node3D)

public:
    World *world = nullptr;
    bool on = false; // its scenery and the others' farms stand

protected:
    static void _bind_methods() {}
};
