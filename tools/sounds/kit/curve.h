/*
 * Draws a smooth line through points that must come in rising order of `at`. The list constructor
 * works out a slope for each point; a call finds the piece around `at` and blends the values and
 * slopes of its two ends. Before the first point and after the last, the end values hold.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <vector>

namespace sounds {

// A line drawn through points, rounded at the corners, never overshooting. Glides of pitch, vowels and levels.
class Curve {
public:
    struct Point {
        double at, value;
    };

    Curve(double value) : points{{0, value}} {}
    Curve(std::initializer_list<Point> points) : points(points) {
        size_t n = this->points.size();
        slopes.assign(n, 0);
        for (size_t i = 1; i + 1 < n; i++) {
            double before = slope(i - 1), after = slope(i);
            // Harmonic mean, close to the flatter side: slopes 1 and 3 give 1.5. At a peak or dip
            // the slope stays 0, which prevents overshoot.
            if (before * after > 0) slopes[i] = 2 * before * after / (before + after);
        }
        if (n > 1) {
            slopes[0] = slope(0);
            slopes[n - 1] = slope(n - 2);
        }
    }

    double operator()(double at) const {
        if (at <= points.front().at) return points.front().value;
        if (at >= points.back().at) return points.back().value;
        size_t i = 0;
        while (points[i + 1].at < at) i++;
        double width = points[i + 1].at - points[i].at, t = (at - points[i].at) / width, u = 1 - t;
        return u * u * ((1 + 2 * t) * points[i].value + t * width * slopes[i]) +
               t * t * ((3 - 2 * t) * points[i + 1].value - u * width * slopes[i + 1]);
    }

private:
    std::vector<Point> points;
    std::vector<double> slopes;

    double slope(size_t i) const {
        // Two points at one place make a jump; the floor keeps its slope finite.
        return (points[i + 1].value - points[i].value) / std::max(1e-9, points[i + 1].at - points[i].at);
    }
};

} // namespace sounds
