#pragma once

#include <godot_cpp/variant/packed_array.hpp>
#include <godot_cpp/variant/string.hpp>

namespace godot {

PACKED_ARRAY_CLASS(PackedStringArray, String);

} // namespace godot
