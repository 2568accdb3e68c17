#include "src/game/hotspot.h"

#include "engine/program/phone_plugin.h"
#include "tests/src/game/farm_fixture.h"

#include <godot_cpp/classes/image.hpp>

namespace {

class Pairing : public FarmTest {
protected:
    engine::PhonePlugin *phone = nullptr;
    Hotspot *hotspot = nullptr;

    void SetUp() override {
        FarmTest::SetUp();
        memdelete(Hotspot::inst); // it has found no plugin
        phone = engine::PhonePlugin::install();
        hotspot = add<Hotspot>("Hotspot");
    }
    void TearDown() override {
        memdelete(phone);
        FarmTest::TearDown();
    }
    bool was_asked(const char *method) const { return phone->calls.has(Array::make(method)); }
};

TEST_F(Pairing, codes_are_read_as_phones_write_them) {
    const struct {
        const char *code, *fields;
    } cases[] = {
        {"WIFI:T:WPA;S:My\\;Net;P:a\\:b:c;;", R"({"P":"a:b:c","S":"My;Net","T":"WPA"})"},
        {"  wifi:s:abc; ", R"({"S":"abc"})"},
        {"WIFI:T:nopass;P:x;S:Net", R"({"P":"","S":"Net","T":"nopass"})"},
        {"WIFI:;;S:end\\", R"({"S":"end\\"})"},
        {"WIFI:S:;P:x;;", "{}"},
        {"https://example.org/S:x;", "{}"},
    };
    for (const auto &[code, fields] : cases) EXPECT_EQ(json(Hotspot::parse(code)), fields) << code;

    hotspot->ssid = hotspot->pass = "\\;,:\"x";
    EXPECT_EQ(Hotspot::parse(hotspot->code()), D({{"T", "WPA"}, {"S", hotspot->ssid}, {"P", hotspot->pass}}));
}

TEST_F(Pairing, the_code_is_drawn_a_pixel_a_module) {
    EXPECT_TRUE(Hotspot::qr_texture("\n").is_null());
    const Ref<Image> image = Hotspot::qr_texture("101\n01011\n")->get_image();
    ASSERT_EQ(image->get_size(), Vector2i(3, 2));
    for (int i = 0; i < 6; i++) EXPECT_EQ(image->get_pixel(i % 3, i / 3).r, i % 2) << i;
}

TEST_F(Pairing, a_network_is_made_and_stops) {
    hotspot->host();
    play(1);
    EXPECT_TRUE(hotspot->state == Hotspot::HOSTING && hotspot->qr.is_valid());
    phone->emit_signal("hotspot_failed", "SOMETHING NEW");
    EXPECT_EQ(text_of(hotspot->why), "SOMETHING WENT WRONG. TRY AGAIN");
    play(1);
    EXPECT_TRUE(!hotspot->busy() && hotspot->qr.is_null() && hotspot->why == "YOUR NETWORK STOPPED");

    hotspot->host();
    hotspot->stop(); // before the phone has answered
    play(2);         // it first starts the network, then ends it
    EXPECT_TRUE(!hotspot->busy() && hotspot->why.is_empty());

    phone->failure = "LOCATION_OFF";
    hotspot->host();
    play(2);
    EXPECT_TRUE(!hotspot->busy() && hotspot->why == "TURN ON LOCATION TO MAKE A NETWORK");
}

TEST_F(Pairing, a_network_is_scanned_joined_lost_and_left) {
    hotspot->scan();
    phone->emit_signal("code_scanned", "a menu");
    EXPECT_TRUE(!hotspot->busy() && hotspot->why == "THAT ISN'T A SOWBROOK CODE");
    hotspot->scan();
    play(2); // the stand-in has a proper one
    EXPECT_TRUE(phone->calls.has(Array::make("joinNetwork", "SOWBROOK", "12345678", "WPA")));
    EXPECT_EQ(hotspot->state, Hotspot::JOINED);

    phone->emit_signal("network_lost");
    EXPECT_TRUE(hotspot->state == Hotspot::JOINING && hotspot->gateway == "127.0.0.1");
    hotspot->host();
    EXPECT_TRUE(was_asked("leaveNetwork") && hotspot->gateway.is_empty());
    play(1);
    EXPECT_FALSE(logged("12345678"));
}

TEST_F(Pairing, an_answer_to_what_he_has_cancelled_changes_nothing) {
    const char *const CODE = "WIFI:T:WPA;S:SOWBROOK;P:12345678;;";
    const struct {
        const char *what;
        std::function<void()> ask;
        const char *last_call; // it puts the phone itself back, too
    } cases[] = {
        {"scanning", [&] { hotspot->scan(); }, "scanCode"},
        {"joining", [&] { hotspot->join_code(CODE); }, "leaveNetwork"},
        {"making a network", [&] { hotspot->host(); }, "stopHotspot"},
    };
    for (const char *failure : {"", "BUSY"}) {
        phone->failure = failure;
        for (const auto &[what, ask, last_call] : cases) {
            SCOPED_TRACE(std::string(what) + " " + failure);
            ask();
            hotspot->stop();
            play(2);
            EXPECT_TRUE(!hotspot->busy() && hotspot->why.is_empty());
            EXPECT_EQ(text_of(Array(phone->calls.back())[0]), last_call);
        }
    }

    phone->failure = "NOT_FOUND";
    hotspot->join_code(CODE);
    phone->failure = "";
    hotspot->host();
    play(2);
    EXPECT_TRUE(hotspot->state == Hotspot::HOSTING && hotspot->why.is_empty()) << "the friend's network was meant";
}

} // namespace
