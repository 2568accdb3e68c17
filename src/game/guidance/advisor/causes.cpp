// The order of the fixes matters: the first is what the line of the next step does.

#include "src/game/advisor.h"
#include "src/game/guidance/advisor/records.h"
#include "src/game/machine.h"
#include "src/game/producer.h"
#include "src/game/world.h"

constexpr int CHAIN_STEPS = 3;
constexpr int MOST_FIXES = 3;

static void put_first(Array &fixes, const Dictionary &fix) {
    if (!fix.is_empty()) fixes.push_front(fix);
}

static void put_last(Array &fixes, const Dictionary &fix) {
    if (!fix.is_empty()) fixes.push_back(fix);
}

// More hands, unless more hands have been tried.
void FarmAdvisor::_carry_fixes(const String &kind, const String &site, Array &out) {
    if (_hands_failed(kind, site)) return put_last(out, _next_cause(kind, site));
    put_last(out, _fix_haul(kind, site));
    put_first(out, _hire_fix(kind, site));
}

// From the short good to the machine that makes it, to what that one lacks, and so on; a hungry yard is the end of the
// chain. Answers the good at its root; `site` becomes the place that lacks it.
String FarmAdvisor::_climb(String &site, Array &why, Array &carried) {
    String root = why[0];
    for (int step = 0; step < CHAIN_STEPS; step++) {
        const String maker = _maker(root);
        if (Producer *yard = world->station<Producer>(maker); yard && yard->trough && yard->hunger > PECKISH_S)
            _add_hungry_maker(yard, carried);
        const Machine *machine = world->station<Machine>(maker);
        const Array lacking = machine ? machine->missing() : Array();
        if (lacking.is_empty() || why.has(lacking[0])) break;
        root = lacking[0];
        site = maker;
        why.push_back(root);
        _carry_fixes(root, maker, carried);
    }
    return root;
}

void FarmAdvisor::_add_hungry_maker(Producer *yard, Array &carried) {
    const String feed = yard->feed_kind();
    const Dictionary remedy = _fix_feed(yard);
    if (!yard->_bought_feed()) {
        if (_hands_failed(feed, TROUGHS))
            put_last(carried, _next_cause(feed, TROUGHS));
        else
            put_first(carried, _hire_fix(feed, TROUGHS));
    }
    carried.push_back(
        fix_at(remedy["text"], is_set(remedy["at"]) ? Vector3(remedy["at"]) : yard->get_global_position()));
}

// A helper for hire goes before everything, and no advice is given twice.
static void merge(Array &fixes, const Dictionary &fix) {
    for (const Dictionary listed : fixes)
        if (listed["text"] == fix["text"]) return;
    if (fix.has("hire"))
        fixes.push_front(fix);
    else
        fixes.push_back(fix);
}

// What the player can do now comes before what he has to save for, and before what is only a remark.
Array FarmAdvisor::_by_use(const Array &fixes) const {
    Array now, later;
    for (const Dictionary fix : fixes) {
        const bool is_deed = fix.has("buy") || fix.has("hire") || fix.has("extra") || is_set(fix.get("at", V3_INF));
        (is_deed && _price_of(fix) <= world->money ? now : later).push_back(fix);
    }
    now.append_array(later);
    return now.slice(0, MOST_FIXES);
}

Dictionary FarmAdvisor::_analyze(const String &kind, const String &site) {
    Array why = Array::make(kind), carried;
    _carry_fixes(kind, site, carried);
    String lacks_it = site;
    const String root = _climb(lacks_it, why, carried);

    const bool is_scarce = _stock_of(root) < ENOUGH_STOCK;
    Array best = carried.slice(0, MOST_FIXES - 1), fixes; // one place is kept for the supply
    if (is_scarce) best.push_back(_fix_more(root));
    put_last(best, _fix_by_hand(root, lacks_it, _title_of(lacks_it)));
    if (is_scarce) { // a pack is soon gone, so what lasts comes before it
        const Dictionary pack = _buy_fix(kind, site);
        put_last(best, pack.is_empty() && root != kind ? _buy_fix(root, lacks_it) : pack);
    }
    if (best.is_empty()) best.push_back(fix_at(goods_name(root) + " READY - THE HELPERS ARE ON IT"));
    for (const Dictionary fix : best) merge(fixes, fix);
    return D({{"why", why}, {"fixes", _by_use(fixes)}});
}

Array FarmAdvisor::_feed_fixes(Producer *yard) {
    const String feed = yard->feed_kind();
    const Dictionary remedy = _fix_feed(yard);
    const bool only_a_remark = String(remedy["text"]) == HELPERS_TOO_SLOW; // it yields to anything that can be done
    Array fixes;
    if (yard->_bought_feed()) {
        fixes.push_back(remedy);
    } else {
        const bool hands_failed = _hands_failed(feed, TROUGHS);
        const Dictionary hire = hands_failed ? Dictionary() : _hire_fix(feed, TROUGHS);
        put_first(fixes, hire);
        if (!only_a_remark || (!hands_failed && hire.is_empty()))
            fixes.push_back(remedy);
        else if (hands_failed)
            fixes.push_back(_next_cause(feed, TROUGHS));
        put_last(fixes, _fix_by_hand(feed, yard->node_id + "_feed", _title_of(yard->node_id)));
        if (_stock_of(feed) < ENOUGH_STOCK) put_last(fixes, _buy_fix(feed, yard->node_id));
        fixes = _by_use(fixes);
    }
    for (Dictionary fix : fixes) // where the animals are, if nowhere else
        if (fix["text"] != Variant(HELPERS_TOO_SLOW) && !is_set(fix.get("at", V3_INF)))
            fix["at"] = yard->get_global_position();
    return fixes;
}
