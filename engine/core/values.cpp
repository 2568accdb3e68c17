/*
 * Makes the JSON, random number, geometry and regular expression classes known to ClassDB in one
 * call, which has to precede any lookup by name.
 */
#include "engine/core/values.h"

#include <godot_cpp/classes/geometry2d.hpp>
#include <godot_cpp/classes/json.hpp>
#include <godot_cpp/classes/random_number_generator.hpp>
#include <godot_cpp/classes/reg_ex.hpp>

namespace engine {

void register_value_classes() {
    GDREGISTER_CLASS(godot::JSON);
    GDREGISTER_CLASS(godot::RandomNumberGenerator);
    GDREGISTER_CLASS(godot::Geometry2D);
    GDREGISTER_CLASS(godot::RegExMatch);
    GDREGISTER_CLASS(godot::RegEx);
}

} // namespace engine
