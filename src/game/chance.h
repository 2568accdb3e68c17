#pragma once

#include <godot_cpp/variant/utility_functions.hpp>

// Random values from the engine's own generator, for things that may differ from run to run.
namespace chance {

inline float between(float from, float to) { return float(godot::UtilityFunctions::randf_range(from, to)); }
inline float within(float reach) { return between(-reach, reach); }
inline float angle() { return between(0, 6.2831855f); }
inline bool happens(float probability) { return godot::UtilityFunctions::randf() < probability; }
inline int index(int64_t count) { return int(godot::UtilityFunctions::randi() % count); } // count above 0

// A range to draw from, kept as one value.
struct Range {
    float least, most;
    float draw() const { return between(least, most); }
};

} // namespace chance
