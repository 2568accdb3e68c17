#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace godot {

// An Array with a declared element type, which isn't checked. It shares the content of the Array that it is created
// from.
template <typename T> class TypedArray : public Array {
public:
    using Array::Array;
    TypedArray() = default;
    TypedArray(const Array &array) : Array(array) {}
    TypedArray(const Variant &array) : Array(array.operator Array()) {}
};

} // namespace godot
