#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/variant/variant.hpp>

class World;

using namespace godot;

// The player's own farm as a party to trades, gifts and rewards: the running farm at home, else its saved record (on a
// visit, in the menu, under the loading screen). A kind is a good ("egg"), or "a:" and a yard's product for the yard's
// animals ("a:egg": chickens). Source: economy/trade_home.cpp.
//
//   if (TradeHome::have("egg") < 5) return "YOU DON'T HAVE ENOUGH";
//   TradeHome::Deal deal;
//   TradeHome::take("egg", 5);
//   Save::inst->net_gift[id] = gift; // saved together with the loss of the eggs, or not at all
class TradeHome : public RefCounted {
    GDCLASS(TradeHome, RefCounted)

public:
    // While a Deal exists, nothing writes the save file; when the outermost one ends, the game is saved once. Tell the
    // trading partner only after that, and only if is_saved(): a restart undoes whatever the file doesn't hold.
    struct Deal {
        Deal();
        ~Deal();
        Deal(const Deal &) = delete;
        Deal &operator=(const Deal &) = delete;
    };

    static World *live(); // null when only the record can be used
    // Notes what the player's own farm can take, for use while it isn't running.
    static void snapshot(const World *world);
    static Dictionary caps_d(); // the noted World::trade_caps(), and "sells": the goods on sale

    static int64_t money();
    static int have(const String &kind);
    static int room(const String &kind);
    // What the player can ask for n of these. Animals take levels of their yards with them, at what those have cost.
    static int64_t fair_price(const String &kind, int n);
    static Dictionary yards_of(const String &kind, int n); // yard id -> how many animals take() would take there

    static void take(const String &kind, int n); // at most as many as there are
    // These add to the player's farm with this id, or to the one being played if the id is empty or its farm is gone.
    // What doesn't fit waits for room. `back`: yards_of() the animals that return from a deal.
    static void put(const String &kind, int n, const String &farm_id = "", const Dictionary &back = Dictionary());
    static void cash(int64_t amount, const String &farm_id = ""); // negative: takes
    static bool is_resting(const String &farm_id); // one of the player's farms, but not the one being played

    // Records the stake of an open offer. The next load returns the stake if the offer is gone without a trade.
    static void escrow_add(const Dictionary &offer);
    static bool in_escrow(const String &id); // also false after a change to another farm
    static void escrow_done(const String &id);
    static bool save();     // true: the file is in place
    static bool is_saved(); // the result of the last save()

    // While the player's own farm is being built, changes are made to the saved record, which the farm has already
    // read.
    static void build_begins();
    static void catch_up(World *built); // repeats those changes on the farm

protected:
    static void _bind_methods() {}
};

void statics_trade_home();
