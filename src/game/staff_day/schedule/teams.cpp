// The staff of one station are a team: a third of it works nights, the rest sleep in turns, and coffee breaks are
// staggered, so that there is always somebody to cover.

#include "src/game/staff_day/schedule/staff_day.h"

#include "src/game/record.h"
#include "src/game/world.h"

static constexpr float REBUILD_EVERY_S = 2;
static constexpr int ONE_NIGHT_WORKER_IN = 3;
// Times on the day clock.
static constexpr float BEDTIMES_APART = 3, COFFEES_APART = 18, AFTERNOON_SHIFTED_BY = 7, LAST_COFFEE_BEFORE_END = 20;
static constexpr int TEAMS_SPREAD_OVER = 40, LONERS_SPREAD_OVER = 7;

using Team = std::vector<Held<Walker>>;

// A dock's two kinds of hauler, whose ids end in "l" and "c", form separate teams.
String FarmSchedule::job_of(const String &staff_id) {
    const int64_t mark = staff_id.find("#");
    if (mark < 0) return staff_id;
    const String station = staff_id.substr(0, mark);
    return staff_id.ends_with("c") || staff_id.ends_with("l") ? station + staff_id.right(1) : station;
}

bool FarmSchedule::is_away(const Walker *walker) {
    return walker->sched_state && walker->sched_state->trip != StaffDay::AT_POST;
}

void FarmSchedule::_enrol(Walker *walker) {
    walker->sched_state = std::make_unique<StaffDay>();
    StaffDay &state = *walker->sched_state;
    state.hash = walker->staff_id.hash();
    state.job = job_of(walker->staff_id);
    state.windows[int(Break::LUNCH)] = LUNCH_TIME;
    if (const Array saved = record::array(bonus, walker->staff_id); saved.size() == 2) {
        state.grant(saved[0], saved[1]);
        bonus.erase(walker->staff_id);
    }
    roster.push_back(walker);
    dirty = true;
}

static void plan_lone_night(StaffDay &state) {
    state.night_shift = state.hash % ONE_NIGHT_WORKER_IN == 0;
    const float habit = float(state.hash % LONERS_SPREAD_OVER);
    state.windows[int(Break::SLEEP)] =
        state.night_shift ? DayWindow() : DayWindow{SLEEP_TIME.from + 2 * habit, SLEEP_TIME.until + habit};
}

// As many sleep at once as there are night workers to cover for them.
static void plan_nights(const Team &team) {
    if (team.size() == 1) return plan_lone_night(*team[0]->sched_state);
    const int size = int(team.size()), at_once = (size + ONE_NIGHT_WORKER_IN - 1) / ONE_NIGHT_WORKER_IN;
    const int sleepers = size - at_once, turns = (sleepers + at_once - 1) / at_once;
    const float turn_length = SLEEP_TIME.length() / float(turns);
    for (int i = 0, sleeper = 0; i < size; i++) {
        StaffDay &state = *team[i]->sched_state;
        state.night_shift = i % ONE_NIGHT_WORKER_IN == 0;
        DayWindow &sleep = state.windows[int(Break::SLEEP)] = DayWindow();
        if (state.night_shift) continue;
        const float turn_from = SLEEP_TIME.from + float(sleeper / at_once) * turn_length;
        sleep = {turn_from + BEDTIMES_APART * float(sleeper % at_once), turn_from + turn_length};
        sleeper++;
    }
}

static void plan_coffees(const String &job, const Team &team) {
    const float habit = float(job.hash() % TEAMS_SPREAD_OVER);
    for (size_t i = 0; i < team.size(); i++) {
        for (int cup : {0, 1}) {
            const DayWindow &open = COFFEE_TIMES[cup];
            const float delay = habit + AFTERNOON_SHIFTED_BY * float(cup) + COFFEES_APART * float(i);
            team[i]->sched_state->windows[int(Break::MORNING_COFFEE) + cup] = {
                open.from + std::fmod(delay, open.length() - LAST_COFFEE_BEFORE_END), open.until};
        }
    }
}

void FarmSchedule::_rebuild_teams() {
    dirty = false;
    team_timer = REBUILD_EVERY_S;
    std::erase_if(roster, [](const Held<Walker> &walker) { return !walker; });
    teams.clear();
    for (Walker *walker : roster) teams[walker->sched_state->job].push_back(walker);
    for (auto &[job, team] : teams) {
        std::sort(team.begin(), team.end(), [](Walker *a, Walker *b) { return a->staff_id < b->staff_id; });
        plan_nights(team);
        plan_coffees(job, team);
    }
}

// ---- covering

bool FarmSchedule::_has_mates(const StaffDay &state) const {
    const auto team = teams.find(state.job);
    return team != teams.end() && team->second.size() > 1;
}

// A teammate who can cover for the walker, or null. Prefers the night shift, whose workers never need cover to sleep.
Walker *FarmSchedule::_free_mate(const Walker *walker) const {
    Walker *first = nullptr;
    for (Walker *mate : teams.at(walker->sched_state->job)) {
        if (!mate || mate == walker || mate->cover || is_away(mate)) continue;
        if (world->_region_frozen_at(mate->get_position().x)) continue;
        if (mate->sched_state->night_shift) return mate;
        if (!first) first = mate;
    }
    return first;
}

void start_covering(Walker *mate, Walker *absent) {
    mate->sched_state->covers = absent;
    absent->sched_state->covered_by = mate;
    mate->set_cover(true);
}

void stop_covering(Walker *mate) {
    if (Walker *absent = mate->sched_state->covers) absent->sched_state->covered_by = nullptr;
    mate->sched_state->covers = nullptr;
    mate->set_cover(false);
}
