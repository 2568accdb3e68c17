#include "src/game/notifications.h"

#include "engine/program/phone_plugin.h"
#include "tests/src/game/game_fixture.h"

#include <godot_cpp/classes/engine.hpp>

namespace {

using NotificationsTest = GameTest;

TEST_F(NotificationsTest, only_on_phones_and_only_when_wanted) {
    Save *save = open_save();
    World *farm = memnew(World);
    Notify::ask();
    Notify::arm(farm);
    Notify::disarm();
    EXPECT_FALSE(save->notify_asked);

    engine::PhonePlugin *phone = engine::PhonePlugin::install();
    auto take_calls = [&] { return json(std::exchange(phone->calls, Array())); };
    save->notify_on = false;
    Notify::ask();
    Notify::arm(farm);
    EXPECT_EQ(take_calls(), "[]");
    save->notify_on = true;
    Notify::ask();
    Notify::ask();
    EXPECT_EQ(take_calls(), R"([["notifyAsk"]])");
    EXPECT_NE(read("user/save.json").find("\"notify_asked\":true"), std::string::npos);
    Notify::arm(farm);
    EXPECT_EQ(take_calls(), R"([["notifySet",1,"Sowbrook","YOUR WAREHOUSE IS FULL, COME COLLECT",28800]])");
    Notify::arm(nullptr);
    farm->visiting = true;
    Notify::arm(farm);
    Notify::disarm();
    EXPECT_EQ(take_calls(), R"([["notifyClear"]])");
    memdelete(farm);
    memdelete(phone);
    EXPECT_FALSE(Engine::get_singleton()->has_singleton("Plowlink"));
}

} // namespace
