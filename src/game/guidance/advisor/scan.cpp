#include "src/game/advisor.h"
#include "src/game/guidance/advisor/records.h"
#include "src/game/hud.h"
#include "src/game/world.h"
#include "src/mowstead.h"

#include <godot_cpp/classes/time.hpp>

constexpr double REBUILD_AFTER_S = 10;    // age at which a shown alert is refreshed
constexpr double LINGER_S = 20;           // an alert outlasts its problem by this much, so that it doesn't flicker
constexpr uint64_t BUILD_BUDGET_US = 500; // time limit per update; enough for fifty alerts in half a second
constexpr int MOST_NEEDS = 4;

static String sort_of(const String &key) { return key.get_slice(":", 0); }

const Dictionary &FarmAdvisor::AFTER() {
    // clang-format off
    static const Dictionary seconds = D({
        {"m", 60},      {"s", 45},   {"h", 30},      {"v", 0},      {"b", 30},       {"mood", 60},
        {"guards", 20}, {"tip", 30}, {"coffee", 20}, {"homes", 60}, {"canteen", 60}, {"beds", 0},
        {"seats", 0},   {"water", 20}, {"dry", 0},
    });
    // clang-format on
    return seconds;
}

void FarmAdvisor::_ready() {
    Mowstead::slow_add_native(this, [](Node *node, double elapsed) { node->_process(elapsed); });
}

void FarmAdvisor::_process(double delta) {
    if (!world || world->visiting || !world->market) return; // the market is added when the farm is nearly complete
    scan_timer -= float(delta);
    const bool is_due = scan_timer <= 0;
    if (is_due) scan_timer = SCAN_EVERY_S;
    if (is_due || seen_purchases != world->buys)
        _scan(is_due ? SCAN_EVERY_S : 0);
    else if (!due.empty())
        _build_due();
}

void FarmAdvisor::_scan(double since_last_s) {
    _rate_sample();
    const Found found = _find_problems();
    _notice_purchases(found);
    _find_due(found, since_last_s);
    _forget(found, since_last_s);
    _build_due();
}

void FarmAdvisor::_make(const Problem &problem) {
    Dictionary alert = problem.build();
    alert["key"] = problem.key;
    shown[problem.key] = alert;
    made_at[problem.key] = _now();
}

static bool holds(const auto &found, const String &key) {
    return std::ranges::any_of(found, [&](const auto &problem) { return problem.key == key; });
}

// A purchase may make any advice out of date, even in an alert whose problem is already over. The alert about guards
// doesn't wait its turn, because new land needs them at once.
void FarmAdvisor::_notice_purchases(const Found &found) {
    if (seen_purchases == world->buys) return;
    seen_purchases = world->buys;
    made_at.clear();
    for (const String key : shown.keys())
        if (!holds(found, key)) shown.erase(key);
    for (const Problem &problem : found)
        if (problem.key == "guards") _make(problem);
}

// Lists the alerts to build: new ones first, then shown ones that are out of date.
void FarmAdvisor::_find_due(const Found &found, double since_last_s) {
    due.clear();
    for (const Problem &problem : found) {
        const double age_s = double(ages.get(problem.key, 0.0)) + since_last_s;
        ages[problem.key] = age_s;
        absences.erase(problem.key);
        if (age_s < double(AFTER()[sort_of(problem.key)])) continue;
        if (!shown.has(problem.key))
            due.push_front(problem);
        else if (!made_at.has(problem.key) || _now() - double(made_at[problem.key]) > REBUILD_AFTER_S)
            due.push_back(problem);
    }
}

// Alerts that exceed the time budget wait for the next update.
void FarmAdvisor::_build_due() {
    const uint64_t began_us = Time::get_singleton()->get_ticks_usec();
    while (!due.empty() && Time::get_singleton()->get_ticks_usec() - began_us < BUILD_BUDGET_US) {
        _make(due.front());
        due.pop_front();
    }
    alerts = shown.values();
    if (world->hud) world->hud->set_alerts(int(alerts.size()));
}

void FarmAdvisor::_forget(const Found &found, double since_last_s) {
    for (const String key : ages.keys()) {
        if (holds(found, key)) continue;
        const double absent_s = double(absences.get(key, 0.0)) + since_last_s;
        absences[key] = absent_s;
        const bool has_lasted = shown.has(key) || double(ages[key]) >= double(AFTER()[sort_of(key)]);
        if (has_lasted && absent_s < LINGER_S) continue;
        for (Dictionary *table : {&ages, &absences, &shown, &made_at}) table->erase(key);
    }
}

Array FarmAdvisor::needs() const {
    Array kinds;
    for (const Dictionary alert : alerts) {
        const String sort = sort_of(alert["key"]), kind = alert["icon"];
        const bool lacks_goods = sort == "m" || sort == "s" || sort == "h" || sort == "coffee";
        if (lacks_goods && World::tradeable(kind) && !kinds.has(kind)) kinds.push_back(kind);
    }
    return kinds.slice(0, MOST_NEEDS);
}
