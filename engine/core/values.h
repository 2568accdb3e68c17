#pragma once

// Registers JSON, random numbers, geometry and regular expressions, for register_core_classes().

namespace engine {

void register_value_classes();

} // namespace engine
