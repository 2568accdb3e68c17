#pragma once

#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/node.hpp>

namespace godot {

// Sets the environment of its viewport's 3D world. If a world has several of these nodes, the first one counts.
class WorldEnvironment : public Node {
    GDCLASS(WorldEnvironment, Node)

    Ref<Environment> environment;

protected:
    static void _bind_methods();
    void _notification(int what);

public:
    void set_environment(const Ref<Environment> &new_environment) { environment = new_environment; }
    Ref<Environment> get_environment() const { return environment; }
};

} // namespace godot
