#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace godot {

// An Array whose type says what it is meant to hold. It shares the content of the Array it is made from, unchecked.
template <typename T> class TypedArray : public Array {
public:
    using Array::Array;
    TypedArray() = default;
    TypedArray(const Array &array) : Array(array) {}
    TypedArray(const Variant &array) : Array(array.operator Array()) {}
};

} // namespace godot
