#pragma once

#include <godot_cpp/core/object.hpp>

// The water manager attaches a tank to every node that uses water; nodes without one never run dry.
inline bool tank_is_dry(const godot::Object *node) {
    static const godot::StringName water("water");
    if (!node->has_meta(water)) return false;
    godot::Dictionary tank = node->get_meta(water);
    return float(tank["level"]) <= 0;
}
