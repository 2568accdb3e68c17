#include "src/game/advisor.h"
#include "src/game/guidance/advisor/records.h"
#include "src/game/market.h"
#include "src/game/producer.h"
#include "src/game/schedule.h"
#include "src/game/world.h"
#include "src/game/zone.h"

constexpr int HELPERS_A_JOB = 3, HELPERS_A_TROUGH = 2; // with more than these, one more is not the answer
constexpr int STAFF_A_BED = 2;                         // likewise
constexpr double WATCH_LAPSES_S = 60;                  // a job that nobody asked about for so long starts afresh
constexpr double HANDS_TRIAL_S = 180;                  // new carriers get that long to catch up
constexpr double MAKERS_TRIAL_S = 300;                 // and the makers that long
constexpr float LONG_ROAD_M = 60;

// ---- Carrying

// True when the job has been given more carriers, long enough ago, and is still asked about.
bool FarmAdvisor::_hands_failed(const String &kind, const String &site) {
    const int hands = _hands_on(kind, site);
    const double now = _now();
    const auto [entry, is_new] = hands_watch.try_emplace(kind + "|" + site);
    HandsWatch &watch = entry->second;
    if (is_new || now - watch.asked_at > WATCH_LAPSES_S)
        watch.grew_at.reset();
    else if (hands > watch.hands)
        watch.grew_at = now;
    watch.hands = hands;
    watch.asked_at = now;
    return watch.grew_at && now - *watch.grew_at >= HANDS_TRIAL_S;
}

Dictionary FarmAdvisor::_fix_haul(const String &kind, const String &site) const {
    for (const Dictionary node : FarmData::nodes()) {
        if (!serves(node, kind, site)) continue;
        const String id = node["id"], title = node["title"];
        if (world->level_of(id) == 0) {
            if (world->_req_ok(node)) return fix_at("HIRE THE " + title, _pad_of(id));
        } else if (_stock_of(kind) >= ENOUGH_STOCK && world->next_cost(node) > 0) {
            return fix_at(vformat("UPGRADE THE %s - THE GOODS ARE WAITING", title), _pad_of(id));
        }
    }
    return Dictionary();
}

static bool homes_overflow(const FarmSchedule *schedule) {
    return schedule && schedule->capacity() > 0 && int(schedule->roster.size()) >= STAFF_A_BED * schedule->capacity();
}

Dictionary FarmAdvisor::_hire_fix(const String &kind, const String &site) const {
    if (_stock_of(kind) < ENOUGH_STOCK || homes_overflow(world->schedule)) return Dictionary();
    for (const Array option : world->market->helper_options()) {
        const Dictionary node = option[OPTION_NODE];
        if (!serves(node, kind, site)) continue;
        const int most = MAX(HELPERS_A_JOB, site == TROUGHS ? HELPERS_A_TROUGH * int(_troughs(kind).size()) : 0);
        if (int(option[OPTION_COUNT]) > most || world->hire_waits(option[OPTION_ID])) break;
        return D({{"text", vformat("HIRE ONE MORE %s - THE ROAD IS LONG", node["title"])},
                  {"hire", option[OPTION_ID]},
                  {"price", option[OPTION_PRICE]}});
    }
    return Dictionary();
}

// For the troughs it is the farthest one that counts.
Dictionary FarmAdvisor::_next_cause(const String &kind, const String &site) const {
    const String maker_id = _maker(kind);
    const Node3D *maker = world->station<Node3D>(maker_id);
    if (!maker) return _fix_make(kind);
    const Vector3 from = maker->get_global_position();
    float road_m = 0;
    if (const Node3D *station = world->station<Node3D>(site))
        road_m = from.distance_to(station->get_global_position());
    else if (site == TROUGHS)
        for (const Vector3 &trough : _troughs(kind)) road_m = MAX(road_m, from.distance_to(trough));
    if (road_m <= LONG_ROAD_M) return _fix_make(kind);
    return fix_at(vformat("MORE HELPERS DID NOT HELP - THE ROAD IS LONG: MOVE %s CLOSER", _title_of(maker_id)), from);
}

// ---- Buying and making

Dictionary FarmAdvisor::_buy_fix(const String &kind) const {
    if (world->market->_sources(kind).is_empty()) return Dictionary();
    Dictionary fix = fix_at(vformat("BUY %d %s AT THE MARKET NOW", TraderMarket::pack_qty(kind), goods_name(kind)));
    fix["buy"] = kind;
    return fix;
}

static bool makes(const Dictionary &node, const String &kind) {
    static const Array sorts = Array::make("producer", "machine", "factory", "field", "restaurant");
    return made_by(node) == kind && sorts.has(node["kind"]);
}

// Upgrade the least of its makers, else build one more, else buy one more at the market.
Dictionary FarmAdvisor::_fix_make(const String &kind) const {
    String upgrade, unbuilt; // node ids
    int least_level = INT_MAX;
    bool is_made = false;
    for (const Dictionary node : FarmData::nodes()) {
        if (!makes(node, kind)) continue;
        const int level = world->level_of(node["id"]);
        is_made |= level > 0;
        if (level == 0) {
            if (unbuilt.is_empty() && world->_req_ok(node) && world->open_regions.has(node["region"]))
                unbuilt = node["id"];
        } else if (const String up = _upgrade_of(node); !up.is_empty() && level < least_level) {
            upgrade = up;
            least_level = level;
        }
    }
    if (!upgrade.is_empty())
        return fix_at(vformat("UPGRADE THE %s (MORE %s)", _title_of(upgrade), goods_name(kind)), _pad_of(upgrade));
    if (!unbuilt.is_empty()) return fix_at("BUILD ANOTHER " + _title_of(unbuilt), _pad_of(unbuilt));
    if (const Dictionary extra = _fix_extra(kind); !extra.is_empty()) return extra;
    return fix_at(is_made ? "MAKE MORE " + goods_name(kind) : TraderMarket::opens_with(kind));
}

Dictionary FarmAdvisor::_fix_extra(const String &kind) const {
    for (const String type : FarmData::EXTRAS().keys()) {
        const Array extra = FarmData::EXTRAS()[type];
        if (String(extra[EXTRA_PRODUCT]) != kind || !world->open_regions.has(extra[EXTRA_AREA])) continue;
        if (!world->market->build_types().has(type) || !_plant_is_full(extra)) continue;
        Dictionary fix = fix_at("BUILD ANOTHER " + String(extra[EXTRA_TITLE]));
        fix["extra"] = type;
        return fix;
    }
    return Dictionary();
}

// Waiting is the advice as long as something is being made, until that has proved too little.
Dictionary FarmAdvisor::_fix_more(const String &kind) {
    if (!asked_more_at.has(kind)) asked_more_at[kind] = _now();
    const double made = _per_min("made:" + kind);
    const bool falls_behind = _now() - double(asked_more_at[kind]) >= MAKERS_TRIAL_S && _per_min("sold:" + kind) > made;
    if (_makers_of(kind) == 0 || made == 0 || falls_behind) return _fix_make(kind);
    return fix_at(vformat("MORE %s ON THE WAY - NOTHING TO BUILD", goods_name(kind)));
}

Dictionary FarmAdvisor::_fix_feed(Producer *yard) {
    if (yard->_bought_feed()) return fix_at("THE FEED SUPPLIER NEEDS MONEY - SELL GOODS FIRST");
    const String feed = yard->feed_kind();
    const bool feed_waits = _stock_of(feed) >= ENOUGH_STOCK;
    for (const Dictionary node : FarmData::nodes()) {
        if (!serves(node, feed, TROUGHS) || String(node["dst"]) != TROUGHS) continue;
        const String id = node["id"], title = node["title"];
        if (world->level_of(id) == 0) return fix_at("HIRE THE " + title, _pad_of(id));
        if (feed_waits && world->next_cost(node) > 0)
            return fix_at(vformat("UPGRADE THE %s - THE FEED IS WAITING", title), _pad_of(id));
    }
    return feed_waits ? fix_at(HELPERS_TOO_SLOW) : _fix_more(feed);
}
