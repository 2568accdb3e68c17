#pragma once

#include <godot_cpp/variant/color.hpp>
#include <godot_cpp/variant/packed_array.hpp>

namespace godot {

PACKED_ARRAY_CLASS(PackedColorArray, Color);

} // namespace godot
