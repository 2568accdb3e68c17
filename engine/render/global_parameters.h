#pragma once

#include <godot_cpp/variant/string_name.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace engine {

// The values of "global uniform" variables, which all materials share. They are in the block "Globals" (binding 3);
// `TranslatedShader::head` declares it if the shader uses any of them.
void set_global_parameter(const godot::StringName &name, const godot::Variant &value);
godot::Variant get_global_parameter(const godot::StringName &name); // nil: unknown
void reset_global_parameters();                                     // back to the values that the project declares
// Uploads what has changed and binds the block.
void bind_global_parameters();

} // namespace engine
