#pragma once

#include <godot_cpp/classes/resource.hpp>

#include <vector>

namespace godot {

// A smooth curve through points. It is flat at points that were added without a slope.
class Curve : public Resource {
    GDCLASS(Curve, Resource)

    struct Point {
        Vector2 position;
        float left_tangent, right_tangent; // slopes
    };
    std::vector<Point> points; // sorted by x

protected:
    static void _bind_methods();

public:
    int add_point(const Vector2 &position, float left_tangent = 0, float right_tangent = 0);
    int get_point_count() const { return int(points.size()); }
    float sample(float offset) const; // before the first and after the last point: the value of that point

    Array _get_data() const; // position and slopes of each point
    void _set_data(const Array &data);
};

} // namespace godot
