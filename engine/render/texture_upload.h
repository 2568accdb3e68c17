#pragma once

#include <godot_cpp/classes/image.hpp>

namespace engine {

// Puts the image into `texture` (0: a new one) with mipmaps, linear filter and clamped edges, and returns its name.
// Needs a current context.
uint32_t upload_picture(const godot::Image &image, uint32_t texture);
// For destructors: does nothing without a context.
void delete_texture(uint32_t texture);

} // namespace engine
