#include "src/farm_belts.h"
#include "src/mowstead.h"

constexpr float LONGEST_STEP_S = 0.05f;
constexpr float GOODS_SEEN_M = 12; // up to this far outside the view, goods are shown moving along
constexpr float ABOVE_BELT_M = 0.05f, AT_END_M = 0.01f;
constexpr float FOLLOW_PER_S = 40;
constexpr float ON_FLIGHT_S = 0.25f, OFF_FLIGHT_S = 0.3f;

void ConveyorCore::_bind_methods() {
    ClassDB::bind_method(D_METHOD("core_join", "points", "sfx"), &ConveyorCore::core_join);
    BIND_FIELD(ConveyorCore, Variant::OBJECT, src);
    BIND_FIELD(ConveyorCore, Variant::OBJECT, dst);
    BIND_FIELD(ConveyorCore, Variant::ARRAY, kinds);
    BIND_FIELD(ConveyorCore, Variant::FLOAT, speed);
    BIND_FIELD(ConveyorCore, Variant::FLOAT, spacing);
    BIND_FIELD(ConveyorCore, Variant::FLOAT, height);
    BIND_FIELD(ConveyorCore, Variant::FLOAT, force_after);
}

// May be called again to reroute the belt; goods on it keep their distance from the start.
void ConveyorCore::core_join(const Array &new_points, Object *new_sfx) {
    sfx = new_sfx;
    points.clear();
    segments.clear();
    length = 0;
    for (const Variant &point : new_points) {
        Vector3 p = point;
        if (!points.empty()) {
            segments.push_back(p.distance_to(points.back()));
            length += segments.back();
        }
        points.push_back(p);
    }
    set_process(true);
}

Vector3 ConveyorCore::pos_at(float d) const {
    for (size_t i = 0; i < segments.size(); i++) {
        if (i + 1 < segments.size() && d > segments[i]) {
            d -= segments[i];
            continue;
        }
        float t = Math::clamp(d / std::max(segments[i], 0.001f), 0.0f, 1.0f);
        return points[i] + (points[i + 1] - points[i]) * t;
    }
    return points.empty() ? Vector3() : points.back();
}

int ConveyorCore::in_transit(const String &kind) const {
    int n = 0;
    for (const ItemCore *it : items) n += it->kind == kind;
    return n;
}

// Tests both ends of the belt. The node's own position is no use: it is always the farm's origin.
bool ConveyorCore::ends_seen(float margin) const {
    return Mowstead::seen(points.front(), margin) || Mowstead::seen(points.back(), margin);
}

void ConveyorCore::_process(double delta) {
    if (points.size() < 2 || dst.is_null()) return;
    float dt = float(delta);
    if (!turn_is_due(dt, idle_t, ends_seen(NEAR_VIEW_M))) return;
    // Each step loads and unloads at most one item. Long steps are split, or an unwatched belt would carry less.
    const int steps = distances.empty() ? 1 : int(std::ceil(dt / LONGEST_STEP_S));
    for (int i = 0; i < steps; i++) {
        advance(dt / float(steps));
        deliver(dt / float(steps));
        if (distances.empty() || distances.back() >= spacing) feed();
    }
}

void ConveyorCore::advance(float dt) {
    if (distances.empty()) return;
    bool shown = ends_seen(GOODS_SEEN_M);
    float limit = length;
    for (size_t i = 0; i < distances.size(); i++) {
        distances[i] = std::min(distances[i] + speed * dt, std::max(0.0f, limit));
        limit = distances[i] - spacing;
        if (!shown) continue;
        ItemCore *it = items[i];
        it->set_target(pos_at(distances[i]) + Vector3(0, height + ABOVE_BELT_M, 0));
        it->set_target_yaw(0);
        it->follow_speed = FOLLOW_PER_S;
    }
}

void ConveyorCore::deliver(float dt) {
    static const StringName play_at("play_at");
    if (distances.empty() || distances[0] < length - AT_END_M) return;
    ItemCore *first = items.front();
    bool may = dst->active && dst->room(first->kind) > 0;
    if (!may && force_after >= 0 && dst->active && dst->accepts.has(first->kind)) {
        wait += dt;
        may = wait >= force_after;
    }
    if (!may) return;
    wait = 0;
    items.erase(items.begin());
    distances.erase(distances.begin());
    dst->pile->add(first, OFF_FLIGHT_S);
    if (sfx) sfx->call(play_at, "worker_drop", dst->pos, get_instance_id());
}

void ConveyorCore::feed() {
    if (!dst->active || !src) return;
    String chosen;
    int most = 0;
    for (const Variant &entry : kinds) {
        String kind = entry;
        int need = dst->room(kind) - in_transit(kind);
        if (need <= most || src->count_kind(kind) == 0) continue;
        chosen = kind;
        most = need;
    }
    if (most == 0) return;
    ItemCore *it = src->take(chosen);
    if (!it) return;
    it->fly_to(points[0] + Vector3(0, height + ABOVE_BELT_M, 0), ON_FLIGHT_S);
    items.push_back(it);
    distances.push_back(0);
}
