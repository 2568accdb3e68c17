#include "src/game/avatars.h"
#include "src/game/record.h"
#include "tests/src/game/room_fixture.h"

namespace {

class Chat : public RoomTest {
protected:
    std::string texts(const String &with) const {
        PackedStringArray all;
        for (const Dictionary line : net->chat_lines(with)) all.push_back(line["t"]);
        return text_of(String(" ").join(all));
    }
    static Dictionary line_of(const String &name, const String &text, int64_t at, const String &to = "") {
        return D({{"id", text}, {"k", token_of(name)}, {"n", name}, {"t", text}, {"at", at}, {"to", to}});
    }
};

TEST_F(Chat, a_text_loses_what_could_break_or_turn_the_lines_around_it) {
    const std::pair<String, String> cases[] = {
        {U"  a\tb\r\nc\u0001\u007f ", "a b  c"},
        {U"\u202eمرحبا\u2069 5", U"مرحبا 5"},
        {String("x").repeat(500), String("x").repeat(200)},
        {String(" ").repeat(399) + "ab", "a"},
    };
    for (const auto &[raw, clean] : cases) EXPECT_EQ(text_of(Net::clean_chat(raw)), text_of(clean));
}

TEST_F(Chat, the_host_signs_a_line_himself_and_passes_it_on_once) {
    host_room();
    const int bob = admit("BOB"), cat = admit("CAT");
    const Dictionary forged = D({{"id", "1"}, {"t", "hi"}, {"p", "nonsense"}, {"n", "CAT"}, {"k", token_of("CAT")}});
    receive(bob, "chat", forged);
    receive(bob, "chat", forged);
    receive(bob, "chat", D({{"id", "2"}, {"t", 7}, {"p", Array()}}));
    receive(bob, "chat", D({{"t", "no id"}}));

    const Array passed = sent(cat, "chat");
    ASSERT_EQ(passed.size(), 1);
    EXPECT_EQ(text_of(record::text(passed[0], "n")), "BOB");
    EXPECT_EQ(record::text(passed[0], "k"), token_of("BOB"));
    EXPECT_EQ(record::text(passed[0], "p"), "");
    EXPECT_EQ(sent(bob, "chat").size(), 0);
    EXPECT_EQ(net->unread, 1);
}

TEST_F(Chat, a_private_line_reaches_only_its_recipient_and_no_newcomer) {
    host_room();
    const int bob = admit("BOB"), cat = admit("CAT"), dan = admit("DAN");
    receive(bob, "chat", D({{"id", "1"}, {"t", "for_cat"}, {"to", token_of("CAT")}}));
    EXPECT_EQ(sent(cat, "chat").size(), 1);
    EXPECT_TRUE(net->chat_log.is_empty());

    receive(bob, "chat", D({{"id", "2"}, {"t", "for_host"}, {"to", save->token()}}));
    net->say("answer", "", token_of("BOB"));
    EXPECT_EQ(sent(dan, "chat").size(), 0);
    EXPECT_EQ(sent(bob, "chat").size(), 1);
    EXPECT_EQ(texts(token_of("BOB")), "for_host answer");
    EXPECT_EQ(texts(token_of("CAT")) + texts(""), "");
    EXPECT_EQ(net->unread_total(), 1);
    net->chat_seen(token_of("BOB"));
    EXPECT_EQ(net->unread_total(), 0);

    net->say("for_all", "", "");
    EXPECT_EQ(record::array(sent(admit("EVE"), "chat_hist")[0], "l").size(), 1);
    unlink(bob);
    EXPECT_EQ(text_of(net->say("late", "", token_of("BOB"))), "THIS PLAYER IS NOT CONNECTED");
}

TEST_F(Chat, five_lines_go_at_once_and_then_one_after_another_whoever_checks) {
    host_room();
    const int bob = admit("BOB");
    for (int i = 0; i < 5; i++) EXPECT_EQ(net->say("x", "", ""), "");
    EXPECT_EQ(text_of(net->say("x", "", "")), "SLOW DOWN");
    play(1.3);
    EXPECT_EQ(net->say("", "hi", ""), "");
    EXPECT_EQ(text_of(net->say("", "hi", "")), "SLOW DOWN");

    for (int i = 0; i < 9; i++) receive(bob, "chat", D({{"id", itos(i)}, {"t", "x"}}));
    EXPECT_EQ(net->unread, 5);
}

TEST_F(Chat, what_was_said_before_is_read_for_a_newcomer_and_unread_for_one_who_comes_back) {
    join_room();
    const Array first =
        Array::make(line_of("ANN", "b", 10), 7, line_of("ANN", "a", 10), line_of("ANN", "x", 9, "other"));
    receive(HOST, "chat_hist", D({{"l", first}}));
    EXPECT_EQ(texts(""), "b a");
    EXPECT_EQ(net->unread_total(), 0);

    receive(HOST, "chat_hist", D({{"l", Array::make(line_of("ANN", "old", 5), first[0], line_of("ANN", "c", 20))}}));
    EXPECT_EQ(texts(""), "old b a c");
    EXPECT_EQ(net->unread, 1);

    for (int i = 0; i < 120; i++) receive(HOST, "chat", line_of("ANN", itos(i), 30));
    EXPECT_EQ(net->chat_log.size(), 100);
    net->leave();
    EXPECT_EQ(net->chat_log.size() + net->unread_total(), 0);
}

TEST_F(Chat, after_a_lost_link_the_hosts_order_counts_whatever_the_clocks_say) {
    for (const int64_t hosts_clock : {int64_t(1000), int64_t(99'000'000'000)}) {
        SCOPED_TRACE(hosts_clock);
        join_room({"BOB"});
        Dictionary a = line_of("ANN", "a", hosts_clock), b = line_of("BOB", "b", hosts_clock + 1), nothing;
        for (const Dictionary &line : {line_of("BOB", "first", hosts_clock), a}) receive(HOST, "chat", line);
        net->say("mine", "", "");
        Dictionary mine = Dictionary(net->chat_log.back()).duplicate();
        mine["at"] = hosts_clock;
        net->say("psst", "", token_of("BOB"));
        net->chat_seen("");
        receive(HOST, "chat_hist",
                D({{"l", Array::make(nothing, a, mine, b, line_of("ANN", "c", hosts_clock + 1), a)}}));
        EXPECT_EQ(texts(""), "first a mine b c");
        EXPECT_EQ(text_of(String(Dictionary(net->chat_log[3])["t"])), "psst");
        EXPECT_EQ(net->unread, 2);
        net->leave();
    }
}

TEST_F(Chat, a_friends_deeds_become_news_unless_they_are_small_or_about_oneself) {
    host_room();
    const int bob = admit("BOB");
    receive(bob, "act", D({{"t", "SMALL"}, {"l", 0}}));
    receive(bob, "act", D({{"t", "WITH YOU"}, {"l", 2}, {"w", save->token()}}));
    EXPECT_EQ(text_of(record::text(net->member(bob), "act")), "WITH YOU");
    EXPECT_FALSE(net->unseen.has(bob));

    for (int i = 0; i < 25; i++) receive(bob, "act", D({{"t", itos(i)}, {"l", 1}}));
    EXPECT_EQ(record::array(net->events, bob).size(), 20);
    EXPECT_EQ(text_of(net->feed[0]), "BOB: 24");
}

// ---- Photos

class Photos : public RoomTest {
protected:
    // Noise, so that it takes several chunks.
    static PackedByteArray photo(int seed) {
        UtilityFunctions::seed(seed);
        const Ref<Image> image = Image::create_empty(80, 80, false, Image::FORMAT_RGB8);
        for (int i = 0; i < 80 * 80; i++)
            image->set_pixel(i % 80, i / 80, Color::hex(uint32_t(UtilityFunctions::randi())));
        return image->save_png_to_buffer();
    }
    void wear(int peer, const String &hash) { tell_status(peer, D({{"av", "u:" + hash}})); }
    void send_chunk(int peer, const String &hash, const PackedByteArray &bytes, int index) {
        const PackedByteArray part = bytes.slice(index * 8192, (index + 1) * 8192);
        receive(peer, "av_data", D({{"h", hash}, {"i", index}, {"n", (bytes.size() + 8191) / 8192}, {"b", part}}));
    }
    void send_whole(int peer, const String &hash, const PackedByteArray &bytes) {
        for (int index = int((bytes.size() - 1) / 8192); index >= 0; index--) send_chunk(peer, hash, bytes, index);
    }
};

TEST_F(Photos, the_host_fetches_one_from_its_owner_and_hands_it_on) {
    const PackedByteArray bytes = photo(1);
    const String hash = Avatars::hash_of(bytes);
    host_room();
    const int bob = admit("BOB"), cat = admit("CAT");
    wear(bob, hash);
    receive(cat, "av_req", D({{"h", hash}}));
    play(5);
    EXPECT_EQ(sent(bob, "av_req").size(), 1);
    EXPECT_EQ(sent(cat, "av_data").size(), 0);

    send_whole(bob, hash, bytes);
    ASSERT_TRUE(Avatars::has(hash));
    for (int i = 0; i < 50; i++) receive(cat, "av_req", D({{"h", hash}}));
    PackedByteArray handed_on;
    for (const Dictionary chunk : sent(cat, "av_data")) handed_on.append_array(chunk["b"]);
    EXPECT_GT(bytes.size(), 2 * 8192);
    EXPECT_TRUE(handed_on == bytes);
}

TEST_F(Photos, none_is_kept_that_is_forged_or_that_nobody_wears) {
    const PackedByteArray bytes = photo(1), other = photo(2);
    host_room();
    const int bob = admit("BOB");
    wear(bob, Avatars::hash_of(bytes));
    send_whole(bob, Avatars::hash_of(bytes), other);
    send_whole(bob, Avatars::hash_of(other), other);
    EXPECT_FALSE(Avatars::has(Avatars::hash_of(bytes)) || Avatars::has(Avatars::hash_of(other)));

    wear(bob, "../../save.json.");
    receive(bob, "av_req", D({{"h", "../../save.json."}}));
    play(3);
    EXPECT_EQ(sent(bob, "av_data").size() + sent(bob, "av_req").size(), 0);
}

TEST_F(Photos, nobody_keeps_anothers_from_being_seen_by_wearing_it_too) {
    const PackedByteArray bytes = photo(1);
    const String hash = Avatars::hash_of(bytes);
    host_room();
    const int eve = admit("EVE"), bob = admit("BOB");
    for (const int peer : {eve, bob}) wear(peer, hash);
    play(3);
    EXPECT_EQ(sent(bob, "av_req").size(), 1);
    for (int index = int((bytes.size() - 1) / 8192); index >= 0; index--) {
        send_chunk(bob, hash, bytes, index);
        send_chunk(eve, hash, photo(2), index);
    }
    EXPECT_TRUE(Avatars::has(hash));
}

TEST_F(Photos, unfinished_ones_push_each_other_out_and_keep_no_whole_one_away) {
    const PackedByteArray bytes = photo(1);
    const String hash = Avatars::hash_of(bytes);
    host_room();
    const int bob = admit("BOB"), cat = admit("CAT");
    wear(cat, hash);
    send_chunk(cat, hash, bytes, 0);
    for (int i = 0; i < 8; i++) {
        wear(bob, vformat("%016d", i));
        send_chunk(bob, vformat("%016d", i), bytes, 0);
    }
    send_chunk(cat, hash, bytes, 1);
    send_chunk(cat, hash, bytes, 2);
    EXPECT_FALSE(Avatars::has(hash));
    send_whole(cat, hash, bytes);
    EXPECT_TRUE(Avatars::has(hash));
}

} // namespace
