#pragma once

#include "engine/render/gl_context.h"
#include "engine/render/global_parameters.h"
#include "src/game/avatars.h"
#include "src/game/callable_helpers.h"
#include "src/game/icons.h"
#include "src/game/lang.h"
#include "src/game/ui.h"
#include "tests/src/game/game_fixture.h"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>

// Screens drawn as in an upright window, without a real one.
class UiTest : public GameTest {
protected:
    void SetUp() override {
        GameTest::SetUp();
        ASSERT_TRUE(engine::has_context() || engine::make_offscreen_context());
        engine::headless = false;
        engine::read_project_settings(); // the light of its pictures
        engine::reset_global_parameters();
        root->set_size(Vector2i(720, 1250));
        Lang::setup();
        open_save();
        speak("en");
    }
    void TearDown() override {
        frame(); // the icon server may still be on its way into the tree
        speak("en");
        UI::compact = false;
        Lang::shutdown();
        close_tree(tree);
        for (auto empty_caches : {statics2_icons, statics2_models, statics_avatars, statics_ui, statics_world})
            empty_caches();
        engine::headless = true;
        CoreTest::TearDown(); // objects aren't counted: drawing leaves some of the layer's own
    }
    static void speak(const char *language) { Lang::apply(language); }

    template <typename T> T *show(T *node) {
        root->add_child(node);
        return node;
    }
    bool play_until_icons_are_drawn() {
        return play_until([] { return Icons::_inst && !Icons::_inst->busy && Icons::_inst->queue.is_empty(); });
    }

    // A picture of that size, drawn when asked for.
    class Sheet {
        UiTest *test;
        Ref<ViewportTexture> texture;

    public:
        SubViewport *viewport = memnew(SubViewport);

        Sheet(UiTest *test, int width, int height) : test(test) {
            viewport->set_size(Vector2i(width, height));
            viewport->set_update_mode(SubViewport::UPDATE_DISABLED);
            test->root->add_child(viewport);
            texture = viewport->get_texture();
        }
        ~Sheet() { memdelete(viewport); }
        Ref<Image> draw() {
            viewport->set_update_mode(SubViewport::UPDATE_ONCE);
            test->frame();
            return texture->get_image();
        }
    };
};
