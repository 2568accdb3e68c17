#pragma once

#include <godot_cpp/variant/packed_array.hpp>

namespace godot {

PACKED_ARRAY_CLASS(PackedInt64Array, int64_t);

} // namespace godot
