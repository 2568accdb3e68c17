#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace godot {
class Node;
}

namespace engine {

// The nodes of a .tscn file, outside the tree. Null with an error line when the file or its root's class is missing.
godot::Node *instantiate_scene(const godot::String &path);

// A value as scene and resource files have it: references become the resources they mean.
godot::Variant resolve_references(const godot::Variant &value);

} // namespace engine
