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
// chain. Answers the good at its root.
String FarmAdvisor::_climb(const String &kind, Array &why, Array &carried) {
    String root = kind;
    for (int step = 0; step < CHAIN_STEPS; step++) {
        const String maker = _maker(root);
        if (Producer *yard = world->station<Producer>(maker); yard && yard->trough && yard->hunger > PECKISH_S)
            _add_hungry_maker(yard, carried);
        const Machine *machine = world->station<Machine>(maker);
        const Array lacking = machine ? machine->missing() : Array();
        if (lacking.is_empty() || why.has(lacking[0])) break;
        root = lacking[0];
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

Dictionary FarmAdvisor::_analyze(const String &kind, const String &site) {
    Array why = Array::make(kind), carried, fixes;
    _carry_fixes(kind, site, carried);
    const String root = _climb(kind, why, carried);

    const bool is_scarce = _stock_of(root) < ENOUGH_STOCK;
    const Dictionary supply = is_scarce ? _fix_more(root) : fix_at(goods_name(root) + " READY - THE HELPERS ARE ON IT");
    if (is_scarce) put_last(fixes, _buy_fix(kind));
    if (is_scarce && fixes.is_empty()) put_last(fixes, _buy_fix(root));

    Array best = carried.slice(0, MOST_FIXES - 1 - fixes.size()); // one place is kept for the supply
    if (is_scarce || best.is_empty()) best.push_back(supply);
    for (const Dictionary fix : best) merge(fixes, fix);
    return D({{"why", why}, {"fixes", fixes}});
}

Array FarmAdvisor::_feed_fixes(Producer *yard) {
    const String feed = yard->feed_kind();
    Dictionary remedy = _fix_feed(yard);
    const bool only_a_remark = String(remedy["text"]) == HELPERS_TOO_SLOW; // it yields to anything that can be done
    if (!only_a_remark && !is_set(remedy["at"])) remedy["at"] = yard->get_global_position();
    if (yard->_bought_feed()) return Array::make(remedy);

    Array fixes;
    if (_stock_of(feed) < ENOUGH_STOCK) put_last(fixes, _buy_fix(feed));
    if (_hands_failed(feed, TROUGHS)) {
        fixes.push_back(only_a_remark ? _next_cause(feed, TROUGHS) : remedy);
        return fixes;
    }
    const Dictionary hire = _hire_fix(feed, TROUGHS);
    put_first(fixes, hire);
    if (hire.is_empty() || !only_a_remark) fixes.push_back(remedy);
    return fixes;
}
