#pragma once

#include <gdextension_interface.h>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/string.hpp>

namespace engine {

// Loads the library that the extension file names, then calls its entry function, and its initializer for each level.
godot::Error load_extension(const godot::String &configuration);
// Starts an extension whose entry function is already linked in, as in tests.
godot::Error start_extension(GDExtensionInitializationFunction entry);
// Calls the terminators, last level first. The library stays loaded: its statics are destroyed when the program ends.
void stop_extensions();

} // namespace engine
