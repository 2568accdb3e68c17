#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace godot {
class Node;
}

namespace engine {

// Creates the nodes of a .tscn file, outside the tree. Prints an error and returns null if the file is missing or
// damaged, or if its root's class is unknown.
godot::Node *instantiate_scene(const godot::String &path);

// Replaces the references in a value from a scene or resource file with the resources that they name.
godot::Variant resolve_references(const godot::Variant &value);

} // namespace engine
