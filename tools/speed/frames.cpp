// The usual frame: what it costs the processor, and how many calls it hands to the driver.

#include "src/game/customer.h"
#include "src/game/farm_data.h"
#include "src/game/player.h"
#include "src/game/save.h"
#include "src/game/sky.h"
#include "src/game/world.h"
#include "src/texts.h"
#include "tools/speed/parts.h"
#include "tools/speed/report.h"
#include "tools/speed/timed_game.h"

// DOUBLED_AIM is a ratio, not milliseconds: the doubled farm's median over the full farm's.
static constexpr double MEDIAN_AIM_MS = 1, MOST_AIM_MS = 3, DOUBLED_AIM = 1.5, DRAW_CALLS_AIM = 600;
static constexpr double WARM_UP_S = 60; // everybody is at work by then, and the customers have come
static constexpr double ARRIVAL_S = 1, LOOK_S = 1.5, CHANGE_OF_SHIFT_S = 15, MEASURE_S = 30;
static constexpr float WALK_M = 10; // to either side of the area's middle

static constexpr struct Daytime {
    const char *name;
    float clock_s;
} DAYTIMES[] = {{"day", FarmSky::MORNING_S}, {"night", FarmSky::DUSK_S + 15}};

static void set_clock(TimedGame &game, const Daytime &time) {
    game.farm().sky->t = time.clock_s;
    game.run(CHANGE_OF_SHIFT_S);
}

static void go_to(TimedGame &game, const String &area) {
    game.farm().travel_to(area);
    game.run(ARRIVAL_S);
}

// ---- Processor time

static String busiest_area(TimedGame &game) {
    String busiest;
    double most_ms = 0;
    for (const Dictionary area : FarmData::REGIONS()) {
        game.farm().sky->t = FarmSky::MORNING_S; // no lunch break for any of them
        go_to(game, area["id"]);
        const double ms = game.run(LOOK_S).median();
        report::detail(area["id"], ms, "ms");
        // Has to come before most_ms is raised, or it would never be true. On a tie the earlier
        // area stays.
        if (ms > most_ms) busiest = area["id"];
        most_ms = std::max(most_ms, ms);
    }
    return busiest;
}

static Frames walk_to_and_fro(TimedGame &game, float middle_x) {
    Frames frames;
    World::debug_walk = Vector2(1, 0);
    // Counts frames, not seconds on a clock, so the walk covers the same stretch of play however
    // slow the frames are.
    while (double(frames.ms.size()) < MEASURE_S * game.frames_a_second) {
        const float off_m = game.farm().player->get_position().x - middle_x;
        // Points the walk towards the middle instead of turning it round: a player still out of
        // bounds a frame later would otherwise be sent back out.
        if (std::abs(off_m) > WALK_M) World::debug_walk.x = off_m > 0 ? -1 : 1;
        frames.ms.push_back(game.frame());
    }
    // debug_walk belongs to the whole World and outlasts this function, and the next spell is
    // measured standing.
    World::debug_walk = Vector2(INFINITY, INFINITY);
    return frames;
}

struct Spell {
    String name;
    Frames frames;
};

// The order of the spells is fixed, day before night and standing before walking, because
// measure_full_and_doubled pairs two runs by index. The area is travelled to again for each time
// of day, as the walk may end away from where it began.
static std::vector<Spell> stand_and_walk(TimedGame &game, const String &area) {
    std::vector<Spell> spells;
    for (const Daytime &time : DAYTIMES) {
        go_to(game, area);
        set_clock(game, time);
        spells.push_back({vformat("standing by %s", time.name), game.run(MEASURE_S)});
        spells.push_back({vformat("walking by %s", time.name), walk_to_and_fro(game, FarmData::region(area)["x"])});
    }
    return spells;
}

static int staff_below(const Node *node) {
    // Staff are the walkers that are neither customers nor the player. `node` itself counts too,
    // and the whole tree below it is searched.
    int count = Object::cast_to<Walker>(node) && !Object::cast_to<Customer>(node) && !Object::cast_to<Player>(node);
    for (int i = 0; i < node->get_child_count(); i++) count += staff_below(node->get_child(i));
    return count;
}

// Adds a copy of `like` under a number of its own, then applies its levels in turn, one for each
// entry in `costs`. Working on a copy leaves the entry passed in as it was.
static void add_at_top_level(World &farm, const Dictionary &like) {
    Dictionary extra = like.duplicate();
    extra["n"] = farm._next_n();
    for (const Dictionary node : farm._add_extra_nodes(extra))
        for (int level = 1; level <= Array(node["costs"]).size(); level++) farm._apply(node, level, true);
}

// A full farm has no free slot, so the added buildings have to share theirs.
enum class Growth {
    ON_NEW_LAND, // where a growing farm puts them: at its far end
    ALL_OVER,    // on every slot, which also doubles the buildings in view
};

static Dictionary on_new_land(const Dictionary &building, int64_t turn) {
    // Goes round the lands first and then on to the next slot: with two lands, turns 0 and 1 give
    // slot 0 of each, turns 2 and 3 slot 1. Needs at least one area whose id begins with ext, or %
    // divides by zero.
    Array lands;
    for (const Dictionary area : FarmData::REGIONS())
        if (String(area["id"]).begins_with("ext")) lands.push_back(area["id"]);
    const String land = lands[turn % lands.size()];
    Dictionary moved = building.duplicate();
    moved["region"] = land;
    moved["slot"] = turn / lands.size() % FarmData::slots_in(land);
    return moved;
}

// More of what the market sells. The helpers are hired for all jobs alike, those in view too.
static void double_the_farm(World &farm, Growth growth) {
    Array buildings, helpers;
    // Both lists and both counts are taken before anything is added, so the loops below repeat the
    // original farm and can tell when it has doubled. Neither list may be empty, as its size is a
    // divisor.
    for (const Dictionary extra : farm.extras) (extra["type"] == "helper" ? helpers : buildings).push_back(extra);
    const int64_t stations = farm.stations.size(), staff = staff_below(&farm);
    for (int64_t i = 0; farm.stations.size() < 2 * stations; i++) {
        const Dictionary building = buildings[i % buildings.size()];
        add_at_top_level(farm, growth == Growth::ON_NEW_LAND ? on_new_land(building, i) : building);
    }
    for (int64_t i = 0; staff_below(&farm) < 2 * staff; i++) add_at_top_level(farm, helpers[i % helpers.size()]);
    farm._after_levels();
    report::figure(vformat("stations, from %d to", stations), double(farm.stations.size()), "");
    report::figure(vformat("staff, from %d to", staff), staff_below(&farm), "");
}

// The full farm is measured first and then doubled in place, so the game is left doubled
// afterwards. Both runs use the same area, so that their medians can be compared.
static void measure_full_and_doubled(TimedGame &game, Growth growth) {
    game.press_play();
    game.run(WARM_UP_S);
    const String area = busiest_area(game);
    const std::vector<Spell> full = stand_and_walk(game, area);
    for (const auto &[name, frames] : full) {
        report::figure(vformat("%s, %s: median", area, name), frames.median(), "ms", MEDIAN_AIM_MS);
        report::figure(vformat("%s, %s: 99 %%", area, name), frames.at_share(.99), "ms", MOST_AIM_MS);
        report::detail("longest", frames.longest(), "ms");
    }

    double_the_farm(game.farm(), growth);
    // The last spell was by night, so the clock goes back before the new staff and buildings warm
    // up.
    game.farm().sky->t = FarmSky::MORNING_S;
    game.run(WARM_UP_S);
    const std::vector<Spell> doubled = stand_and_walk(game, area);
    for (size_t i = 0; i < doubled.size(); i++) {
        const auto &[name, frames] = doubled[i];
        report::figure(
            vformat("doubled, %s: median %.2f ms, 99 %% %.2f ms", name, frames.median(), frames.at_share(.99)),
            frames.median() / full[i].frames.median(), "times", DOUBLED_AIM);
    }
}

void measure_frames(TimedGame &game) { measure_full_and_doubled(game, Growth::ON_NEW_LAND); }
void measure_crowded_frames(TimedGame &game) { measure_full_and_doubled(game, Growth::ALL_OVER); }

// ---- Draw calls

static void report_most_calls(TimedGame &game, const String &view) {
    String where;
    int most = 0;
    for (const Daytime &time : DAYTIMES) {
        set_clock(game, time);
        for (const Dictionary area : FarmData::REGIONS()) {
            // set_clock ran on for 15 s. Putting the clock back to that point for each area keeps
            // the hour the same through the whole round.
            game.farm().sky->t = time.clock_s + CHANGE_OF_SHIFT_S;
            go_to(game, area["id"]);
            const String place = vformat("%s by %s", area["id"], time.name);
            report::detail(place, TimedGame::draw_calls(), "calls");
            if (TimedGame::draw_calls() > most) where = place;
            most = std::max(most, TimedGame::draw_calls());
        }
    }
    report::figure(view + ": " + where, most, "calls", DRAW_CALLS_AIM);
}

// Each view builds on the one before: the upright window is measured with the zoom still out.
void measure_draw_calls(TimedGame &game) {
    game.press_play();
    game.run(WARM_UP_S);
    report_most_calls(game, "wide window");
    game.farm().zoom_step(int(World::ZOOMS().size()));
    report_most_calls(game, "wide window, zoomed out");
    game.resize(720, 1560);
    report_most_calls(game, "upright window, zoomed out");
}
