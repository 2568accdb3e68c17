#pragma once

#include <godot_cpp/core/defs.hpp>

#include <cmath>
#include <limits>

namespace godot {

// What a vector can be multiplied by, from the left. Other numbers, and Variants, are converted first.
template <typename K>
concept Factor = std::same_as<K, float> || std::same_as<K, double> || std::same_as<K, int> || std::same_as<K, int64_t>;

namespace Math {

inline constexpr double PI = 3.14159265358979323846;
inline constexpr double TAU = 6.28318530717958647692;
inline constexpr double INF = std::numeric_limits<double>::infinity();
inline constexpr double CMP_EPSILON = 0.00001;

inline double sin(double x) { return std::sin(x); }
inline double cos(double x) { return std::cos(x); }
inline double tan(double x) { return std::tan(x); }
inline double asin(double x) { return x < -1 ? -PI / 2 : x > 1 ? PI / 2 : std::asin(x); }
inline double acos(double x) { return x < -1 ? PI : x > 1 ? 0.0 : std::acos(x); }
inline double atan(double x) { return std::atan(x); }
inline double atan2(double y, double x) { return std::atan2(y, x); }
inline double sqrt(double x) { return std::sqrt(x); }
inline double pow(double x, double y) { return std::pow(x, y); }
inline double exp(double x) { return std::exp(x); }
inline double log(double x) { return std::log(x); }
inline double fmod(double x, double y) { return std::fmod(x, y); }
inline double fposmod(double x, double y) {
    double value = std::fmod(x, y);
    return (value < 0 && y > 0) || (value > 0 && y < 0) ? value + y : value + 0.0;
}
inline double floor(double x) { return std::floor(x); }
inline double ceil(double x) { return std::ceil(x); }
inline double round(double x) { return std::round(x); } // halves are rounded away from zero
inline double abs(double x) { return std::fabs(x); }
inline float abs(float x) { return std::fabs(x); }
inline int abs(int x) { return x < 0 ? -x : x; }
inline int64_t abs(int64_t x) { return x < 0 ? -x : x; }
inline bool is_nan(double x) { return std::isnan(x); }
inline bool is_finite(double x) { return std::isfinite(x); }

inline bool is_equal_approx(double a, double b) {
    if (a == b) return true; // needed for equal infinities
    double tolerance = CMP_EPSILON * std::fabs(a);
    return std::fabs(a - b) < (tolerance < CMP_EPSILON ? CMP_EPSILON : tolerance);
}
inline bool is_zero_approx(double x) { return std::fabs(x) < CMP_EPSILON; }

inline double deg_to_rad(double degrees) { return degrees * (PI / 180.0); }
inline double rad_to_deg(double radians) { return radians * (180.0 / PI); }

template <typename T> constexpr T clamp(T value, T lower, T upper) {
    return value < lower ? lower : value > upper ? upper : value;
}
inline double lerp(double from, double to, double weight) { return from + (to - from) * weight; }
inline float lerp(float from, float to, float weight) { return from + (to - from) * weight; }
inline double snapped(double value, double step) { return step != 0 ? std::floor(value / step + 0.5) * step : value; }
inline double smoothstep(double from, double to, double x) {
    if (is_equal_approx(from, to)) return from <= to ? (x <= from ? 0.0 : 1.0) : (x <= to ? 1.0 : 0.0);
    double s = clamp((x - from) / (to - from), 0.0, 1.0);
    return s * s * (3.0 - 2.0 * s);
}
inline double move_toward(double from, double to, double delta) {
    return std::fabs(to - from) <= delta ? to : from + (to > from ? delta : -delta);
}
inline double angle_difference(double from, double to) {
    double difference = std::fmod(to - from, TAU);
    return std::fmod(2.0 * difference, TAU) - difference;
}
inline double lerp_angle(double from, double to, double weight) { return from + angle_difference(from, to) * weight; }

} // namespace Math

#ifndef MIN
#define MIN(a, b) ((a) < (b) ? (a) : (b))
#define MAX(a, b) ((a) > (b) ? (a) : (b))
#define CLAMP(value, lower, upper) ((value) < (lower) ? (lower) : (value) > (upper) ? (upper) : (value))
#define SIGN(value) ((value) > 0 ? +1.0f : (value) < 0 ? -1.0f : 0.0f)
#endif

} // namespace godot
