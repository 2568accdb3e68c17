#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace godot {
class Node;
}

namespace engine {

// The nodes of a .tscn file, outside the tree. Null with an error line when the file or its root's class is missing.
godot::Node *instantiate_scene(const godot::String &path);

// Replaces the references in a value from a scene or resource file with the resources that they name.
godot::Variant resolve_references(const godot::Variant &value);

} // namespace engine
