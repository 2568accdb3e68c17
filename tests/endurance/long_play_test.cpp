// The bot plays a new farm for SOWBROOK_HOURS of game time, with restarts. SOWBROOK_KEEP names a folder for the log and
// the save of each sitting.

#include "src/game/record.h"
#include "tests/endurance/game.h"
#include "tests/namespaces.h"
#include "tools/pace/pace.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>

namespace {

constexpr double MINUTE_S = 60, HOUR_S = 3600;
// Sittings take these lengths in turn, so after the fifth comes one of .15 h again.
constexpr double USUAL_HOURS = .3, SITTINGS_H[] = {.15, 1, .5, 3, .35};
constexpr size_t WAITS_SHOWN = 5;

// Stuck: this many of the bot's reports, one every 15 s, from one spot. Stalled: this many minutes without cash
// collected, or this long without a purchase while there is land left to open.
constexpr int STUCK_AFTER_REPORTS = 8, STALLED_AFTER_MINUTES = 20;
constexpr float ONE_SPOT_M = 1;
constexpr double DEAD_STRETCH_S = 20 * MINUTE_S;

// What the logs tell, in the forecast's own terms.
class Chronicle {
public:
    std::vector<pace::Stretch> stretches = {{"eggs"}};
    double played_s = 0, tycoon_at_s = 0;
    int stood_most = 0, dry_most = 0; // reports from one spot; minutes without cash

    // A purchase is logged in seconds of its sitting, and played_s places it in the whole game. So
    // played_s may grow only after the last line: after a sitting of 540 s, a purchase at 100 s
    // counts as 640 s.
    void add_sitting(const std::string &log, double seconds) {
        for (const std::string &line : lines_of(log)) {
            Vector2 at;
            double amount;
            if (const auto bought = Purchase::in(line)) note_purchase(*bought);
            if (sscanf(line.c_str(), "SOWBROOK BOT where player=(%f, %*f, %f)", &at.x, &at.y) == 2) note_place(at);
            if (sscanf(line.c_str(), "SOWBROOK money sales=%lf", &amount) == 1) note_sales(amount);
        }
        played_s += seconds;
    }
    double since_purchase_s() const { return played_s - bought_at_s; }

private:
    double bought_at_s = 0, sales = 0;
    Vector2 spot;
    int stood = 0, dry = 0;

    void note_purchase(const Purchase &bought) {
        const double now_s = played_s + bought.at_s;
        // The exchange returns the time of the last purchase and stores this one: after 600 s, a
        // purchase at 640 s has waited 40 s. It must come before the next line opens a stretch, so
        // that land is the last purchase of the stretch it ends.
        stretches.back().bought.push_back({bought.id, bought.level, 0, now_s - std::exchange(bought_at_s, now_s)});
        if (bought.id.starts_with("land_")) stretches.push_back({bought.id.substr(5), now_s / HOUR_S});
        if (bought.id == "final") tycoon_at_s = now_s;
    }
    // Measures from the first report of a spot, not from the previous one, so that small steps add
    // up: x of 5, 5.4, 5.8 and 6.2 m gives 0, 1, 2 and 0. As a new spot counts 0, a count of 8
    // takes nine reports, or two minutes.
    void note_place(const Vector2 &at) {
        stood = at.distance_to(spot) < ONE_SPOT_M ? stood + 1 : 0;
        if (stood == 0) spot = at;
        stood_most = std::max(stood_most, stood);
    }
    // The total starts from 0 with each loading, so a fall to 0 is a change but no income; hence
    // the second test. Totals of 0, 500, 500, 0 and 40 give 1, 0, 1, 2 and 0 dry minutes.
    void note_sales(double since_loading) {
        dry = std::exchange(sales, since_loading) == since_loading || since_loading == 0 ? dry + 1 : 0;
        dry_most = std::max(dry_most, dry);
    }
};

void print_areas(const Chronicle &real, const pace::Game &forecast) {
    printf("\n%-10s %7s %9s %7s %10s %8s\n", "area", "opens", "forecast", "bought", "mean wait", "longest");
    for (const pace::Stretch &planned : forecast.stretches) {
        const auto played = std::ranges::find(real.stretches, planned.area, &pace::Stretch::area);
        if (played == real.stretches.end()) continue;
        const pace::Purchase &longest = played->longest_wait();
        printf("%-10s %6.2fh %8.2fh %7zu %9.0fs %7.0fs  %s %d\n", played->area.c_str(), played->hours, planned.hours,
               played->bought.size(), played->mean_wait(), longest.wait, longest.what.c_str(), longest.level);
    }
    if (real.tycoon_at_s > 0)
        printf("%-10s %6.2fh %8.2fh\n", "TYCOON", real.tycoon_at_s / HOUR_S, forecast.final_hours);
}

void print_longest_waits(const Chronicle &real) {
    std::vector<std::pair<pace::Purchase, double>> waits; // with the hour of their end
    // Each wait begins where the one before it ended, also across areas, so their sum is the time
    // of a purchase: waits of 30, 50 and 20 s end at 30, 80 and 100 s.
    double at_s = 0;
    for (const pace::Stretch &stretch : real.stretches)
        for (const pace::Purchase &bought : stretch.bought) waits.emplace_back(bought, (at_s += bought.wait) / HOUR_S);
    printf("\nthe longest waits of %zu\n", waits.size());
    std::ranges::sort(waits, std::greater(), [](const auto &entry) { return entry.first.wait; });
    waits.resize(std::min(waits.size(), WAITS_SHOWN));
    for (const auto &[bought, hour] : waits)
        printf("%6.0fs until %5.2fh  %s %d\n", bought.wait, hour, bought.what.c_str(), bought.level);
    printf("%6.0fs since the last purchase\n", real.since_purchase_s());
    printf("at most %d reports from one spot, %d minutes without cash\n", real.stood_most, real.dry_most);
}

void keep(const Game &game, int sitting) {
    const char *folder = std::getenv("SOWBROOK_KEEP");
    if (!folder) return;
    const std::string name = std::string(folder) + "/" + std::to_string(sitting);
    std::filesystem::create_directories(folder);
    std::ofstream(name + ".log") << game.log();
    std::ofstream(name + ".json") << std::ifstream(game.save_file()).rdbuf();
}

int levels_of(const Dictionary &farm) {
    int all = 0;
    for (const Variant &level : record::counts(farm, "levels").values()) all += int(level);
    return all;
}

TEST(LongPlay, never_fails_sticks_or_stalls) {
    SKIP_WITHOUT_NAMESPACES();
    Game game;
    Chronicle real;
    // Whole seconds here and in each sitting let played_s meet all_s exactly. The usual .3 h are
    // 1080 s: a sitting of 540 s, then 540 s more, cut from the hour that is next in turn.
    const double all_s = std::round(setting("SOWBROOK_HOURS", USUAL_HOURS) * HOUR_S);
    for (int sitting = 0; real.played_s < all_s; sitting++) {
        SCOPED_TRACE("sitting " + std::to_string(sitting + 1));
        // Taken before the start, so that the check after the sitting also covers the loading.
        const int levels_before = levels_of(farm_of(game.saved()));
        const double usual_s = std::round(SITTINGS_H[sitting % std::size(SITTINGS_H)] * HOUR_S);
        const double seconds = std::min(usual_s, all_s - real.played_s);
        game.start(seconds, "--play --autoplay");
        EXPECT_EQ(game.finish(), "");
        EXPECT_EQ(game.errors().substr(0, 1000), ""); // the bot looks at the money in every frame
        keep(game, sitting + 1);
        real.add_sitting(game.log(), seconds);

        const Dictionary farm = farm_of(game.saved());
        EXPECT_GE(levels_of(farm), levels_before);
        printf("%6.2fh  %2zu areas  %4d levels  $%-11.0f  $%.0f a minute from sales\n", real.played_s / HOUR_S,
               real.stretches.size(), levels_of(farm), double(farm["money"]), double(farm["earn_slow"]) * MINUTE_S);
        fflush(stdout);
    }

    const pace::Game forecast = pace::play();
    print_areas(real, forecast);
    print_longest_waits(real);
    EXPECT_GT(real.stretches.size(), 1u);
    EXPECT_LT(real.stood_most, STUCK_AFTER_REPORTS);
    EXPECT_LT(real.dry_most, STALLED_AFTER_MINUTES);
    // A wait that still runs has no purchase at its end, so the stretches below do not contain it.
    if (real.stretches.size() < forecast.stretches.size()) {
        EXPECT_LT(real.since_purchase_s(), DEAD_STRETCH_S);
    }
    // The forecast's last area is left out: it has no further land to wait for.
    for (size_t i = 0; i < std::min(real.stretches.size(), forecast.stretches.size() - 1); i++)
        EXPECT_LT(real.stretches[i].longest_wait().wait, DEAD_STRETCH_S) << real.stretches[i].area;
}

} // namespace
