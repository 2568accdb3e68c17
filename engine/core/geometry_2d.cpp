#include <godot_cpp/classes/geometry2d.hpp>

#include "engine/core/service.h"

#include <vector>

namespace godot {

namespace {

struct Point {
    double x, y;
    int index; // in the caller's outline
    bool at(const Point &p) const { return x == p.x && y == p.y; }
};

// Twice the signed area of a triangle: positive if its corners go round in the direction from the x axis to the y axis.
double area(const Point &a, const Point &b, const Point &c) {
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

// True if `b` repeats the point before it or is the tip of a spike that folds back on itself.
bool is_idle(const Point &a, const Point &b, const Point &c) {
    if (a.at(b)) return true;
    double way = std::hypot(b.x - a.x, b.y - a.y) * std::hypot(c.x - b.x, c.y - b.y);
    double along = (b.x - a.x) * (c.x - b.x) + (b.y - a.y) * (c.y - b.y);
    return along < 0 && std::fabs(area(a, b, c)) <= 1e-7 * way;
}

void drop_idle_points(std::vector<Point> &outline) {
    for (size_t i = 0, kept = 0; outline.size() >= 3 && kept < outline.size();) {
        size_t count = outline.size();
        i %= count;
        if (is_idle(outline[(i + count - 1) % count], outline[i], outline[(i + 1) % count])) {
            outline.erase(outline.begin() + int64_t(i));
            i = i ? i - 1 : outline.size() - 1; // check the one before again: it has a new neighbour
            kept = 0;
        } else {
            i++;
            kept++;
        }
    }
}

// Edges may touch; they only cross if they pass each other by more than a rounding error.
bool has_crossing(const std::vector<Point> &outline, double tolerance) {
    auto side = [&](const Point &a, const Point &b, const Point &p) {
        double away = area(a, b, p) / std::hypot(b.x - a.x, b.y - a.y);
        return away > tolerance ? 1 : away < -tolerance ? -1 : 0;
    };
    size_t count = outline.size();
    for (size_t i = 0; i + 2 < count; i++) {
        const Point &a = outline[i], &b = outline[i + 1];
        for (size_t j = i + 2; j < count; j++) {
            const Point &c = outline[j], &d = outline[(j + 1) % count];
            if (std::max(c.x, d.x) < std::min(a.x, b.x) || std::min(c.x, d.x) > std::max(a.x, b.x)) continue;
            if (side(a, b, c) * side(a, b, d) < 0 && side(c, d, a) * side(c, d, b) < 0) return true;
        }
    }
    return false;
}

// How well a corner can be cut off as a triangle, best first: CLEAR if no other point touches the triangle, TOUCHED if
// no point lies inside it, FLAT if it has no area.
enum Ear { CLEAR, TOUCHED, FLAT, NONE };

bool is_ear(const std::vector<Point> &outline, size_t i, Ear ear, double flat) {
    size_t count = outline.size();
    const Point &a = outline[(i + count - 1) % count], &b = outline[i], &c = outline[(i + 1) % count];
    double size = area(a, b, c);
    if (ear == FLAT) return std::fabs(size) <= flat;
    if (size <= flat) return false;
    for (const Point &p : outline) {
        if (p.at(a) || p.at(b) || p.at(c)) continue;
        double u = area(a, b, p), v = area(b, c, p), w = area(c, a, p);
        if (ear == CLEAR ? u >= 0 && v >= 0 && w >= 0 : u > flat && v > flat && w > flat) return false;
    }
    return true;
}

// Finds the corner that is best to cut off; among equals, the first one at or after `from`.
Ear find_ear(const std::vector<Point> &outline, size_t from, double flat, size_t &found) {
    for (Ear ear : {CLEAR, TOUCHED, FLAT}) {
        for (size_t i = 0; i < outline.size(); i++) {
            found = (from + i) % outline.size();
            if (is_ear(outline, found, ear, flat)) return ear;
        }
    }
    return NONE;
}

} // namespace

PackedInt32Array Geometry2D::triangulate_polygon(const PackedVector2Array &points) const {
    PackedInt32Array triangles;
    std::vector<Point> outline;
    double extent = 0;
    for (int64_t i = 0; i < points.size(); i++) {
        if (!points[i].is_finite()) return triangles;
        outline.push_back({points[i].x, points[i].y, int(i)});
        extent = std::max(
            {extent, std::fabs(outline[size_t(i)].x - outline[0].x), std::fabs(outline[size_t(i)].y - outline[0].y)});
    }
    drop_idle_points(outline);
    if (outline.size() < 3 || has_crossing(outline, extent * 1e-6)) return triangles;

    double total = 0, flat = extent * extent * 1e-12;
    for (size_t i = 2; i < outline.size(); i++) total += area(outline[0], outline[i - 1], outline[i]);
    if (std::fabs(total) <= flat) return triangles;
    if (total < 0) std::reverse(outline.begin(), outline.end());

    triangles.reserve(int64_t(outline.size() - 2) * 3);
    // Each search starts after the last cut, so that slivers don't pile up in one corner.
    for (size_t from = 0, i = 0; outline.size() >= 3; from = i + 1) {
        Ear ear = find_ear(outline, from, flat, i);
        if (ear == NONE) return PackedInt32Array(); // the outline overlaps itself
        size_t count = outline.size();
        if (ear != FLAT)
            for (size_t j : {i + count - 1, i, i + 1}) triangles.push_back(outline[j % count].index);
        outline.erase(outline.begin() + int64_t(i));
    }
    return triangles;
}

Geometry2D *Geometry2D::get_singleton() { return engine::Service<Geometry2D>::get(); }

void Geometry2D::_bind_methods() {
    ClassDB::bind_method(D_METHOD("triangulate_polygon", "outline"), &Geometry2D::triangulate_polygon);
}

} // namespace godot
