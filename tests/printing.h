#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <concepts>
#include <ostream>

namespace godot {

// What a failed comparison shows. Otherwise it is 0 for any Variant, and bytes for a text.
template <typename T>
    requires std::constructible_from<Variant, const T &> && std::is_class_v<T>
void PrintTo(const T &value, std::ostream *out) {
    *out << Variant(value).stringify().utf8().get_data();
}

} // namespace godot
