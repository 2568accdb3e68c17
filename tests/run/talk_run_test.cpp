// Real copies write to each other, get each other's photos and hear each other.

#include "tests/run/room_run.h"

namespace {

std::string text(const Variant &value) { return String(value).utf8().get_data(); }

std::string chat(Copy &copy, const std::string &with = "") {
    std::string all;
    for (const Variant &line : Array(copy.order("chat " + with))) all += text(line) + "\n";
    return all;
}

bool has_photo_of(Copy &copy, const std::string &who) {
    const std::string avatar = text(copy.member(who).get("av", ""));
    if (!avatar.starts_with("u:")) return false;
    for (const auto &file : std::filesystem::recursive_directory_iterator(copy.folder))
        if (file.path().stem() == avatar.substr(2)) return true;
    return false;
}

// The pitch that comes out; 0: nothing does.
double hum(Copy &speaker, Copy &listener, int hz) {
    listener.order("listen");
    speaker.order("talk");
    speaker.order("hum " + std::to_string(hz));
    Variant tone;
    if (!wait_until([&] { return (tone = listener.order("listen")).get_type() == Variant::DICTIONARY; }, 5)) return 0;
    return Dictionary(tone)["hz"];
}

TEST_F(RoomRun, guests_chat_see_each_others_photos_and_talk_through_the_host) {
    ASSERT_TRUE(open_room({"ANN", "BOB", "CAT"}));
    Copy &ann = copies[0], &bob = copies[1], &cat = copies[2];
    const std::filesystem::path photo = bob.folder / "me.png";
    std::filesystem::copy_file(SOWBROOK_SOURCE_DIR "/project/icon.png", photo);
    ASSERT_EQ(text(bob.order("photo " + photo.string())), "");

    // A line is refused while a copy that the computer holds up counts as lost.
    for (const char *line : {"whisper CAT عندك بيض؟", "say Hello all"})
        ASSERT_TRUE(wait_until([&] { return text(bob.order(line)).empty(); })) << line;
    for (Copy *reader : {&ann, &bob, &cat})
        EXPECT_TRUE(wait_until([&] { return chat(*reader) == "BOB: Hello all\n"; }));
    EXPECT_EQ(chat(cat, "BOB"), "BOB: عندك بيض؟\n");
    EXPECT_EQ(chat(ann, "BOB") + chat(ann, "CAT"), "");

    // A busy computer may tear any one tone. How long it takes is tested where the clock is the test's own.
    double heard_hz = 0;
    EXPECT_TRUE(wait_until([&] { return std::abs((heard_hz = hum(bob, cat, 320)) - 320) < 3; }, 120)) << heard_hz;
    EXPECT_NE(text(bob.order("talk off")).find("mic=false"), std::string::npos);

    EXPECT_TRUE(wait_until([&] { return has_photo_of(cat, "BOB"); }, 120));
}

} // namespace
