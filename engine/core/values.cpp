#include "engine/core/values.h"

#include <godot_cpp/classes/random_number_generator.hpp>

namespace engine {

void register_value_classes() { GDREGISTER_CLASS(godot::RandomNumberGenerator); }

} // namespace engine
