#pragma once

#include <godot_cpp/variant/packed_array.hpp>
#include <godot_cpp/variant/vector2.hpp>

namespace godot {

PACKED_ARRAY_CLASS(PackedVector2Array, Vector2);

} // namespace godot
