#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

// Exists as a type only: no object has a script here.
class Script : public Resource {
    GDCLASS(Script, Resource)

protected:
    static void _bind_methods() {}
};

} // namespace godot
