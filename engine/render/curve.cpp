#include <godot_cpp/classes/curve.hpp>

#include <algorithm>

namespace godot {

int Curve::add_point(const Vector2 &position, float left_tangent, float right_tangent) {
    auto at = std::upper_bound(points.begin(), points.end(), position.x,
                               [](float x, const Point &point) { return x < point.position.x; });
    at = points.insert(at, {position, left_tangent, right_tangent});
    emit_changed();
    return int(at - points.begin());
}

float Curve::sample(float offset) const {
    if (points.empty()) return 0;
    if (!(offset > points.front().position.x)) return points.front().position.y;
    if (offset >= points.back().position.x) return points.back().position.y;
    size_t right = 1;
    while (points[right].position.x <= offset) right++;
    const Point &a = points[right - 1], &b = points[right];
    // A cubic through both points with their slopes
    float width = b.position.x - a.position.x, t = (offset - a.position.x) / width, rest = 1 - t;
    float after_a = a.position.y + width / 3 * a.right_tangent, before_b = b.position.y - width / 3 * b.left_tangent;
    return rest * rest * rest * a.position.y + 3 * rest * rest * t * after_a + 3 * rest * t * t * before_b +
           t * t * t * b.position.y;
}

Array Curve::_get_data() const {
    Array data;
    for (const Point &point : points)
        data.push_back(Array::make(point.position, point.left_tangent, point.right_tangent));
    return data;
}

void Curve::_set_data(const Array &data) {
    points.clear();
    for (const Variant &entry : data) {
        Array point = entry;
        if (point.size() == 3) add_point(point[0], point[1], point[2]);
    }
}

void Curve::_bind_methods() {
    ClassDB::bind_method(D_METHOD("add_point", "position", "left_tangent", "right_tangent"), &Curve::add_point,
                         DEFVAL(0), DEFVAL(0));
    ClassDB::bind_method(D_METHOD("get_point_count"), &Curve::get_point_count);
    ClassDB::bind_method(D_METHOD("sample", "offset"), &Curve::sample);
    BIND_PROPERTY_AS(Curve, "_data", _set_data, _get_data);
}

} // namespace godot
