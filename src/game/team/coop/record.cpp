#include "src/game/record.h"

#include "src/game/clocks.h"
#include "src/game/coop.h"
#include "src/game/farm_data.h"
#include "src/game/save.h"

static constexpr int64_t DAY_S = 86400;
static constexpr int FIRST_DAY_AFTER_MONDAY = 3; // 1970 began on a Thursday
static constexpr int WEEKS_WAITING = 3;

Dictionary FarmCoop::s() {
    Dictionary &kept = Save::inst->coop;
    for (const char *key : {"ms", "met", "un", "hs", "wk"})
        if (kept.get(key, Variant()).get_type() != Variant::DICTIONARY) kept[key] = Dictionary();
    return kept;
}

int FarmCoop::num(const String &key) { return record::count(Save::inst->coop, key); }

int FarmCoop::_count_up(const String &key) {
    const int count = num(key) + 1;
    s()[key] = count;
    return count;
}

int FarmCoop::today() {
    const int date = int(clocks::local_date_s() / DAY_S), noted = num("day");
    return clocks::is_day_over(date - noted) ? date : noted;
}

int FarmCoop::week_id() { return int(clocks::local_date_s() / DAY_S + FIRST_DAY_AFTER_MONDAY) / 7; }

// A week's record waits behind the next ones for a while: the clock may be wrong, or a flight lead back into Sunday.
static void turn_to_week(Dictionary kept, int id) {
    Array weeks = record::dictionaries(kept, "weeks");
    if (Dictionary(kept["wk"]).has("id")) weeks.push_front(kept["wk"]);
    kept["wk"] = D({{"id", id}, {"s", Dictionary()}, {"done", false}});
    for (int64_t i = 0; i < weeks.size(); i++)
        if (record::count(weeks[i], "id") == id) kept["wk"] = weeks.pop_at(i);
    kept["weeks"] = weeks.slice(0, WEEKS_WAITING);
}

void FarmCoop::_day_check() {
    Dictionary kept = s();
    if (num("day") != today()) kept.merge(D({{"day", today()}, {"boxes", 0}, {"trades", 0}, {"gifts", 0}}), true);
    if (record::count(kept["wk"], "id") == week_id()) return;
    turn_to_week(kept, week_id());
    forget_team();
}
