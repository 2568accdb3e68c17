// The frames in which something more happens: a save, a purchase, a panel.

#include "src/game/dev/panel_tour.h"
#include "src/game/farm_data.h"
#include "src/game/player.h"
#include "src/game/save.h"
#include "src/game/unlock_tile.h"
#include "src/game/world.h"
#include "tools/speed/parts.h"
#include "tools/speed/report.h"
#include "tools/speed/timed_game.h"

// Two rules use this limit: tell counts a deed of exactly 8 ms as over, and report::figure calls
// only a value below it met.
static constexpr double AIM_MS = 8;
static constexpr double WARM_UP_S = 15;
static constexpr double AFTERMATH_S = .6; // the next pads have come by then, and a panel's pictures
static constexpr size_t AUTOSAVES = 10;
// More than a 32-bit int holds (2,147,483,647), hence int64_t.
static constexpr int64_t PLENTY = 3'000'000'000;

// The slowest frame of each deed: its own, or one of the frames that follow.
class Deeds {
    // One entry for each deed and not for each frame, so the median in tell is that of the deeds.
    Frames dearest;
    String worst;

public:
    void measure(TimedGame &game, const String &name, const std::function<void()> &deed) {
        // The order counts: the deed's own frame is timed first, then .6 s more, which is 36
        // frames at 60 a second. A deed of 3 ms with a later frame of 9 ms is entered as 9.
        const double own_ms = game.frame(deed), later_ms = game.run(AFTERMATH_S).longest();
        const double ms = std::max(own_ms, later_ms);
        report::detail(vformat("%s (its own frame %.2f ms)", name, own_ms), ms, "ms");
        // This has to come before the push, or ms could never exceed the longest. The test for
        // empty is needed because longest() is then NAN, and no comparison with NAN holds.
        if (dearest.ms.empty() || ms > dearest.longest()) worst = name;
        dearest.ms.push_back(ms);
    }

    void tell(const String &what) const {
        const int64_t over = std::ranges::count_if(dearest.ms, [](double ms) { return ms >= AIM_MS; });
        report::figure(vformat("%d %s: median", int64_t(dearest.ms.size()), what), dearest.median(), "ms");
        report::figure(vformat("longest: %s (%d over the aim)", worst, over), dearest.longest(), "ms", AIM_MS);
    }
};

void measure_autosave(TimedGame &game) {
    game.press_play();
    game.run(WARM_UP_S);
    Frames saves;
    while (saves.ms.size() < AUTOSAVES) {
        // A save shows only as a change of saved_at across one frame, so the value is read before
        // the frame and compared after it. The loop ends only after ten such changes.
        const Variant saved_at = Save::inst->data.get("saved_at", 0);
        const double ms = game.frame();
        if (Save::inst->data.get("saved_at", 0) != saved_at) saves.ms.push_back(ms);
    }
    report::figure(vformat("%d saves: median", int64_t(AUTOSAVES)), saves.median(), "ms");
    report::figure("longest", saves.longest(), "ms", AIM_MS);
}

// ---- Purchases

static void buy(TimedGame &game, Deeds &purchases, const String &id) {
    World &farm = game.farm();
    // Refilled before every purchase, so that earlier ones can't leave too little for this one.
    farm.money = PLENTY;
    farm.cam_target = farm.pad_of(id)->get_position();
    farm.player->set_position(farm.cam_target + Vector3(0, 0, farm.pad_of(id)->half() + 1)); // beside it
    // The cost of moving the camera and the player falls into these frames, which aren't measured.
    // The pad is looked up again after them, as it may have gone.
    game.run(AFTERMATH_S);
    if (farm.pad_of(id))
        purchases.measure(game, vformat("%s LV%d", id, farm.level_of(id) + 1), [&] { farm.buy_tile(id); });
}

// For each kind of node, the last one in the catalogue lacks its top level.
static void leave_something_to_buy(Dictionary levels) {
    // A later node of the same kind overwrites an earlier one, so the last id stays; nodes whose
    // last cost is 0 are passed over.
    Dictionary last_of_kind;
    for (const Dictionary node : FarmData::nodes())
        if (int(Array(node["costs"]).back()) > 0) last_of_kind[node["kind"]] = node["id"];
    // A Dictionary shares its contents with its copies, so this changes the saved levels although
    // the parameter is passed by value. It must happen before the farm is loaded.
    for (const Variant &id : last_of_kind.values()) levels[id] = int(levels[id]) - 1;
}

void measure_purchases(TimedGame &game) {
    leave_something_to_buy(Save::inst->data["levels"]);
    game.press_play();
    game.run(WARM_UP_S);
    Deeds purchases;
    // keys() gives an array of its own, so buying may change pads during the loop.
    for (const String id : game.farm().pads.keys())
        if (game.farm().pad_of(id)) buy(game, purchases, id);
    purchases.tell("purchases, one of each kind");
}

static String cheapest_pad(const World &farm) {
    String cheapest;
    for (const String id : farm.pads.keys())
        if (cheapest.is_empty() || farm.pad_of(id)->cost < farm.pad_of(cheapest)->cost) cheapest = id;
    return cheapest;
}

// Starts from a save that holds nothing but money and buys the cheapest pad until none is left.
// The frames run after each purchase also give new pads time to appear before the loop looks
// again.
void measure_growth(TimedGame &game) {
    Save::inst->data = D({{"money", PLENTY}});
    game.press_play();
    game.run(WARM_UP_S);
    Deeds purchases;
    while (!game.farm().pads.is_empty()) buy(game, purchases, cheapest_pad(game.farm()));
    purchases.tell("purchases");
}

// ---- Panels

void measure_panels(TimedGame &game) {
    game.press_play();
    PanelTour::furnish(game.farm());
    game.run(WARM_UP_S);
    Hud &hud = *game.farm().hud;
    for (const char *time : {"panels, the first time", "panels, again"}) {
        Deeds openings;
        for (const PanelTour::Stop &stop : PanelTour::stops()) {
            openings.measure(game, stop.name, [&] { stop.open(hud); });
            // Closing the panel and one frame after it stay outside the measurement, so they don't
            // burden the next opening.
            PanelTour::tidy_up(hud);
            game.frame();
        }
        openings.tell(time);
    }
}
