#include "src/game/player.h"

static constexpr float ELBOW_ROOM_M = 0.35f;    // that he keeps from every solid
static constexpr float MAP_SOLIDS_REACH_M = 40; // other farms' solids further off than this aren't looked at

// With the edges, unlike Rect2::has_point: he is clamped onto them. A rectangle without width is not there.
static bool holds(const Rect2 &rect, const Vector3 &p) {
    const Vector2 end = rect.get_end();
    return rect.size.x > 0 && rect.position.x <= p.x && p.x <= end.x && rect.position.y <= p.z && p.z <= end.y;
}

static Vector3 clamped_into(const Rect2 &rect, const Vector3 &p) {
    const Vector2 end = rect.get_end();
    return Vector3(std::clamp(p.x, rect.position.x, end.x), p.y, std::clamp(p.z, rect.position.y, end.y));
}

// Onto the nearest edge.
static Vector3 pushed_out(const Rect2 &solid, const Vector3 &p) {
    const Rect2 rect = solid.grow(ELBOW_ROOM_M);
    if (!rect.has_point(Vector2(p.x, p.z))) return p;
    const Vector2 start = rect.position, end = rect.get_end();
    const Vector3 exits[] = {{start.x, p.y, p.z}, {end.x, p.y, p.z}, {p.x, p.y, start.y}, {p.x, p.y, end.y}};
    return std::ranges::min(exits, {}, [&](const Vector3 &exit) { return exit.distance_squared_to(p); });
}

bool Player::at_home(const Vector3 &p) const {
    const Vector3 asked = is_set(p) ? p : get_position();
    return holds(home_rect, asked) || is_apart(asked);
}

bool Player::is_apart(const Vector3 &p) const { return holds(service_rect, p); }

Vector3 Player::home_point() const { return at_home() || !is_set(home_pos) ? get_position() : home_pos; }

// Of his own plot on the map, only the open land and the strip in front of it.
bool Player::_walkable(const Vector3 &p) const {
    if (at_home(p)) return true;
    return holds(map_rect, p) && (!holds(plot_rect, p) || p.z >= home_rect.get_end().y);
}

Vector3 Player::_map_step(const Vector3 &wanted) const {
    const Vector3 here = get_position();
    for (const Vector3 &step : {wanted, Vector3(wanted.x, wanted.y, here.z), Vector3(here.x, wanted.y, wanted.z), here})
        if (_walkable(step)) return step;
    return clamped_into(home_rect, wanted);
}

Vector3 Player::_step_to(Vector3 wanted) {
    const bool on_map = map_rect.size.x > 0;
    // The nearer one: beside a friend who stands at the fence he may have been put down just outside.
    const Vector3 here = get_position();
    const auto away_m = [&](const Rect2 &rect) { return clamped_into(rect, here).distance_to(here); };
    const Rect2 &land = service_rect.size.x > 0 && away_m(service_rect) < away_m(home_rect) ? service_rect : home_rect;
    wanted = on_map ? _map_step(wanted) : clamped_into(land, wanted);
    if (at_home()) home_pos = wanted;

    for (const Variant &solid : solids) wanted = pushed_out(solid, wanted);
    if (!on_map || at_home(wanted)) return wanted;
    for (const Variant &entry : map_solids) {
        const Rect2 solid = entry;
        const Vector2 apart = (solid.position - Vector2(wanted.x, wanted.z)).abs();
        if (apart.x < MAP_SOLIDS_REACH_M && apart.y < MAP_SOLIDS_REACH_M) wanted = pushed_out(solid, wanted);
    }
    return wanted;
}
