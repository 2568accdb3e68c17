// A walker at work: which break is due, whether they may go, and where to.

#include "src/game/staff_day/schedule/staff_day.h"

#include "src/game/callable_helpers.h"
#include "src/game/chance.h"
#include "src/game/tips.h"
#include "src/game/world.h"

// Before lunch or another break, walkers may finish what they are doing, but only for this long.
static constexpr float LUNCH_PATIENCE_S = 5, PATIENCE_S = 15;
static constexpr float DROP_TOOLS_WITHIN_S = 3;     // at lunch, staff stop work one after another, all within this time
static constexpr float LONE_COFFEE_PATIENCE_S = 40; // if nobody can cover, a walker waits this long for a quiet moment
static constexpr float DOOR_WIDTH_M = 0.5f;
static constexpr float FULL_CANTEEN_M = 1000; // a full canteen counts as this far away: a free seat elsewhere is better

void StaffDay::grant(float share, float seconds) {
    if (share <= 0 || (boost_s > 0 && share < boost)) return;
    boost = share;
    boost_s = seconds;
}

bool FarmSchedule::tick(Walker *walker, float dt) {
    // Ignores the walkers of the old farm, which keeps running under the loading screen.
    if (!world->is_ancestor_of(walker)) return false;
    if (!walker->sched_state) _enrol(walker);
    StaffDay &state = *walker->sched_state;
    state.boost_s = std::max(0.0f, state.boost_s - dt);
    walker->rest_mult = state.boost_s > 0 ? 1 + state.boost : 1;
    return state.trip == StaffDay::AT_POST ? _at_post(walker, dt) : _on_trip(walker, dt);
}

static Break due_break(const StaffDay &state, float t, int day, bool coffee_house) {
    for (int i = 0; i < BREAKS; i++)
        if (state.windows[i].holds(t) && state.taken_on[i] != day && (coffee_house || !is_coffee(Break(i))))
            return Break(i);
    return Break::NONE;
}

bool FarmSchedule::_at_post(Walker *walker, float dt) {
    StaffDay &state = *walker->sched_state;
    const bool mate_away = state.covers && state.covers->sched_state->trip != StaffDay::AT_POST;
    if (walker->cover && (!mate_away || !home)) stop_covering(walker);
    if (!home || world->_region_frozen_at(walker->get_position().x)) return false;

    state.wanted = due_break(state, _clock(), day, ahwa);
    state.late = state.wanted == Break::NONE && (state.owed == Break::SLEEP || ahwa);
    if (state.late) state.wanted = state.owed;
    if (state.wanted != Break::NONE && !walker->on_call()) return _try_leave(walker, dt);
    state.waited_s = 0;
    return false;
}

static bool still_waits(float &waited_s, float dt, float patience_s) {
    waited_s += dt;
    return waited_s < patience_s;
}

static float drops_tools_after_s(const StaffDay &state) { return float(state.hash % 100) / 100 * DROP_TOOLS_WITHIN_S; }

bool FarmSchedule::_try_leave(Walker *walker, float dt) {
    StaffDay &state = *walker->sched_state;
    const auto postpone = [&state] {
        state.owed = state.wanted;
        return false;
    };
    if (state.wanted == Break::LUNCH) { // everybody has lunch, so nobody covers for anybody
        const bool ready = walker->can_break() && state.waited_s >= drops_tools_after_s(state);
        if (!ready && still_waits(state.waited_s, dt, LUNCH_PATIENCE_S)) return false;
        if (walker->cover) stop_covering(walker);
        _leave(walker);
        return true;
    }
    if (walker->cover) return postpone();
    if (!walker->can_break() && still_waits(state.waited_s, dt, PATIENCE_S)) return false;

    const bool coffee = is_coffee(state.wanted), alone = !_has_mates(state);
    if (alone && coffee && !walker->quiet() && still_waits(state.thirsty_s, dt, LONE_COFFEE_PATIENCE_S)) return false;
    Walker *mate = alone ? nullptr : _free_mate(walker);
    if ((!alone && !mate) || (coffee && ahwa->seats.free_count() == 0)) return postpone();

    state.thirsty_s = 0;
    _leave(walker);
    if (mate) {
        start_covering(mate, walker);
        world->tips->show("cover");
    }
    return true;
}

void FarmSchedule::_leave(Walker *walker) {
    StaffDay &state = *walker->sched_state;
    walker->left_work();
    state.post = walker->get_position();
    state.path = walker->path.duplicate();
    state.waited_s = 0;
    if (!state.late) state.taken_on[int(state.wanted)] = day;
    if (state.owed == state.wanted || (is_coffee(state.owed) && is_coffee(state.wanted))) state.owed = Break::NONE;
    state.trip = StaffDay::GOING;
    _choose_place(walker);
}

// Lunch is in a canteen, even a full one. Without a canteen it is at the coffee house, or else at home.
void FarmSchedule::_choose_place(Walker *walker) {
    StaffDay &state = *walker->sched_state;
    const auto go = [&](StaffDay::Place place, Node3D *building, const Vector3 &to, const Array &lane) {
        state.place = place;
        state.building = building;
        state.route.plan(walker, to, Array(), lane, state.seat < 0 ? Route::GOAL : Route::NONE);
    };
    state.building = nullptr; // or the walker would still count toward the load of the previous building

    if (Canteen *hall = state.wanted == Break::LUNCH ? _pick_canteen(walker) : nullptr) {
        state.seat = hall->claim_seat(walker);
        return go(StaffDay::CANTEEN, hall, state.seat < 0 ? hall->door() : hall->seat_pos(state.seat), hall->way_in());
    }
    state.seat = state.wanted != Break::SLEEP && ahwa ? ahwa->claim_seat(walker) : -1;
    if (state.seat >= 0) return go(StaffDay::COFFEE_HOUSE, ahwa, ahwa->seat_pos(state.seat), Array());

    WorkerHomes *dorm = _pick_home();
    go(StaffDay::HOME, dorm, dorm->door() + Vector3(chance::between(0, DOOR_WIDTH_M), 0, 0), dorm->way_in());
}

// How many staff are in the building or on their way there.
int FarmSchedule::_load(const Node3D *building) const {
    return int(std::ranges::count_if(roster, [building](const Walker *walker) {
        if (!walker) return false;
        const StaffDay &state = *walker->sched_state;
        return (state.trip == StaffDay::GOING || state.trip == StaffDay::STAYING) && state.building.get() == building;
    }));
}

// The building with the lowest cost, or the first of several equal ones; null if there are no buildings.
template <typename T, typename Cost> static T *cheapest(const Array &buildings, Cost cost) {
    T *best = nullptr;
    float least = INFINITY;
    for (const Variant &entry : buildings) {
        T *building = vcast<T>(entry);
        if (const float own = cost(building); own < least) {
            best = building;
            least = own;
        }
    }
    return best;
}

Canteen *FarmSchedule::_pick_canteen(const Walker *walker) const {
    return cheapest<Canteen>(all_canteens(), [&](const Canteen *hall) {
        if (hall->free_seats() > 0) return walker->get_position().distance_to(hall->door());
        return FULL_CANTEEN_M + float(_load(hall) - hall->seats.count());
    });
}

WorkerHomes *FarmSchedule::_pick_home() const {
    return cheapest<WorkerHomes>(all_homes(), [this](const WorkerHomes *dorm) {
        return float(_load(dorm)) / float(std::max(1, dorm->capacity()));
    });
}
