#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace godot {

// An Array that says what it is meant to hold. Made from an Array it shares it, whatever that one holds.
template <typename T> class TypedArray : public Array {
public:
    using Array::Array;
    TypedArray() = default;
    TypedArray(const Array &array) : Array(array) {}
    TypedArray(const Variant &array) : Array(array.operator Array()) {}
};

} // namespace godot
