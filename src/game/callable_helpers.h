#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/variant/callable_custom.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <functional>

using namespace godot;

// A function object as an engine callable. It belongs to an owner and is valid as long as that one lives, so what it
// captured of the owner may be a plain pointer. Nobody calls an invalid callable: that is the only guard.
// Source: shell/callable_helpers.cpp.
class FnCallable : public CallableCustom {
public:
    using Function = std::function<Variant(const Variant **arguments, int count)>;

    FnCallable(Object *owner, Function function);

    ObjectID get_object() const override { return owner; }
    void call(const Variant **arguments, int count, Variant &result, GDExtensionCallError &error) const override;
    uint32_t hash() const override;
    String get_as_text() const override { return "FnCallable"; }
    CompareEqualFunc get_compare_equal_func() const override;
    CompareLessFunc get_compare_less_func() const override;
    bool is_valid() const override;

private:
    Function function;
    ObjectID owner; // 0: belongs to nobody, always valid
};

// For handlers that don't need what the caller hands over; takes any number of arguments and answers nil. Every call
// makes a callable that equals no other: who wants to disconnect one keeps the value that he connected.
Callable fn(Object *owner, std::function<void()> function);
// For a signal that hands over one text.
Callable fn_text(Object *owner, std::function<void(const String &)> function);
// The function reads the arguments itself and answers for the call.
Callable fn_args(Object *owner, FnCallable::Function function);

// Calls the function once, after that much game time, also while the game is paused; not when the owner has gone.
void after(Object *owner, double seconds, std::function<void()> function);

// The object in a variant; null once it has been freed, when it is of another class, and for any other value.
template <typename T> T *vcast(const Variant &value) {
    return value.get_type() == Variant::OBJECT ? Object::cast_to<T>(value) : nullptr;
}
