#include "src/game/staff_day/schedule/staff_day.h"

#include "src/game/chance.h"
#include "src/game/farm_measures.h"
#include "src/game/world.h"

static constexpr float VIEW_MARGIN_M = 4;
static constexpr float LONGEST_WALK_M = 28; // a walker is hidden for a longer stretch of the main path
static constexpr float HIDDEN_PACE = 6;     // speed of a hidden walker, as a multiple of the walking speed
static constexpr float SHORTEST_HOP_S = 1.5f, LONGEST_HOP_S = 6;
// The time for a hidden stretch varies by up to this share, so that workers who left at the same whistle don't all
// reappear at once.
static constexpr float HOP_VARIES = 0.5f;
static constexpr float REAPPEAR_SCATTER_M = 3; // so that a crowd doesn't appear in one spot
static constexpr float ABREAST_M = .9f;        // walkers spread out this far to either side of a lane's middle
static constexpr float NARROW_M = 2;           // within this distance of a door, nobody steps aside
static constexpr float GOLDEN_SHARE = .61803f; // share of the lane's width from one walker's line to the next

static bool watched(const Vector3 &p) { return World::in_view(p, VIEW_MARGIN_M); }

static Array or_road(const Array &points, float x) {
    return points.is_empty() ? Array::make(Vector3(x, 0, measures::MAIN_PATH.z)) : points.duplicate();
}

// Spreads the walkers across the lane, so that nobody walks close behind the one before. Only near a door or their post
// do they all take the same line.
static float next_aside() {
    static uint32_t walkers = 0;
    return ABREAST_M * (2 * std::fmod(GOLDEN_SHARE * float(walkers++ % 1000), 1.0f) - 1);
}

static void step_aside(Array &points, const Vector3 &door, float aside) {
    for (int i = 0; i < points.size(); i++)
        if (door.distance_to(points[i]) > NARROW_M) points[i] = Vector3(points[i]) + Vector3(aside, 0, aside);
}

void Route::put(Walker *walker, const Vector3 &at) {
    walker->set_position(at);
    walker->path.clear();
    walker->velocity = Vector3();
    walker->stack->catch_up();
}

void Route::show(Walker *walker, bool shown) {
    walker->set_visible(shown);
    walker->show_load(shown);
}

static float hop_s(const Walker *walker, const Vector3 &from, const Vector3 &to) {
    const float way_s = from.distance_to(to) / (HIDDEN_PACE * walker->speed);
    return std::clamp(way_s, SHORTEST_HOP_S, LONGEST_HOP_S) * (1 + chance::within(HOP_VARIES));
}

static float walk_s(const Walker *walker, Vector3 from, const Array &points) {
    float way_m = 0;
    for (const Vector3 to : points) way_m += std::exchange(from, to).distance_to(to);
    return way_m / walker->speed;
}

void Route::plan(Walker *walker, const Vector3 &to, const Array &out, const Array &in, End behind_a_door) {
    const Vector3 from = walker->get_position();
    goal = to;
    indoors = watched(behind_a_door == GOAL ? from : goal) ? NONE : behind_a_door;
    hops = false;
    hidden_s = 0;
    if (!watched(from) && !watched(goal)) return put(walker, goal);

    Array points = or_road(out, from.x);
    entry = or_road(in, goal.x);
    const float aside = next_aside();
    step_aside(points, out.is_empty() ? from : Vector3(out.front()), aside);
    step_aside(entry, in.is_empty() ? goal : Vector3(in.back()), aside);
    hops = Vector3(points.back()).distance_to(entry.front()) > LONGEST_WALK_M;
    if (!hops) {
        points.append_array(entry);
        points.append(goal);
    }
    if (indoors == NONE) return walker->walk_to(points);

    hidden_s = walk_s(walker, from, points);
    if (hops) hidden_s += hop_s(walker, points.back(), goal) + walk_s(walker, entry.front(), entry);
    hops = false;
    show(walker, false);
}

bool Route::follow(Walker *walker, float dt) {
    if (hidden_s > 0) {
        hidden_s -= dt;
        if (hidden_s > 0) return false;
        reappear(walker);
        return indoors == GOAL;
    }
    walker->step_path(dt);
    if (!walker->arrived()) return false;
    if (!hops) return true;

    hops = false;
    hidden_s = hop_s(walker, walker->get_position(), goal);
    show(walker, false);
    return false;
}

void Route::reappear(Walker *walker) {
    if (watched(goal) && indoors != GOAL) {
        Vector3 start = entry.front();
        if (entry.size() == 1) start.x += chance::within(REAPPEAR_SCATTER_M);
        put(walker, start);
        entry.append(goal);
        walker->walk_to(entry);
    } else {
        put(walker, goal);
    }
    show(walker, true);
}
