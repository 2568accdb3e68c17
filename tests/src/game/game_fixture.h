#pragma once

#include "engine/core/clocks.h"
#include "engine/core/project_settings.h"
#include "engine/core/system.h"
#ifndef GDEXTENSION
#include "engine/render/text/glyph_atlas.h"
#include "engine/render/text/text.h"
#endif
#include "src/game/models.h"
#include "src/game/pet_models.h"
#include "src/game/save.h"
#include "src/game/shared_map.h"
#include "src/game/ui.h"
#include "src/game/world.h"
#include "src/library_entry.h"
#include "src/texts.h"
#include "tests/engine/scene/scene_fixture.h"

#include <godot_cpp/classes/json.hpp>

// The real project's files, and a data folder beside them.
void use_project_files(const std::filesystem::path &user);

// The game's classes in a tree without a window, with the project's files and a data folder of its own.
class GameTest : public SceneTest {
protected:
    void SetUp() override {
        if (!ClassDB::class_exists("Main")) {
            if (!ClassDB::class_exists("Object")) engine::register_core_classes();
            engine::register_classes_above_core();
            init(MODULE_INITIALIZATION_LEVEL_SCENE);
        }
#ifndef GDEXTENSION
        engine::get_default_font(); // these two stay for ever
        engine::world_glyphs().get_page(0);
#endif
        SceneTest::SetUp();
        use_project_files(folder / "user");
    }
    void TearDown() override {
        set_switches({});
        statics2_models(); // these empty their caches
        statics_pet_models();
        statics_shared_map();
        statics_ui();
        statics_world();
        SceneTest::TearDown();
    }
    static void set_switches(const std::vector<std::string> &switches) {
        engine::set_command_line({}, switches, false);
    }
    // The singleton as the project has it.
    Save *open_save() { return add<Save>("Save"); }
    // Plays until the condition holds; false when that takes too long.
    bool play_until(const std::function<bool()> &holds, double limit_s = 10) {
        for (double t = 0; t < limit_s; t += 1.0 / 60) {
            if (holds()) return true;
            frame();
        }
        return false;
    }
    // Until a card has come to rest and takes presses.
    void await_card() {
        for (int i = 0; i < 7; i++) {
            engine::skip_time(0.1);
            frame(0.1);
        }
    }
    static std::string json(const Variant &value) { return text_of(JSON::stringify(value)); }
};
