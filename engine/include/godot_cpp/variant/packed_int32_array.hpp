#pragma once

#include <godot_cpp/variant/packed_array.hpp>

namespace godot {

PACKED_ARRAY_CLASS(PackedInt32Array, int32_t);

} // namespace godot
