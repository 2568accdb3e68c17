#pragma once

// Each folder registers its classes here, base classes first; start_engine() calls them in this order.

namespace engine {

void register_core_classes();   // engine/core
void register_scene_classes();  // engine/scene
void register_render_classes(); // engine/render
void register_gui_classes();    // engine/gui
void register_audio_classes();  // engine/audio
void register_net_classes();    // engine/net

} // namespace engine
