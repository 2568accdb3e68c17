#pragma once

#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/string_name.hpp>

namespace godot {

class Array;
class CallableCustom;
class Object;
class Variant;

// A method of an object by name, or a custom callable. A callable never keeps its object alive.
class Callable {
    friend struct engine::Inside;
    friend class Variant;
    CallableCustom *custom = nullptr; // shared, with a reference count
    ObjectID object;
    StringName method;
    operator String() const;

public:
    Callable() = default;
    Callable(const Object *object, const StringName &method);
    Callable(CallableCustom *custom); // takes ownership
    Callable(const Callable &other);
    Callable(Callable &&other) noexcept;
    ~Callable();
    Callable &operator=(const Callable &other);
    Callable &operator=(Callable &&other) noexcept;

    bool is_null() const { return !custom && !object.is_valid(); }
    bool is_custom() const { return custom != nullptr; }
    bool is_valid() const; // false if the callable is empty or its object is gone
    Object *get_object() const;
    ObjectID get_object_id() const;
    StringName get_method() const { return method; }
    CallableCustom *get_custom() const { return custom; }
    int64_t hash() const;

    // An invalid callable does nothing and returns nil.
    template <typename... A> Variant call(const A &...arguments) const; // in variant.hpp
    template <typename... A> void call_deferred(const A &...arguments) const;
    template <typename... A> Callable bind(const A &...arguments) const; // bound arguments follow the caller's own

    Variant callp(const Variant *const *arguments, int count) const;
    void callp_deferred(const Variant *const *arguments, int count) const;
    Callable bindp(const Variant *const *arguments, int count) const;
    // Whether the called method can take this many arguments.
    bool accepts(int count) const;

    bool operator==(const Callable &other) const;
    bool operator!=(const Callable &other) const { return !(*this == other); }
};

} // namespace godot
