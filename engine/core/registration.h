#pragma once

// Each folder registers its classes here, base classes first.

namespace engine {

void register_core_classes();   // engine/core
void register_scene_classes();  // engine/scene
void register_render_classes(); // engine/render
void register_gui_classes();    // engine/gui
void register_audio_classes();  // engine/audio
void register_net_classes();    // engine/net

// start_core() has already registered the core's classes.
inline void register_classes_above_core() {
    register_scene_classes();
    register_render_classes();
    register_gui_classes();
    register_audio_classes();
    register_net_classes();
}

} // namespace engine
