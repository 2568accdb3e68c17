#include "src/game/market.h"

#include "src/game/boosts.h"
#include "src/game/farm_data.h"
#include "src/game/world.h"
#include "src/texts.h"

#include <godot_cpp/variant/utility_functions.hpp>

#include <cmath>

static constexpr float OFFERS_LAST_S = 75;
static constexpr int GOODS_OFFERS = 4;
static constexpr int LEAST_BOOSTS = 2, MOST_BOOSTS = 3; // how many boosts one offer contains
static constexpr double GOODS_MARKUP = 1.6;
static constexpr double CHEAPEST = 0.65, GREAT_DEAL = 0.85, PRICEY = 1.15, DEAREST = 1.3; // factors on a fair price
// The amounts on offer grow with the number of levels that the farm owns: at the first number they have doubled, and
// beyond the second they stop growing.
static constexpr int DOUBLE_AT_LEVELS = 100, GROWN_AT_LEVELS = 200;
static constexpr double DISCOUNTED = 0.7f; // a hair below 0.7, so that exact halves round down

// Rounds the price to tens, but never to 0.
static int rounded(double price) { return 10 * MAX(1, int(std::round(price / 10))); }

static Dictionary offer_of(const char *type, const String &kind, int qty, int price, double mult) {
    return D({{"type", type}, {"kind", kind}, {"qty", qty}, {"price", price}, {"mult", mult}, {"sold", false}});
}

static Dictionary discount_on(const char *type, const String &kind, const String &title, int price) {
    Dictionary offer = offer_of(type, kind, 1, rounded(price * DISCOUNTED), DISCOUNTED);
    offer["title"] = title;
    return offer;
}

static Dictionary boost_offer(const Boosts *boosts) {
    const String type = Boosts::TYPES().keys().pick_random();
    const int count = int(UtilityFunctions::randi_range(LEAST_BOOSTS, MOST_BOOSTS));
    return offer_of("boost", type, count, rounded(count * boosts->price(type) * DISCOUNTED), DISCOUNTED);
}

// Picks random goods for the offers. If the farm has dishes or live animals, one of each is always among them.
static Array pick_goods(Array kinds) {
    kinds.shuffle();
    Array picks;
    for (const Array &group : {TraderMarket::DISHES(), TraderMarket::ANIMALS()})
        for (const Variant &kind : kinds) {
            if (!group.has(kind)) continue;
            picks.push_back(kind);
            break;
        }
    for (const Variant &kind : kinds)
        if (picks.size() < GOODS_OFFERS && !picks.has(kind)) picks.push_back(kind);
    picks.shuffle();
    return picks;
}

void TraderMarket::_bind_methods() { ADD_SIGNAL(MethodInfo("changed")); }

void TraderMarket::_ready() { _refresh(); }

void TraderMarket::_process(double delta) {
    timer = float(timer - delta);
    if (timer <= 0) _refresh();
}

int TraderMarket::time_left() const { return int(std::ceil(timer)); }

// Keep the order of the random draws, or a seeded run would get different offers.
void TraderMarket::_refresh() {
    timer = OFFERS_LAST_S;
    offers.clear();
    for (const Variant &kind : pick_goods(available())) offers.push_back(_goods_offer(kind));
    if (world->boosts) offers.push_back(boost_offer(world->boosts));
    const Array discounts = _discounts();
    if (!discounts.is_empty()) offers.push_back(discounts.pick_random());
    emit_signal("changed");
}

float TraderMarket::_grow() const { return 1 + float(MIN(world->total_levels(), GROWN_AT_LEVELS)) / DOUBLE_AT_LEVELS; }

Dictionary TraderMarket::_goods_offer(const String &kind) const {
    const int qty = int(float(pack_qty(kind)) * _grow());
    const double mult = UtilityFunctions::randf_range(CHEAPEST, DEAREST);
    return offer_of("goods", kind, qty, rounded(double(FarmData::PRICE()[kind]) * qty * GOODS_MARKUP * mult), mult);
}

Array TraderMarket::_discounts() const {
    Array discounts;
    for (const Array helper : helper_options()) {
        discounts.push_back(discount_on("helper", helper[OPTION_ID], helper[OPTION_TITLE], helper[OPTION_PRICE]));
    }
    for (const Variant &tool : TOOLS().keys())
        if (!tool_maxed(tool)) discounts.push_back(discount_on("tool", tool, tool_title(tool), tool_price(tool)));
    return discounts;
}

String TraderMarket::label(const Dictionary &offer) {
    const String type = offer.get("type", "goods"), kind = offer["kind"];
    if (type == "helper") return "+1 " + String(offer["title"]);
    if (type == "tool") return offer["title"];
    const String name = type == "boost" ? String(Dictionary(Boosts::TYPES()[kind])["name"]) : name_of(kind);
    return vformat("%d %s", offer["qty"], name);
}

String TraderMarket::deal(const Dictionary &offer) {
    const double mult = offer["mult"];
    if (offer.get("type", "goods") != "goods") return vformat("%d%% OFF", int(std::round((1 - mult) * 100)));
    return mult < GREAT_DEAL ? "GREAT DEAL!" : mult > PRICEY ? "PRICEY" : "";
}
