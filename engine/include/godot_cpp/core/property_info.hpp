#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <vector>

namespace godot {

enum PropertyHint {
    PROPERTY_HINT_NONE = 0,
    PROPERTY_HINT_RANGE = 1,
    PROPERTY_HINT_ENUM = 2,
    PROPERTY_HINT_RESOURCE_TYPE = 17,
    PROPERTY_HINT_ARRAY_TYPE = 31,
    PROPERTY_HINT_NODE_TYPE = 34,
};

enum PropertyUsageFlags {
    PROPERTY_USAGE_NONE = 0,
    PROPERTY_USAGE_STORAGE = 2, // copied by duplicate(); the game also compares primitive meshes by these properties
    PROPERTY_USAGE_EDITOR = 4,
    PROPERTY_USAGE_DEFAULT = PROPERTY_USAGE_STORAGE | PROPERTY_USAGE_EDITOR,
};

struct PropertyInfo {
    Variant::Type type = Variant::NIL;
    StringName name;
    StringName class_name;
    uint32_t hint = PROPERTY_HINT_NONE;
    String hint_string;
    uint32_t usage = PROPERTY_USAGE_DEFAULT;

    PropertyInfo() = default;
    PropertyInfo(Variant::Type type, const StringName &name, uint32_t hint = PROPERTY_HINT_NONE,
                 const String &hint_string = String(), uint32_t usage = PROPERTY_USAGE_DEFAULT,
                 const StringName &class_name = StringName())
        : type(type), name(name), class_name(class_name), hint(hint), hint_string(hint_string), usage(usage) {}
};

struct MethodInfo {
    StringName name;
    std::vector<PropertyInfo> arguments;

    MethodInfo() = default;
    template <typename... A>
    MethodInfo(const StringName &name, const A &...arguments) : name(name), arguments{PropertyInfo(arguments)...} {}
};

} // namespace godot
