// From the first start to the second, with nothing but what a player's hand does.

#include "engine/program/scripted_input.h"
#include "src/game/callable_helpers.h"
#include "src/game/cinematic.h"
#include "src/game/hotspot.h"
#include "src/game/hud.h"
#include "src/game/lang.h"
#include "src/game/main.h"
#include "src/game/menu.h"
#include "src/game/net.h"
#include "src/game/sfx.h"
#include "tests/src/game/farm_caches.h"
#include "tests/src/game/game_fixture.h"
#include "tests/src/game/web_stub.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/display_server.hpp>

namespace {

// The parameter is the scripted action that presses a button.
class FirstEvening : public GameTest, public ::testing::WithParamInterface<std::string> {
protected:
    WebStub service{{{"/latest.json", R"({"version":"99"})"}}};
    Save *save = nullptr;
    Main *main = nullptr;

    void start() {
        Menu::declined() = "";
        Menu::name_later = false;
        root->set_size(Vector2i(720, 1560));
        set_switches({"--sound", "--updurl=" + service.address() + "/latest.json"});
        save = open_save();
        if (!Net::inst) {
            add<Sfx>("Sfx");
            add<Net>("Net");
            add<Hotspot>("Hotspot");
        }
        main = add<Main>("Main");
        for (int i = 0; i < 2000 && !button("DOWNLOAD"); i++, usleep(5000)) frame();
    }
    void TearDown() override {
        Lang::apply("en");
        Menu::declined() = "";
        DisplayServer::get_singleton()->window_set_mode(DisplayServer::WINDOW_MODE_WINDOWED);
        empty_farm_caches();
        GameTest::TearDown();
    }
    Button *button(const char *text) const {
        for (const Variant &node : main->screen->find_children("*", "Button", true, false))
            if (Button *found = vcast<Button>(node); text_of(found->get_text()) == text && found->is_visible_in_tree())
                return found;
        return nullptr;
    }
    void act(const std::string &action) {
        engine::ScriptedInput script;
        std::string problem;
        ASSERT_TRUE(script.parse("1 " + action, problem)) << problem;
        for (int i = 1; i <= 4; i++) {
            script.play_frame(i, 1.0 / 60, tree);
            frame();
        }
    }
    void press(const char *text) {
        await_card();
        const Button *wanted = button(text);
        ASSERT_TRUE(wanted) << text;
        const Vector2 at = wanted->get_global_rect().get_center();
        if (GetParam() != "key") return act(GetParam() + text_of(vformat(" %d %d", int(at.x), int(at.y))));
        for (int tabs = 0; tabs < 20 && !wanted->has_focus(); tabs++) act("key Tab");
        ASSERT_TRUE(wanted->has_focus()) << text;
        act("key Enter");
    }
    void play_and_come_back(const char *text) {
        press(text);
        auto has_landed = [&] {
            const World *world = Object::cast_to<World>(main->screen);
            return world && !world->loading && !world->cinematic->active;
        };
        ASSERT_TRUE(play_until(has_landed, 20)) << text;
        Object::cast_to<World>(main->screen)->hud->emit_signal("home_pressed");
        ASSERT_TRUE(play_until([&] { return Object::cast_to<Menu>(main->screen); })) << text;
    }
};

TEST_P(FirstEvening, name_farms_language_and_a_second_start) {
    testing::internal::CaptureStderr();
    start();
    press("KEEP PLAYING THIS VERSION");
    act("text أمل Lee");
    press("SAVE");
    play_and_come_back("PLAY");
    save->data["money"] = 5000;
    for (int i = 0; i < 2; i++) {
        press("MY FARMS");
        play_and_come_back("NEW FARM");
    }
    press("MY FARMS");
    play_and_come_back("PLAY"); // the first row
    EXPECT_EQ(save->active, 0);
    press("العربية");
    EXPECT_TRUE(Lang::arabic());

    memdelete(main);
    memdelete(save);
    start();
    EXPECT_TRUE(Lang::arabic());
    EXPECT_EQ(text_of(save->name), "أمل Lee");
    EXPECT_EQ(save->farms.size(), 3);
    press("KEEP PLAYING THIS VERSION");
    EXPECT_TRUE(button("CONTINUE"));
    for (const char *text : {"MY FARMS", "X", "SURE?", "CLOSE"}) press(text);
    EXPECT_EQ(save->farms.size(), 2);
    EXPECT_LT(int(save->data["money"]), 5000); // the first is gone
    EXPECT_TRUE(button("CONTINUE"));
    const std::string told = testing::internal::GetCapturedStderr();
    EXPECT_EQ(told.find("ERROR"), std::string::npos) << told;
}

INSTANTIATE_TEST_SUITE_P(Hands, FirstEvening, ::testing::Values("tap", "touch", "key"),
                         [](const ::testing::TestParamInfo<std::string> &info) { return info.param; });

} // namespace
