#pragma once

#include <godot_cpp/variant/variant.hpp>

// How a Variant stores types that are too large for its own bytes.

namespace godot {

template <typename T> struct Variant::Boxed {
    uint32_t refs;
    T value;
};

template <typename T> void Variant::box(Type new_type, const T &value) {
    type = new_type;
    pointer = new Boxed<T>{1, value};
}

template <typename T> const T &Variant::boxed() const { return static_cast<const Boxed<T> *>(pointer)->value; }

} // namespace godot
