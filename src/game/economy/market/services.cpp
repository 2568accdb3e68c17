#include "src/game/market.h"

#include "src/game/farm_data.h"
#include "src/game/staff.h"
#include "src/game/world.h"
#include "src/texts.h"

#include <cmath>

// Each building or helper already bought raises the price of the next one of its kind by this share of the first price.
static constexpr double DEARER_EACH = 0.5;
static constexpr int FIELD_FACTOR = 3; // a field costs three times as much as its first workers
static constexpr int CHEAPEST_HELPER = 100;

enum ToolColumn { TOOL_TITLE, TOOL_PRICE, TOOL_GROWTH, TOOL_LEVELS };

const Dictionary &TraderMarket::TOOLS() {
    static const Dictionary tools = D({
        {"stack", Array::make(vformat("BIGGER STACK +%d", STACK_ADDS), 1500, 1.6, 12)},
        {"shoes", Array::make(vformat("FASTER SHOES +%d%%", SHOES_ADD_PERCENT), 1200, 1.8, 6)},
    });
    return tools;
}

static int hundreds(double price) { return 100 * int(std::round(price / 100)); }

static int first_cost(const Dictionary &node) { return Array(node["costs"])[0]; }

// A job from the catalogue, not an extra helper hired at the market.
static bool is_job(const Dictionary &node) { return node["kind"] == "hauler" && !node.get("extra", false); }

String TraderMarket::tool_title(const String &kind) { return Array(TOOLS()[kind])[TOOL_TITLE]; }

bool TraderMarket::tool_maxed(const String &kind) const {
    const Array tool = TOOLS()[kind];
    return tool.is_empty() || int(world->tools.get(kind, 0)) >= int(tool[TOOL_LEVELS]);
}

int TraderMarket::tool_price(const String &kind) const {
    const Array tool = TOOLS()[kind];
    if (tool.is_empty()) return 0;
    const int level = CLAMP(int(world->tools.get(kind, 0)), 0, int(tool[TOOL_LEVELS]));
    return hundreds(std::pow(double(tool[TOOL_GROWTH]), level) * double(tool[TOOL_PRICE]));
}

Array TraderMarket::build_types() const {
    Array types;
    for (const Variant &type : FarmData::EXTRAS().keys()) {
        const Array extra = FarmData::EXTRAS()[type];
        const bool first_missing = extra[EXTRA_KIND] == "machine" && world->level_of(extra[EXTRA_TEMPLATE]) < 1;
        if (world->open_regions.has(extra[EXTRA_AREA]) && !first_missing) types.push_back(type);
    }
    return types;
}

int TraderMarket::extra_price(const String &type) const {
    const Array extra = FarmData::EXTRAS()[type];
    if (extra.is_empty()) return 0;
    const int first =
        first_cost(FarmData::node(extra[EXTRA_TEMPLATE])) * (extra[EXTRA_KIND] == "field" ? FIELD_FACTOR : 1);
    return hundreds((1 + DEARER_EACH * world->extra_count(type)) * first);
}

Array TraderMarket::helper_options() const {
    Dictionary hired; // job -> helpers hired at the market
    for (const Dictionary extra : world->extras) {
        if (extra["type"] == "helper") hired[extra["of"]] = int(hired.get(extra["of"], 0)) + 1;
    }
    Array options;
    for (const Dictionary node : FarmData::nodes()) {
        if (!is_job(node) || world->level_of(node["id"]) == 0 || world->on_frozen_land(node)) continue;
        const int here = hired.get(node["id"], 0);
        const int price = MAX(CHEAPEST_HELPER, hundreds((1 + DEARER_EACH * here) * first_cost(node)));
        options.push_back(Array::make(node["id"], node["title"], price, world->level_of(node["id"]) + here, node));
    }
    return options;
}

int TraderMarket::helpers_locked() const {
    int locked = 0;
    for (const Dictionary node : FarmData::nodes()) {
        if (is_job(node) && world->level_of(node["id"]) == 0) locked++;
    }
    return locked;
}

String TraderMarket::helper_job(const Dictionary &node) {
    const String to = node.get("dst", ""), role = Hauler::role(to);
    if (role == "loader") return "LOADS THE TRUCK FOR THE TRADER";

    PackedStringArray names;
    for (const Variant &kind : Array(node["kinds"])) names.push_back(World::trade_name(kind));
    const String goods = String(" + ").join(names);
    if (role == "feed") return vformat("BRINGS %s TO THE ANIMALS", goods);
    if (role == "seller") return vformat("PUTS %s ON THE STALL FOR CUSTOMERS", goods);
    return vformat("BRINGS %s TO THE %s", goods, FarmData::node(to).get("title", to.to_upper()));
}
