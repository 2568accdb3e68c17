#pragma once

namespace engine {

void register_picture_classes(); // images, textures and their file formats; called by register_render_classes

} // namespace engine
