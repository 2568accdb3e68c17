#pragma once

#include <godot_cpp/classes/image.hpp>

namespace engine {

// Puts the image into `texture` (0: a new one) with mipmaps, linear filter and clamped edges. Returns the texture's
// OpenGL name. Needs a current OpenGL context.
uint32_t upload_picture(const godot::Image &image, uint32_t texture);
// Does nothing without an OpenGL context, so destructors may call it even after the context is gone.
void delete_texture(uint32_t texture);

} // namespace engine
