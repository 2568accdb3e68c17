#pragma once

namespace engine {

void register_mesh_classes(); // meshes, their tools and the nodes that draw them; called by register_render_classes

} // namespace engine
