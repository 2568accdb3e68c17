#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace engine {

// ResourceLoader picks a reader by file extension ("svg", "gdshader", "wav" …). A reader returns null if the file is
// damaged.
using ResourceReader = godot::Ref<godot::Resource> (*)(const godot::String &path);
void register_resource_format(const char *extension, ResourceReader reader);

// Releases every loaded resource, at the end of the program.
void drop_resources();

} // namespace engine
