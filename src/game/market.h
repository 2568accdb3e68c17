#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/vector3.hpp>

#include <functional>

using namespace godot;

class ItemCore;
class World;
class ZoneCore;

// The columns of an entry of TraderMarket::helper_options().
enum HelperOption { OPTION_ID, OPTION_TITLE, OPTION_PRICE, OPTION_COUNT, OPTION_NODE };

// The traders' market: timed offers, packs of goods, quick sales, extra buildings, helpers and tools (economy/market/).
// It saves nothing. Signal "changed": new offers, or something was bought or sold.
class TraderMarket : public Node {
    GDCLASS(TraderMarket, Node)

public:
    World *world = nullptr;

    // --- goods.cpp: what is traded, where it lies on the farm, and for how much
    static const Array &KINDS();      // what traders' trucks carry
    static const Array &GOODS();      // KINDS() and "breakfast": everything that the market deals in
    static const Array &DISHES();     // among GOODS()
    static const Array &ANIMALS();    // among GOODS()
    static const Dictionary &NAMES(); // good -> its name on the screen
    static String name_of(const String &kind);
    static String region_title(const String &id);
    static int pack_qty(const String &kind);
    static int pack_price(const String &kind);

    Array _sources(const String &kind) const; // the active zones from which this good can be taken
    bool is_made(const String &kind) const { return !_sources(kind).is_empty(); }
    // What the farm makes now and sells at stalls that aren't frozen: each good once, in the order of the stalls.
    Array on_sale(float x = 0, float within_m = INFINITY) const;
    Array available() const;                     // goods that can be delivered
    String opens_with(const String &kind) const; // what the farm needs to make it: the area, or a building there
    int stock(const String &kind) const;         // carried, in the trade box, and lying at the sources
    Array sellable() const;
    static constexpr int QUICK_SALE_PERCENT = 75; // of the farm's best stall price
    int sell_price(const String &kind) const;     // for one good

    // --- services.cpp: tools, buildings and helpers
    static const Dictionary &TOOLS(); // tool -> [title, first price, growth of the price, levels]
    // What each level adds: goods to the player's load, per cent to the speed so far.
    static constexpr int STACK_ADDS = 6, SHOES_ADD_PERCENT = 8;
    static String tool_title(const String &kind);
    static String helper_job(const Dictionary &node);

    bool tool_maxed(const String &kind) const;
    int tool_price(const String &kind) const;
    Array build_types() const; // keys of FarmData::EXTRAS()
    int extra_price(const String &type) const;
    Array helper_options() const; // each: [node id, title, price, how many have this job, node]
    int helpers_locked() const;   // jobs whose first helper must still be bought on the job's pad

    // --- offers.cpp: goods first, then a boost, then a helper or a tool
    // Each: {"type": "goods", "boost", "helper" or "tool", "kind", "qty", "price", "mult": factor on the usual price,
    // "sold"}; helpers and tools also have a "title".
    Array offers;
    float timer = 0; // seconds until the next offers

    void _ready() override;
    void _process(double delta) override;
    void _refresh();
    int time_left() const; // whole seconds, rounded up
    static String label(const Dictionary &offer);
    static String deal(const Dictionary &offer); // "GREAT DEAL!", "30% OFF" ...; "" for a fair price

    // --- trading.cpp. Buying returns "" or the refusal, for the caller to show; a refusal changes nothing.
    String buy(int index); // `index` in `offers`
    String buy_pack(const String &kind);
    String buy_extra(const String &type);
    String hire(const String &id, int price); // `price`: from helper_options()
    String buy_tool(const String &kind);
    int64_t sell(const String &kind, int n); // the money gained
    void sell_gold_eggs(int n);

protected:
    static void _bind_methods();

private:
    float _grow() const;
    Dictionary _goods_offer(const String &kind) const;
    Array _discounts() const;

    String _trade(int64_t price, const std::function<void()> &hand_over);
    void _hand_over(const Dictionary &offer);
    void _grant_tool(const String &kind);
    void _send(const String &kind, int n);
    void _deliver(const String &kind, int n, ZoneCore *zone);
    void _vanish(ItemCore *item, const Vector3 &target);
};
