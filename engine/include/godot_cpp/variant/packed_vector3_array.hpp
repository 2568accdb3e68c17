#pragma once

#include <godot_cpp/variant/packed_array.hpp>
#include <godot_cpp/variant/vector3.hpp>

namespace godot {

PACKED_ARRAY_CLASS(PackedVector3Array, Vector3);

} // namespace godot
