#pragma once

#include <godot_cpp/variant/packed_array.hpp>

namespace godot {

PACKED_ARRAY_CLASS(PackedFloat64Array, double);

} // namespace godot
