#include "src/game/record.h"

#include "src/game/clocks.h"
#include "src/game/coop.h"
#include "src/game/farm_data.h"
#include "src/game/save.h"

static constexpr int64_t DAY_S = 86400;
static constexpr int FIRST_DAY_AFTER_MONDAY = 3; // 1970 began on a Thursday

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

// Keeps the saved day until the date is sure. Otherwise a clock that is wrong for only a few seconds could cost a
// week's progress.
int FarmCoop::today() {
    const int date = int(clocks::local_date_s() / DAY_S), noted = num("day");
    return noted == 0 || (clocks::is_date_sure() && clocks::is_day_over(date - noted)) ? date : noted;
}

int FarmCoop::week_id() { return (today() + FIRST_DAY_AFTER_MONDAY) / 7; }

void FarmCoop::_day_check() {
    Dictionary kept = s();
    if (num("day") != today()) kept.merge(D({{"day", today()}, {"boxes", 0}, {"trades", 0}, {"gifts", 0}}), true);
    if (record::count(kept["wk"], "id") == week_id()) return;
    kept["wk"] = D({{"id", week_id()}, {"s", Dictionary()}, {"done", false}});
    forget_team();
}
