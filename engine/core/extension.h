#pragma once

#include <gdextension_interface.h>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/string.hpp>

namespace engine {

// The library named by the extension file: loads it, calls its entry and its initializer for each level.
godot::Error load_extension(const godot::String &configuration);
// The same for an entry that is linked in, as tests do.
godot::Error start_extension(GDExtensionInitializationFunction entry);
// Calls the terminators, last level first. The library itself stays: its statics die when the program ends.
void stop_extensions();

} // namespace engine
