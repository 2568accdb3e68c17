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

struct Heard {
    double hz = 0, after_s = 1e9;
};

Heard hum(Copy &speaker, Copy &listener, int hz) {
    listener.order("listen");
    const double began = speaker.order("hum " + std::to_string(hz));
    Variant tone;
    if (!wait_until([&] { return (tone = listener.order("listen")).get_type() == Variant::DICTIONARY; }, 5)) return {};
    return {Dictionary(tone)["hz"], double(Dictionary(tone)["at"]) - began};
}

TEST_F(RoomRun, guests_chat_see_each_others_photos_and_talk_through_the_host) {
    ASSERT_TRUE(open_room({"ANN", "BOB", "CAT"}));
    Copy &ann = copies[0], &bob = copies[1], &cat = copies[2];
    const std::filesystem::path photo = bob.folder / "me.png";
    std::filesystem::copy_file(SOWBROOK_SOURCE_DIR "/project/icon.png", photo);
    ASSERT_EQ(text(bob.order("photo " + photo.string())), "");

    bob.order("whisper CAT عندك بيض؟");
    bob.order("say Hello all");
    for (Copy *reader : {&ann, &bob, &cat})
        EXPECT_TRUE(wait_until([&] { return chat(*reader) == "BOB: Hello all\n"; }));
    EXPECT_EQ(chat(cat, "BOB"), "BOB: عندك بيض؟\n");
    EXPECT_EQ(chat(ann, "BOB") + chat(ann, "CAT"), "");

    // A busy computer may hold any one tone up, or tear it. The rest of the last one must not pass for the next.
    bob.order("talk");
    int hz = 300;
    Heard heard;
    EXPECT_TRUE(wait_until([&] {
        heard = hum(bob, cat, hz += 20);
        return std::abs(heard.hz - hz) < 3 && heard.after_s < 0.3;
    }));
    std::printf("%d Hz came out as %.1f Hz after %.3f s\n", hz, heard.hz, heard.after_s);
    EXPECT_NE(text(bob.order("talk off")).find("mic=false"), std::string::npos);

    EXPECT_TRUE(wait_until([&] { return has_photo_of(cat, "BOB"); }));
}

} // namespace
