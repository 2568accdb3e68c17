#pragma once

#include <godot_cpp/variant/string_name.hpp>

#include <vector>

namespace godot {

// "Body/ArmR" names a node; "rotation:z" a property and one component of it, for tweens.
class NodePath {
    friend class Variant;
    friend struct engine::Inside;

    String path;
    std::vector<StringName> names() const; // the parts between the slashes, up to the first colon

public:
    NodePath() = default;
    NodePath(const String &path) : path(path) {}
    NodePath(const char *path) : path(path) {}
    template <std::same_as<Variant> V> explicit NodePath(const V &value) : NodePath(value.operator godot::NodePath()) {}
    bool is_empty() const { return path.is_empty(); }
    bool is_absolute() const { return path.begins_with("/"); }
    operator String() const { return path; }
    bool operator==(const NodePath &other) const { return path == other.path; }
    bool operator!=(const NodePath &other) const { return !(path == other.path); }
};

} // namespace godot
