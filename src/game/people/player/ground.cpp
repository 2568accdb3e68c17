#include "src/game/player.h"

static constexpr float ELBOW_ROOM_M = 0.35f; // distance kept between the player and every solid
static constexpr float JUST_BEYOND_M = 0.01f;
static constexpr float MAP_SOLIDS_REACH_M = 40; // other farms' solids beyond this distance are ignored

// Includes the edges, unlike Rect2::has_point: players are clamped onto them. A rectangle without width is empty.
static bool holds(const Rect2 &rect, const Vector3 &p) {
    const Vector2 end = rect.get_end();
    return rect.size.x > 0 && rect.position.x <= p.x && p.x <= end.x && rect.position.y <= p.z && p.z <= end.y;
}

static Vector3 clamped_into(const Rect2 &rect, const Vector3 &p) {
    const Vector2 end = rect.get_end();
    return Vector3(std::clamp(p.x, rect.position.x, end.x), p.y, std::clamp(p.z, rect.position.y, end.y));
}

// Moves a point inside the solid to the nearest edge.
static Vector3 pushed_out(const Rect2 &solid, const Vector3 &p, float apart_m = ELBOW_ROOM_M) {
    const Rect2 rect = solid.grow(apart_m);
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

// On the shared map the player can walk everywhere except on the locked land of their own plot.
bool Player::_walkable(const Vector3 &p) const {
    if (at_home(p)) return true;
    return holds(map_rect, p) && (!holds(plot_rect, p) || p.z >= home_rect.get_end().y);
}

Vector3 Player::_map_step(const Vector3 &wanted) const {
    const Vector3 here = get_position();
    for (const Vector3 &step : {wanted, Vector3(wanted.x, wanted.y, here.z), Vector3(here.x, wanted.y, wanted.z), here})
        if (_walkable(step)) return step;
    return _nearest_land(wanted);
}

Vector3 Player::_nearest_land(const Vector3 &p) const {
    std::vector<Vector3> places = {clamped_into(home_rect, p)};
    if (service_rect.has_area()) places.push_back(clamped_into(service_rect, p));
    if (map_rect.has_area()) {
        Rect2 locked = plot_rect;
        locked.set_end(Vector2(plot_rect.get_end().x, home_rect.get_end().y));
        places.push_back(pushed_out(locked, clamped_into(map_rect, p), JUST_BEYOND_M));
    }
    return std::ranges::min(places, {}, [&](const Vector3 &place) { return place.distance_squared_to(p); });
}

Vector3 Player::_beside_solids(Vector3 p) const {
    for (const Variant &solid : solids) p = pushed_out(solid, p);
    if (!map_rect.has_area() || at_home(p)) return p;
    for (const Variant &plot : closed_plots) p = pushed_out(plot, p);
    for (const Variant &entry : map_solids) {
        const Rect2 solid = entry;
        const Vector2 apart = (solid.position - Vector2(p.x, p.z)).abs();
        if (apart.x < MAP_SOLIDS_REACH_M && apart.y < MAP_SOLIDS_REACH_M) p = pushed_out(solid, p);
    }
    return p;
}

Vector3 Player::ground_near(const Vector3 &p) const { return _beside_solids(_nearest_land(p)); }

Vector3 Player::_step_to(Vector3 wanted) {
    wanted = map_rect.has_area() ? _map_step(wanted) : _nearest_land(wanted);
    if (at_home()) home_pos = wanted;
    return _beside_solids(wanted);
}
