#pragma once

// The value half of the core: its classes, for register_core_classes().

namespace engine {

void register_value_classes();

} // namespace engine
