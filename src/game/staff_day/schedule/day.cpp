#include "src/game/staff_day/schedule/staff_day.h"

#include "src/game/callable_helpers.h"
#include "src/game/farm_data.h"
#include "src/game/hud.h"
#include "src/game/record.h"
#include "src/game/sfx.h"
#include "src/game/sky.h"
#include "src/game/world.h"

#include <godot_cpp/variant/utility_functions.hpp>

FarmSchedule *FarmSchedule::inst = nullptr;

static constexpr float COUNT_EVERY_S = 0.5f, ANNEX_EVERY_S = 6, LOG_EVERY_S = 30;
static constexpr float NEW_DAY_DROP = 100; // if the day clock falls by more, a new day has begun
static constexpr float MORNING_H = 6, SUNSET_H = 19;
static constexpr double MOST_BOOST = 1, LONGEST_BOOST_S = 260; // higher values in a saved record are ignored
// For each PLACES_FOR_ONE_MORE beds or seats, one person too many is tolerated before another building is offered.
static constexpr int PLACES_FOR_ONE_MORE = 10;

FarmSchedule::FarmSchedule() { inst = this; }

FarmSchedule::~FarmSchedule() {
    if (inst == this) inst = nullptr;
}

void FarmSchedule::_ready() { Mowstead::slow_add(this); }

void FarmSchedule::_exit_tree() {
    if (inst == this) inst = nullptr;
}

void FarmSchedule::_process(double delta) {
    if (!world) return;
    const float dt = float(delta);
    if (_clock() < last_t - NEW_DAY_DROP) day++;
    last_t = _clock();
    if (const String now = phase(); now != last_phase) _begin_phase(now);

    team_timer -= dt;
    if (dirty || team_timer <= 0) _rebuild_teams();
    count_timer -= dt;
    if (count_timer <= 0) _recount();
}

// ---- the time of day

float FarmSchedule::_clock() const { return world->sky->t; }

float FarmSchedule::time_for_hour(float hour) {
    constexpr float day_h = SUNSET_H - MORNING_H, night_h = 24 - day_h;
    const float since_morning_h = hour < MORNING_H ? hour + 24 - MORNING_H : hour - MORNING_H;
    if (since_morning_h < day_h) return since_morning_h / day_h * FarmSky::SUNSET_S;
    return FarmSky::SUNSET_S + (since_morning_h - day_h) / night_h * (FarmSky::DAY_S - FarmSky::SUNSET_S);
}

String FarmSchedule::phase() const {
    if (!home) return String();
    return SLEEP_TIME.holds(_clock()) ? "sleep" : LUNCH_TIME.holds(_clock()) ? "lunch" : "";
}

String FarmSchedule::status() const {
    const String now = phase();
    if (now == "sleep") return "WORKERS SLEEPING";
    if (now == "lunch") return "LUNCH BREAK";
    return home && coffee_count > 0 ? "COFFEE BREAK" : "";
}

void FarmSchedule::_begin_phase(const String &next) {
    if (next == "sleep") {
        world->news("WORKERS GO HOME TO SLEEP - THE NIGHT SHIFT WORKS ON");
        sleep_prev = std::exchange(sleep_peak, 0);
    } else if (next == "lunch") {
        world->news("LUNCH WHISTLE!");
        Sfx::inst->play("lunch_whistle");
        lunch_prev = std::exchange(lunch_peak, 0);
    } else if (last_phase == "sleep") {
        world->news("RESTED WORKERS ARE FASTER!");
    }
    last_phase = next;

    // Lunch makes up for any break that a worker has missed, and the night for a missed coffee break.
    for (Walker *walker : roster)
        if (walker && (next == "lunch" || (next == "sleep" && is_coffee(walker->sched_state->owed))))
            walker->sched_state->owed = Break::NONE;
}

// ---- beds and seats

static Array standing(Object *first, const Array &further) {
    Array all;
    if (first) all.append(first);
    for (const Variant &building : further)
        if (vcast<Node3D>(building)) all.append(building);
    return all;
}

Array FarmSchedule::all_homes() const { return standing(home, homes); }
Array FarmSchedule::all_canteens() const { return standing(canteen, canteens); }

int FarmSchedule::capacity() const {
    int beds = 0;
    for (const Variant &each : all_homes()) beds += vcast<WorkerHomes>(each)->capacity();
    return beds;
}

int FarmSchedule::seats() const {
    int chairs = 0;
    for (const Variant &each : all_canteens()) chairs += vcast<Canteen>(each)->seats.count();
    return chairs;
}

bool FarmSchedule::short_of(const String &what) const {
    const bool beds = what == "homes";
    const int need = beds ? std::max(sleep_peak, sleep_prev) : std::max(lunch_peak, lunch_prev);
    const int have = beds ? capacity() : seats();
    return need > have + std::max(1, have / PLACES_FOR_ONE_MORE);
}

// ---- who is where

namespace {

struct Census {
    int away = 0, asleep = 0, at_home = 0, eating = 0, coffee = 0, covering = 0, owed = 0, boosted = 0;

    void count(const Walker *walker) {
        const StaffDay &state = *walker->sched_state;
        const bool on_trip = state.trip != StaffDay::AT_POST;
        away += on_trip;
        coffee += on_trip && is_coffee(state.wanted);
        covering += walker->cover;
        owed += state.owed != Break::NONE;
        boosted += walker->rest_mult > 1;
        eating += state.trip == StaffDay::STAYING && state.place == StaffDay::CANTEEN;
        if (state.is_inside()) count_inside(state);
    }

    // Staff who are indoors are invisible, so only their building can show that they are there.
    void count_inside(const StaffDay &state) {
        if (Canteen *canteen = state.building_as<Canteen>()) canteen->unseated++;
        WorkerHomes *home = state.building_as<WorkerHomes>();
        if (!home) return;
        const bool sleeps = state.wanted == Break::SLEEP;
        at_home++;
        asleep += sleeps;
        home->occupants++;
        home->sleepers += sleeps;
    }
};

} // namespace

static void print_census(const FarmSchedule &schedule, const Census &census, float t) {
    Array per_home, per_canteen;
    for (const Variant &home : schedule.all_homes()) per_home.append(vcast<WorkerHomes>(home)->sleepers);
    for (const Variant &each : schedule.all_canteens()) {
        const Canteen *canteen = vcast<Canteen>(each);
        per_canteen.append(canteen->guests() + canteen->unseated);
    }
    UtilityFunctions::print(
        vformat("SOWBROOK sched t=%d day=%d phase=%s staff=%d teams=%d", int(t), schedule.day, schedule.phase(),
                int(schedule.roster.size()), int(schedule.teams.size())),
        vformat(" away=%d asleep=%d home=%d canteen=%d", census.away, census.asleep, census.at_home, census.eating),
        vformat(" beds=%d seats=%d per_home=%s per_canteen=%s ahwa=%d", schedule.capacity(), schedule.seats(), per_home,
                per_canteen, schedule.ahwa ? schedule.ahwa->guests() : 0),
        vformat(" coffee=%d covering=%d owed=%d boosted=%d", census.coffee, census.covering, census.owed,
                census.boosted));
}

void FarmSchedule::_recount() {
    count_timer = COUNT_EVERY_S;
    for (const Variant &each : all_homes())
        vcast<WorkerHomes>(each)->sleepers = vcast<WorkerHomes>(each)->occupants = 0;
    for (const Variant &each : all_canteens()) vcast<Canteen>(each)->unseated = 0;
    Census census;
    for (const Walker *walker : roster)
        if (walker) census.count(walker);

    coffee_count = census.coffee;
    sleep_peak = std::max(sleep_peak, census.asleep);
    if (last_phase == "lunch") lunch_peak = std::max(lunch_peak, census.eating);

    annex_timer -= COUNT_EVERY_S;
    if (annex_timer <= 0) {
        annex_timer = ANNEX_EVERY_S;
        world->check_annex();
    }
    log_timer -= COUNT_EVERY_S;
    if (log_timer <= 0 && home) {
        log_timer = LOG_EVERY_S;
        print_census(*this, census, _clock());
    }
}

// ---- the saved record

// The result shares no data with the schedule, so the world needn't copy it before saving.
Dictionary FarmSchedule::to_save() const {
    Dictionary boosts = bonus.duplicate(true);
    for (const Walker *walker : roster) {
        if (!walker || walker->sched_state->boost_s <= 1) continue;
        const StaffDay &state = *walker->sched_state;
        boosts[walker->staff_id] = Array::make(std::round(double(state.boost) * 100) / 100, int(state.boost_s));
    }
    Dictionary saved;
    saved["bonus"] = boosts;
    saved["cups"] = ahwa ? ahwa->cups : 0;
    saved["need"] = D({{"homes", std::max(sleep_peak, sleep_prev)}, {"canteen", std::max(lunch_peak, lunch_prev)}});
    return saved;
}

static bool is_within(const Variant &value, double most) {
    const bool number = value.get_type() == Variant::FLOAT || value.get_type() == Variant::INT;
    return number && double(value) >= 0 && double(value) <= most;
}

// The world restores "cups" later: the coffee house isn't built yet.
void FarmSchedule::load_from(const Dictionary &saved) {
    // Without this, an annex on offer would vanish until the next night.
    const Dictionary need = record::dictionary(saved, "need");
    sleep_peak = sleep_prev = record::count(need, "homes");
    lunch_peak = lunch_prev = record::count(need, "canteen");
    bonus = Dictionary();
    const Dictionary boosts = record::dictionary(saved, "bonus");
    for (const Variant &staff_id : boosts.keys()) {
        const Array boost = record::array(boosts, staff_id);
        if (boost.size() == 2 && is_within(boost[0], MOST_BOOST) && is_within(boost[1], LONGEST_BOOST_S))
            bonus[staff_id] = boost;
    }
}
