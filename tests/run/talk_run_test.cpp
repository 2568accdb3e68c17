// Real copies write to each other, get each other's photos and hear each other.

#include "source_dir.h"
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

// From the speaker's microphone to the listener's loudspeaker within 0.3 s. Each copy on the way passes sound on once a
// frame, so what a busy computer adds to a frame is allowed for.
bool is_heard_in_time(int hz, Copy &speaker, Copy &host, Copy &listener) {
    constexpr double WITHIN_S = 0.3, USUAL_FRAME_S = 1. / 30;
    for (Copy *copy : {&speaker, &host, &listener}) copy->longest_frame();
    listener.order("listen anew");
    speaker.order("talk");
    const double sounded_at = speaker.order("hum " + std::to_string(hz));
    Variant answer;
    if (!wait_until([&] { return (answer = listener.order("listen")).get_type() == Variant::DICTIONARY; }, 5))
        return false;
    double held_up_s = 0;
    for (Copy *copy : {&speaker, &host, &listener}) held_up_s += std::max(0., copy->longest_frame() - USUAL_FRAME_S);
    const Dictionary tone = answer;
    const double heard_hz = tone["hz"], delay_s = double(tone["at"]) - sounded_at;
    std::cout << hz << " Hz in, " << heard_hz << " Hz out after " << delay_s << " s; held up " << held_up_s << " s\n";
    if (std::abs(heard_hz - hz) < 3 && delay_s > 0 && delay_s < WITHIN_S + held_up_s) return true;

    // The rest of this tone must not be taken for the next.
    speaker.order("talk off");
    wait_until([&] { return !bool(listener.member(speaker.name).get("speaks", false)); });
    return false;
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

    int tries = 0; // a busy computer may tear any one tone
    EXPECT_TRUE(wait_until([&] { return is_heard_in_time(320 + 40 * (tries++ % 4), bob, ann, cat); }, 120));
    EXPECT_NE(text(bob.order("talk off")).find("mic=false"), std::string::npos);

    EXPECT_TRUE(wait_until([&] { return has_photo_of(cat, "BOB"); }, 120));
}

} // namespace
