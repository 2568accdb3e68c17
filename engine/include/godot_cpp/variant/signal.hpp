#pragma once

#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/string_name.hpp>

namespace godot {

class Object;

// A reference to an object's signal, to store and pass on; it can't be sent over the network.
class Signal {
    ObjectID object;
    StringName name;

public:
    Signal() = default;
    Signal(const Object *object, const StringName &name);
    Object *get_object() const;
    ObjectID get_object_id() const { return object; }
    StringName get_name() const { return name; }
    bool operator==(const Signal &other) const { return object == other.object && name == other.name; }
    bool operator!=(const Signal &other) const { return !(*this == other); }
};

} // namespace godot
