#pragma once

#include "engine/core/registration.h"
#include "engine/core/startup.h"
#include "engine/render/gl_context.h"
#include "engine/scene/frame_hooks.h"
#include "source_dir.h"
#include "src/game/hotspot.h"
#include "src/game/net.h"
#include "src/game/save.h"
#include "src/game/sfx.h"
#include "src/library_entry.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <ctime>

// The processor time of this thread: other programs and waiting don't count.
inline double busy_s() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

// Once for all benchmarks of the program: the game's classes, and the real project's files.
inline void start_game() {
    static const bool started = [] {
        engine::CoreOptions options;
        options.project = SOWBROOK_SOURCE_DIR "/project";
        options.user_data = "/tmp/sowbrook_bench";
        options.log_file = false;
        engine::start_core(options);
        engine::register_classes_above_core();
        init(MODULE_INITIALIZATION_LEVEL_SCENE);
        return true;
    }();
    (void)started;
}

// A running tree on an upright phone's screen, with the singletons that a farm needs.
inline SceneTree *start_tree() {
    start_game();
    engine::make_offscreen_context();
    engine::headless = true;
    SceneTree *tree = memnew(SceneTree);
    Window *root = tree->get_root();
    root->set_size(Vector2i(720, 1560));
    tree->_start();
    for (Node *singleton : std::initializer_list<Node *>{memnew(Save), memnew(Sfx), memnew(Net), memnew(Hotspot)})
        root->add_child(singleton);
    return tree;
}
