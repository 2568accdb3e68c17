// A walker away from work: going, staying, and coming back to exactly where they left off.

#include "src/game/staff_day/schedule/staff_day.h"

#include <godot_cpp/classes/label3d.hpp>

// How long a walker stays, unless the place decides that.
static constexpr float LONGEST_COFFEE_S = 25, LATE_COFFEE_S = 6, LATE_SLEEP_S = 20, HOME_LUNCH_S = 9;
// The boost from a break: shares of the walker's speed, and how long it lasts.
static constexpr float SLEEP_BOOST = 0.45f, HOME_LUNCH_BOOST = 0.12f;
static constexpr float POOR_REST = 0.6f; // share of the boost after a meal without a seat or a late sleep
static constexpr float COFFEE_LASTS_S = 110, LUNCH_LASTS_S = 150, SLEEP_LASTS_S = 260;
// A walker whose trip ends farther than this from their post is moved there in one jump, and their load with them.
static constexpr float LAST_STEP_M = 1;

bool FarmSchedule::_on_trip(Walker *walker, float dt) {
    StaffDay &state = *walker->sched_state;
    if (!home || (state.trip == StaffDay::RETURNING && state.route.follow(walker, dt))) {
        _end(walker);
        return false;
    }
    if (state.trip == StaffDay::RETURNING) return true;

    if (walker->on_call()) {
        if (_has_mates(state)) state.owed = state.wanted;
        _back(walker);
    } else if (state.trip == StaffDay::STAYING) {
        _stay(walker, dt);
    } else if (state.route.follow(walker, dt)) {
        _arrive(walker);
    }
    return true;
}

static void show_badge(Walker *walker, bool shown) {
    if (walker->level_badge) walker->level_badge->set_visible(shown && walker->level > 1);
}

void FarmSchedule::_arrive(Walker *walker) {
    StaffDay &state = *walker->sched_state;
    if (!state.building && state.place != StaffDay::HOME) return _back(walker);
    state.trip = StaffDay::STAYING;
    state.stayed_s = 0;
    walker->velocity = Vector3();
    walker->show_load(false);
    show_badge(walker, false);

    if (state.is_inside())
        walker->set_visible(false);
    else if (state.place == StaffDay::CANTEEN)
        state.building_as<Canteen>()->sit(walker, state.seat);
    else
        state.building_as<Ahwa>()->sit(walker, state.seat);
}

// Each of these functions returns whether the stay is over, and if so, grants the boost.

static bool has_eaten(StaffDay &state, const Canteen *canteen) {
    if (state.stayed_s < canteen->meal_time()) return false;
    state.grant(canteen->bonus() * (state.seat >= 0 ? 1 : POOR_REST), LUNCH_LASTS_S);
    return true;
}

static bool has_drunk(StaffDay &state, const Ahwa *ahwa) {
    if (!ahwa->seat_done(state.seat) && state.stayed_s < (state.late ? LATE_COFFEE_S : LONGEST_COFFEE_S)) return false;
    state.grant(ahwa->bonus_for(state.seat), is_coffee(state.wanted) ? COFFEE_LASTS_S : LUNCH_LASTS_S);
    return true;
}

static bool has_rested(StaffDay &state, const WorkerHomes *home, float t) {
    if (state.wanted != Break::SLEEP) {
        if (state.stayed_s < HOME_LUNCH_S) return false;
        state.grant(home->rest_quality() * HOME_LUNCH_BOOST, LUNCH_LASTS_S);
        return true;
    }
    if (state.late ? state.stayed_s < LATE_SLEEP_S : state.windows[int(Break::SLEEP)].holds(t)) return false;
    state.grant(home->rest_quality() * SLEEP_BOOST * (state.late ? POOR_REST : 1), SLEEP_LASTS_S);
    return true;
}

void FarmSchedule::_stay(Walker *walker, float dt) {
    StaffDay &state = *walker->sched_state;
    state.stayed_s += dt;
    if (!state.building && state.place == StaffDay::HOME) state.building = home.get();

    bool over = true; // also when the building is gone
    if (const Canteen *hall = state.building_as<Canteen>()) over = has_eaten(state, hall);
    if (const Ahwa *house = state.building_as<Ahwa>()) over = has_drunk(state, house);
    if (const WorkerHomes *dorm = state.building_as<WorkerHomes>()) over = has_rested(state, dorm, _clock());
    if (over) _back(walker);
}

void FarmSchedule::_free_seat(Walker *walker) {
    StaffDay &state = *walker->sched_state;
    if (state.seat < 0) return;
    if (Canteen *hall = state.building_as<Canteen>()) hall->leave_seat(state.seat);
    if (Ahwa *house = state.building_as<Ahwa>()) house->leave_seat(state.seat);
    state.seat = -1;
}

void FarmSchedule::_back(Walker *walker) {
    StaffDay &state = *walker->sched_state;
    Array way_out;
    if (state.trip == StaffDay::STAYING) { // a walker who is called back on the way there just turns round
        if (const Canteen *hall = state.building_as<Canteen>()) way_out = hall->way_in();
        if (const WorkerHomes *dorm = state.building_as<WorkerHomes>()) way_out = dorm->way_in();
        way_out.reverse();
    }
    const bool was_inside = state.is_inside();
    _free_seat(walker);
    Route::show(walker, true);
    show_badge(walker, true);
    state.trip = StaffDay::RETURNING;
    state.route.plan(walker, state.post, way_out, Array(), was_inside ? Route::START : Route::NONE);
}

void FarmSchedule::_end(Walker *walker) {
    StaffDay &state = *walker->sched_state;
    _free_seat(walker);
    Route::show(walker, true);
    show_badge(walker, true);
    if (walker->get_position().distance_to(state.post) > LAST_STEP_M) Route::put(walker, state.post);
    walker->set_position(state.post);
    walker->velocity = Vector3();
    walker->walk_to(state.path);

    if (Walker *mate = state.covered_by) stop_covering(mate);
    state.trip = StaffDay::AT_POST;
    state.waited_s = 0;
}
