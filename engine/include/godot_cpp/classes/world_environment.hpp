#pragma once

#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/node.hpp>

namespace godot {

// Applies to the 3D world of its viewport. Only the first one in each world counts.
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
