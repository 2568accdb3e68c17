// Visits, trades and gifts between real copies. The long run, with as many pairs side by side as wanted:
//   for seed in 1 2 3 4; do SOWBROOK_ROUNDS=50 SOWBROOK_SEED=$seed run_test --gtest_filter='*Mishaps*/separate' & done

#include "tests/run/room_run.h"

#include <godot_cpp/classes/json.hpp>

#include <fstream>
#include <random>
#include <thread>

namespace {

const char *const FARM = R"({"version": 3, "lang": "en", "farms": [{"name": "A", "id": "a", "farm": {
    "money": 5000, "lots": 2, "tut": "done", "trade_in": {"egg": 300, "corn": 300},
    "levels": {"field_corn": 1, "stall_corn": 1, "coop_a": 10, "stall_egg": 1}}}]})";
const char *const KINDS[] = {"egg", "corn", "a:egg"};

Vector2 point(const Variant &xz) {
    const Array pair = xz;
    return pair.size() == 2 ? Vector2(pair[0], pair[1]) : Vector2(INFINITY, INFINITY);
}

class TradeRun : public RoomRun, public ::testing::WithParamInterface<const char *> {
protected:
    Copy &ann() { return copies[0]; }
    Copy &bob() { return copies[1]; }
    bool has_map() const { return GetParam() == std::string("map"); }

    bool open_farms(const std::string &switches) {
        for (const char *name : {"ANN", "BOB"}) {
            Copy &copy = add(name);
            std::filesystem::create_directory(copy.folder / "Sowbrook");
            std::ofstream(copy.folder / "Sowbrook/save.json") << FARM;
            copy.start(switches);
        }
        return get_ready(ann()) && get_ready(bob()) && open_again();
    }
    static bool get_ready(Copy &copy) { return copy.has_farm() && copy.order("agree") == Variant(""); }
    bool open_again() {
        for (Copy &copy : copies) copy.order("leave");
        ann().order(has_map() ? "host map" : "host");
        bob().order("join " + ann().address);
        return come_together({&ann(), &bob()});
    }
    static bool is_visiting(Copy &copy) { return int(copy.state()["visiting"]) != 0; }
    static bool arrives(Copy &copy, bool on_a_visit) {
        return wait_until([&] { return is_visiting(copy) == on_a_visit; }) && copy.has_farm();
    }
    static Dictionary books(Copy &copy) { return copy.order("books egg corn a:egg"); }
    static std::string text(const Variant &value) { return JSON::stringify(value).utf8().get_data(); }
};

const auto ROOMS = ::testing::Values("separate", "map");
std::string room_name(const ::testing::TestParamInfo<const char *> &info) { return info.param; }

// ---- A good day

using Friends = TradeRun;

TEST_P(Friends, trade_and_give_at_home_and_on_a_visit) {
    ASSERT_TRUE(open_farms("--still --calm --autoaccept"));
    bob().order("visit ANN");
    ASSERT_TRUE(arrives(bob(), true));
    ASSERT_TRUE(come_together({&ann(), &bob()}));
    for (const char *order : {"offer BOB sell egg 40 20", "offer BOB buy a:egg 3 100", "gift BOB $ 7"})
        EXPECT_EQ(ann().order(order), Variant("")) << order;
    EXPECT_EQ(bob().order("gift ANN corn 50"), Variant(""));
    for (const char *news : {"BOUGHT 40 EGGS!", "SOLD 3 CHICKENS!", "ANN SENT YOU A GIFT: $7"})
        EXPECT_TRUE(bob().says(news)) << news;
    EXPECT_TRUE(ann().says("BOB SENT YOU A GIFT: 50 CHICKEN FEED"));
    EXPECT_EQ(ann().count("A TRUCK IS ON THE WAY"), has_map() ? 3 : 0);

    bob().order("home");
    ASSERT_TRUE(arrives(bob(), false));
    EXPECT_TRUE(wait_until([&] { return int(books(ann())["trucks"]) + int(books(bob())["trucks"]) == 0; }, 90));
    EXPECT_EQ(bob().count("THE TRUCK BROUGHT"), has_map() ? 3 : 0);
    // Each has the coop's first 40 corn, and the bonuses: 5 % of 20 and of 100.
    EXPECT_EQ(text(books(ann())["owned"]), R"({"$":4919.0,"a:egg":12.0,"corn":390.0,"egg":260.0})");
    EXPECT_EQ(text(books(bob())["owned"]), R"({"$":5093.0,"a:egg":6.0,"corn":290.0,"egg":340.0})");
}

TEST_P(Friends, see_and_follow_each_other) {
    ASSERT_TRUE(open_farms("--calm --autoaccept"));
    const auto figure = [](Copy &on, const char *of) {
        return point(Dictionary(Dictionary(on.order("scene")).get("figures", Dictionary())).get(of, Array()));
    };
    const auto player = [](Copy &on) { return point(Dictionary(on.order("scene")).get("player", Array())); };
    if (!has_map()) {
        bob().order("visit ANN");
        ASSERT_TRUE(arrives(bob(), true));
    }
    ASSERT_TRUE(wait_until([&] { return figure(bob(), "ANN").is_finite(); }));
    bob().order("follow ANN");
    ASSERT_TRUE(wait_until([&] { return bool(Dictionary(bob().order("scene"))["following"]); }));

    const auto bob_is_with_ann = [&] { return figure(ann(), "BOB").distance_to(player(ann())) < 2.5f; };
    ASSERT_TRUE(wait_until(bob_is_with_ann));
    ann().order("follow BOB"); // both follow each other now: they must come to a stop
    ASSERT_TRUE(wait_until([&] { return bool(Dictionary(ann().order("scene"))["following"]); }));
    int still = 0;
    Vector2 at = player(ann());
    EXPECT_TRUE(wait_until([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        const Vector2 before = std::exchange(at, player(ann()));
        still = at.distance_to(before) < .05f ? still + 1 : 0;
        return still == 10;
    }));

    const Vector2 start = player(ann());
    ann().order("walk 1 0");
    EXPECT_TRUE(wait_until([&] { return player(ann()).distance_to(start) > 6; }));
    ann().order("walk 0 0");
    EXPECT_TRUE(wait_until(bob_is_with_ann));
    if (has_map()) return;

    ann().order("leave");
    EXPECT_TRUE(arrives(bob(), false));
}

INSTANTIATE_TEST_SUITE_P(Rooms, Friends, ROOMS, room_name);

TEST_F(RoomRun, a_saved_farm_is_visited_without_a_friend) {
    Copy &ann = add("ANN");
    std::filesystem::create_directory(ann.folder / "Sowbrook");
    for (const char *file : {"Sowbrook/save.json", "Sowbrook/save_bob.json"}) std::ofstream(ann.folder / file) << FARM;
    ann.start("--visitsave=bob");
    EXPECT_TRUE(wait_until([&] { return bool(ann.order("shows BACK HOME")); }));
    EXPECT_TRUE(wait_until([&] { return ann.order("tap FOLLOW"), bool(ann.order("shows WALK ALONE")); }));
}

// ---- A bad one

int from_environment(const char *name, int usual) { return std::getenv(name) ? std::atoi(std::getenv(name)) : usual; }

class Mishaps : public TradeRun {
protected:
    static constexpr const char *SWITCHES = "--still --calm --autoaccept";
    static constexpr int DEAL_AFTER_MS = 40, MISHAP_WITHIN_MS = 160; // a trade takes three or four frames
    std::mt19937 random{unsigned(from_environment("SOWBROOK_SEED", 1))};

    int below(int n) { return int(random() % unsigned(n)); }
    static void pause_ms(int ms) { std::this_thread::sleep_for(std::chrono::milliseconds(ms)); }

    // What both farms own, less the team's bonuses. "": one of them waits for an answer, so a stake may be either's.
    std::string total() {
        Dictionary sum;
        for (Copy &copy : copies) {
            const Dictionary his = books(copy), owned = his.get("owned", Dictionary());
            if (int(his.get("unanswered", 0)) > 0) return "";
            for (const Variant &kind : owned.keys()) sum[kind] = int64_t(sum.get(kind, 0)) + int64_t(owned[kind]);
            sum["$"] = int64_t(sum["$"]) - int64_t(his["trades"]);
        }
        return text(sum);
    }
    // Every trade earns each side a bonus of $1: it is worth $10 at least, and costs less than $30.
    std::string some_deal(const Copy &with) {
        const std::string kind = KINDS[below(3)], n = std::to_string(kind == "a:egg" ? 1 + below(3) : 10 + below(41));
        if (below(3) == 0) return "gift " + with.name + " " + (below(2) ? kind : "$") + " " + n;
        return "offer " + with.name + (below(2) ? " buy " : " sell ") + kind + " " + n + " " +
               std::to_string(10 + below(20));
    }
    bool restart(Copy &copy) {
        copy.kill();
        copy.start(SWITCHES);
        return get_ready(copy);
    }
    void cut_for_a_while(Copy &copy) {
        copy.cut();
        pause_ms(below(4) == 0 ? 11'000 : below(3000)); // the long one parts them
        copy.mend();
    }
    bool see_each_other() {
        return bool(ann().member("BOB").get("live", false)) && bool(bob().member("ANN").get("live", false));
    }
    // By themselves if they are about to, otherwise with orders for what players would do.
    bool meet_again() {
        const auto is_settled = [](Copy &copy) { return int(copy.state()["state"]) <= HOSTING; };
        wait_until([&] { return see_each_other() || (is_settled(ann()) && is_settled(bob())); }, 15);
        if (!see_each_other() && int(bob().state()["state"]) == OFF && int(ann().state()["state"]) == HOSTING) {
            bob().order("join " + ann().address);
            wait_until([&] { return see_each_other(); }, 15);
        }
        return see_each_other() || open_again();
    }
    // On a slow machine the friend may count as lost just when the guest asks.
    bool pays_a_visit(Copy &guest) {
        for (int attempt = 0; attempt < 4 && !is_visiting(guest) && meet_again(); attempt++) {
            guest.order("visit " + (&guest == &ann() ? bob() : ann()).name);
            if (!wait_until([&] { return is_visiting(guest); }, 35)) std::cout << "NO VISIT" << std::endl;
        }
        return arrives(guest, true) && meet_again();
    }
    // On a slow machine a visit that was asked for twice may begin again, and an order given under its loading screen
    // is lost.
    static bool comes_home(Copy &copy) {
        const auto is_home = [&] {
            if (!is_visiting(copy)) return true;
            copy.order("home");
            return false;
        };
        return wait_until(is_home) && copy.has_farm();
    }
    // Returns what has happened.
    std::string play_round() {
        const int first = below(2);
        Copy &dealer = copies[first], &partner = copies[1 - first], &victim = copies[below(2)];
        std::string story = dealer.name + " " + some_deal(partner);
        const std::string deal = story.substr(4);
        if (Copy &guest = copies[below(2)]; below(4) == 0 && !is_visiting(guest)) {
            EXPECT_TRUE(pays_a_visit(guest));
            guest.order("in " + std::to_string(below(MISHAP_WITHIN_MS)) + " home");
            story += ", " + guest.name + " going home";
        }
        for (Copy &copy : copies) copy.order("generous");
        const auto deals_begun = [&] { return dealer.count("NET offer ") + dealer.count("NET gift "); };
        const int begun_before = deals_begun();
        dealer.order("in " + std::to_string(DEAL_AFTER_MS) + " " + deal);
        pause_ms(below(MISHAP_WITHIN_MS));
        const bool kills = below(3) > 0;
        kills ? victim.kill() : cut_for_a_while(victim);
        if (deals_begun() == begun_before) story += " (not sent)";
        EXPECT_TRUE(!kills || restart(victim));
        return story + ", " + victim.name + (kills ? " killed" : " cut off");
    }
};

TEST_P(Mishaps, lose_and_double_nothing) {
    ASSERT_TRUE(open_farms(SWITCHES));
    const std::string at_first = total();
    for (int round = 1; round <= from_environment("SOWBROOK_ROUNDS", 2); round++) {
        const std::string before = text(books(ann())["owned"]), story = play_round();
        ASSERT_TRUE(comes_home(ann()) && comes_home(bob()) && meet_again()) << story;
        const bool was_open = total().empty();
        ASSERT_TRUE(wait_until([&] { return total() == at_first; }, 90)) << story << ": " << total();
        std::cout << "ROUND " << round << " " << story
                  << (text(books(ann())["owned"]) == before ? ": undone" : ": done")
                  << (was_open ? " on meeting again" : "") << std::endl;
    }
    for (Copy &copy : copies) copy.kill(); // what is left open comes back from the files alone
    for (Copy &copy : copies) ASSERT_TRUE(restart(copy));
    ASSERT_TRUE(meet_again());
    EXPECT_TRUE(wait_until([&] { return total() == at_first; })) << total();
    EXPECT_EQ(books(ann())["trades"], books(bob())["trades"]);
}

INSTANTIATE_TEST_SUITE_P(Rooms, Mishaps, ROOMS, room_name);

} // namespace
