#include "src/game/notifications.h"

#include "engine/program/phone_plugin.h"
#include "tests/src/game/game_fixture.h"

#include <godot_cpp/classes/engine.hpp>

namespace {

using NotificationsTest = GameTest;

TEST_F(NotificationsTest, only_on_phones_and_only_when_wanted) {
    Save *save = open_save();
    Notify::ask();
    Notify::arm(1);
    Notify::disarm();
    EXPECT_FALSE(save->notify_asked);

    engine::PhonePlugin *phone = engine::PhonePlugin::install();
    auto take_calls = [&] { return json(std::exchange(phone->calls, Array())); };
    save->notify_on = false;
    Notify::ask();
    Notify::arm(1);
    EXPECT_EQ(take_calls(), "[]");
    save->notify_on = true;
    Notify::ask();
    Notify::ask();
    EXPECT_EQ(take_calls(), R"([["notifyAsk"]])");
    EXPECT_NE(read("user/save.json").find("\"notify_asked\":true"), std::string::npos);
    Notify::arm(0);
    EXPECT_EQ(take_calls(), R"([["notifySet",1,"Sowbrook","YOUR WAREHOUSE IS FULL, COME COLLECT",28800]])");
    Notify::arm(3);
    Notify::disarm();
    EXPECT_EQ(take_calls(), R"([["notifySet",1,"Sowbrook","YOUR WAREHOUSE IS FULL, COME COLLECT",28800],)"
                            R"(["notifySet",2,"Sowbrook","A GIFT IS WAITING FOR YOU",7200],["notifyClear"]])");
    memdelete(phone);
    EXPECT_FALSE(Engine::get_singleton()->has_singleton("Plowlink"));
}

} // namespace
