#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace engine {

// ResourceLoader asks these by file extension ("svg", "gdshader", "wav" …). Null: the file is damaged.
using ResourceReader = godot::Ref<godot::Resource> (*)(const godot::String &path);
void register_resource_format(const char *extension, ResourceReader reader);

// At the end of the program: lets go of everything that was loaded.
void drop_resources();

} // namespace engine
