#pragma once

#include <godot_cpp/variant/string.hpp>

#include <span>

class Hud;
class World;

using namespace godot;

// Every panel, tab and card of the HUD in one list. tools/panels photographs them all; the tests and the benchmark of
// the panels walk the same list, so a new panel needs only its row.
namespace PanelTour {

struct Stop {
    const char *name;
    void (*open)(Hud &hud);
};

std::span<const Stop> stops();
void furnish(World &farm); // boosts, boxes, stars and stickers, so that there is much to show
void tidy_up(Hud &hud);    // between two stops
// A long list page by page, from the stop of this name on ("": all); then the program ends.
void photograph(World &farm, const String &folder, const String &first);
// On the farm as it is, while it runs: every stop for a moment, then the bot's whole round; then the program ends.
void rummage(World &farm);

// friends_tour.cpp: those with a made-up room. They are among stops().
std::span<const Stop> friends_stops();
void leave_friends(Hud &hud);

} // namespace PanelTour
