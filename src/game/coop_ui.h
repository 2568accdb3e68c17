#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

class Hud;

using namespace godot;

// The pages about the team's rewards. Each appends to the HUD's open panel or sheet.
class CoopUI : public RefCounted {
    GDCLASS(CoopUI, RefCounted)

public:
    // team/coop_ui/rewards.cpp
    static void fill_friends(Hud *hud); // today's boxes and bonuses: the REWARDS tab of FRIENDS
    static void fill_goals(Hud *hud);   // the CO-OP tab of GOALS
    static String trades_line();        // how many of today's trades are used up
    static String gifts_line();

    // team/coop_ui/gift.cpp
    static void fill_gift(Hud *hud, int peer, const String &name); // the GIFT tab of the trade page

protected:
    static void _bind_methods() {}
};
