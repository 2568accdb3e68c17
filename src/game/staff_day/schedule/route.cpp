#include "src/game/staff_day/schedule/staff_day.h"

#include "src/game/chance.h"
#include "src/game/world.h"

static constexpr float ROAD_Z = 1.2f, VIEW_MARGIN_M = 4;
static constexpr float LONGEST_WALK_M = 28; // along the road
static constexpr float HIDDEN_PACE = 6;     // times his speed
static constexpr float SHORTEST_HOP_S = 1.5f, LONGEST_HOP_S = 6;
static constexpr float REAPPEAR_SCATTER_M = 3; // a crowd does not come out of one point

static bool watched(const Vector3 &p) { return World::in_view(p, VIEW_MARGIN_M); }

static Array or_road(const Array &points, float x) {
    return points.is_empty() ? Array::make(Vector3(x, 0, ROAD_Z)) : points.duplicate();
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

void Route::plan(Walker *walker, const Vector3 &to, const Array &out, const Array &in) {
    goal = to;
    hops = false;
    hidden_s = 0;
    const Vector3 from = walker->get_position();
    if (!watched(from) && !watched(goal)) return put(walker, goal);

    Array points = or_road(out, from.x);
    entry = or_road(in, goal.x);
    hops = Vector3(points.back()).distance_to(entry.front()) > LONGEST_WALK_M;
    if (!hops) {
        points.append_array(entry);
        points.append(goal);
    }
    walker->walk_to(points);
}

bool Route::follow(Walker *walker, float dt) {
    if (hidden_s > 0) {
        hidden_s -= dt;
        if (hidden_s <= 0) reappear(walker);
        return false;
    }
    walker->step_path(dt);
    if (!walker->arrived()) return false;
    if (!hops) return true;

    hops = false;
    const float way_s = walker->get_position().distance_to(goal) / (HIDDEN_PACE * walker->speed);
    hidden_s = std::clamp(way_s, SHORTEST_HOP_S, LONGEST_HOP_S);
    show(walker, false);
    return false;
}

void Route::reappear(Walker *walker) {
    if (watched(goal)) {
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
