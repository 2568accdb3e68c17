#pragma once

#include <gdextension_interface.h>
#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/string.hpp>

namespace godot {

class Variant;

class CallableCustom {
    friend class Callable;
    uint32_t holders = 0;

public:
    typedef bool (*CompareEqualFunc)(const CallableCustom *a, const CallableCustom *b);
    typedef bool (*CompareLessFunc)(const CallableCustom *a, const CallableCustom *b);

    virtual ~CallableCustom() = default;
    virtual uint32_t hash() const = 0;
    virtual String get_as_text() const = 0;
    virtual CompareEqualFunc get_compare_equal_func() const = 0;
    virtual CompareLessFunc get_compare_less_func() const = 0;
    virtual bool is_valid() const;           // by default, true if it has no object or the object still exists
    virtual ObjectID get_object() const = 0; // 0: the callable has no object
    // By default, the number of arguments is unknown, and calls with any number are accepted.
    virtual int get_argument_count(bool &is_valid) const {
        is_valid = false;
        return 0;
    }
    virtual void call(const Variant **arguments, int count, Variant &result, GDExtensionCallError &error) const = 0;
};

} // namespace godot
