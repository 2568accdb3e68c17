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
void furnish(World &farm); // gives boosts, boxes, stars and stickers, so that panels are full
void tidy_up(Hud &hud);    // between two stops: closes whatever is open
// Photographs every stop from `first` on ("": all), long lists page by page, and then quits the game.
void photograph(World &farm, const String &folder, const String &first);
// Opens every stop for a moment while the farm runs, then lets the bot do its actions, and then quits the game.
void rummage(World &farm);

// friends_tour.cpp: the stops that need a made-up room. stops() includes them.
std::span<const Stop> friends_stops();
void leave_friends(Hud &hud);

} // namespace PanelTour
