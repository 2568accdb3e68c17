#pragma once

namespace engine {

void register_picture_classes(); // images, textures and their file formats; by register_render_classes

} // namespace engine
