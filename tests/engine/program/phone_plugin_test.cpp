#include "engine/program/phone_plugin.h"

#include "engine/core/monitors.h"
#include "tests/engine/scene/scene_fixture.h"

#include <godot_cpp/classes/engine.hpp>

using namespace godot;

class PhoneTest : public SceneTest {
protected:
    Object *phone = nullptr; // as the game sees it
    Events answers;

    void SetUp() override {
        SceneTest::SetUp();
        engine::monitors().main_loop = tree;
        engine::PhonePlugin::install();
        phone = Engine::get_singleton()->get_singleton("Plowlink");
        for (const char *signal : {"hotspot_started", "hotspot_failed", "hotspot_stopped", "code_scanned",
                                   "scan_cancelled", "network_joined", "network_failed", "network_lost"})
            phone->connect(signal,
                           Callable(memnew(FunctionCallable(phone, [=, this](const Variant **values, int count) {
                               std::string line = signal;
                               for (int i = 0; i < count; i++) line += " " + text_of(String(*values[i]));
                               answers.push_back(line);
                           }))));
    }
    void TearDown() override {
        memdelete(phone);
        engine::monitors().main_loop = nullptr;
        SceneTest::TearDown();
    }
    Events play(double seconds) {
        for (double t = 0; t < seconds; t += 0.05) frame(0.05);
        return std::exchange(answers, {});
    }
};

TEST_F(PhoneTest, answers_after_a_moment) {
    const struct {
        const char *failure;
        Events answers;
    } cases[] = {
        {"",
         {"hotspot_started SOWBROOK 12345678 WPA 127.0.0.1", "code_scanned WIFI:T:WPA;S:SOWBROOK;P:12345678;;",
          "network_joined 127.0.0.1", "hotspot_stopped"}},
        {"BUSY", {"hotspot_failed BUSY", "scan_cancelled", "network_failed BUSY", "hotspot_stopped"}},
    };
    for (const auto &c : cases) {
        Object::cast_to<engine::PhonePlugin>(phone)->failure = c.failure;
        EXPECT_TRUE(bool(phone->call("canHost")) && bool(phone->call("canJoin")));
        phone->call("startHotspot");
        phone->call("scanCode");
        phone->call("joinNetwork", "SOWBROOK", "12345678", "WPA");
        phone->call("stopHotspot");
        EXPECT_EQ(play(0.4), Events{});
        EXPECT_EQ(play(0.3), c.answers);
    }
}

TEST_F(PhoneTest, draws_codes) {
    const PackedStringArray rows = String(phone->call("qrRows", "WIFI:T:WPA;S:SOWBROOK;P:12345678;;")).split("\n");
    ASSERT_GE(rows.size(), 21);
    for (const String &row : rows) EXPECT_EQ(row.length(), rows.size());
    const char *corner[] = {"1111111", "1000001", "1011101", "1011101", "1011101", "1000001", "1111111"};
    for (int y = 0; y < 7; y++) {
        EXPECT_EQ(rows[y].left(7), corner[y]);
        EXPECT_EQ(rows[y].right(7), corner[y]);
        EXPECT_EQ(rows[rows.size() - 7 + y].left(7), corner[y]);
    }
    EXPECT_EQ(String(phone->call("qrRows", "")), "");
}
