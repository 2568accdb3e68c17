#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/color.hpp>
#include <godot_cpp/variant/string.hpp>
#include <godot_cpp/variant/transform3d.hpp>

#include "engine/core/inside.h"
#include "engine/core/text_forms.h"

// Rotations, matrices and colours. Degenerate input never gives NaN: a single NaN would hide a whole baked building.

namespace godot {

namespace {

// Any direction at a right angle to the unit vector `v`.
Vector3 perpendicular(const Vector3 &v) {
    Vector3 least = std::fabs(v.x) <= std::fabs(v.y) && std::fabs(v.x) <= std::fabs(v.z) ? Vector3(1, 0, 0)
                    : std::fabs(v.y) <= std::fabs(v.z)                                   ? Vector3(0, 1, 0)
                                                                                         : Vector3(0, 0, 1);
    return v.cross(least).normalized();
}

// Like normalized(), but also for lengths whose square doesn't fit a float.
Vector3 direction(const Vector3 &v) {
    real_t largest = std::max({std::fabs(v.x), std::fabs(v.y), std::fabs(v.z)});
    return largest > 0 && std::isfinite(largest) ? (v / largest).normalized() : Vector3();
}

Vector3 unit_axis(const Vector3 &axis) {
    return std::fabs(axis.length_squared() - 1) < 0.00001f ? axis : direction(axis);
}

} // namespace

Vector3 Vector3::rotated(const Vector3 &axis, real_t angle) const { return Basis(axis, angle).xform(*this); }

Quaternion::Quaternion(const Vector3 &axis, real_t angle) {
    Vector3 unit = unit_axis(axis);
    if (unit == Vector3()) return;
    real_t s = std::sin(angle * 0.5f);
    *this = {unit.x * s, unit.y * s, unit.z * s, std::cos(angle * 0.5f)};
}

Quaternion::Quaternion(const Vector3 &from, const Vector3 &to) {
    Vector3 a = direction(from), b = direction(to);
    if (a == Vector3() || b == Vector3()) return;
    real_t cosine = a.dot(b);
    if (cosine < -0.999999f) { // opposite directions: any half turn will do
        Vector3 axis = perpendicular(a);
        *this = {axis.x, axis.y, axis.z, 0};
        return;
    }
    Vector3 axis = a.cross(b);
    *this = Quaternion(axis.x, axis.y, axis.z, 1 + cosine).normalized();
}

Quaternion::Quaternion(const Basis &basis) : Quaternion(basis.get_rotation_quaternion()) {}

Quaternion Quaternion::slerp(const Quaternion &to, real_t weight) const {
    real_t cosine = dot(to);
    Quaternion end = cosine < 0 ? Quaternion(-to.x, -to.y, -to.z, -to.w) : to; // the shorter way round
    cosine = std::fabs(cosine);
    real_t a = 1 - weight, b = weight;
    if (cosine < 0.9995f) {
        real_t angle = std::acos(cosine), sine = std::sin(angle);
        a = std::sin(a * angle) / sine;
        b = std::sin(b * angle) / sine;
    }
    return {x * a + end.x * b, y * a + end.y * b, z * a + end.z * b, w * a + end.w * b};
}

Basis::Basis(const Vector3 &axis, real_t angle) {
    Vector3 u = unit_axis(axis);
    if (u == Vector3()) return;
    real_t s = std::sin(angle), c = std::cos(angle), t = 1 - c;
    rows[0] = {u.x * u.x * t + c, u.x * u.y * t - u.z * s, u.x * u.z * t + u.y * s};
    rows[1] = {u.x * u.y * t + u.z * s, u.y * u.y * t + c, u.y * u.z * t - u.x * s};
    rows[2] = {u.x * u.z * t - u.y * s, u.y * u.z * t + u.x * s, u.z * u.z * t + c};
}

Basis::Basis(const Quaternion &quaternion) {
    real_t l = quaternion.length_squared();
    if (!(l > 0) || !std::isfinite(l)) return;
    real_t s = 2 / l;
    real_t xs = quaternion.x * s, ys = quaternion.y * s, zs = quaternion.z * s;
    real_t wx = quaternion.w * xs, wy = quaternion.w * ys, wz = quaternion.w * zs;
    real_t xx = quaternion.x * xs, xy = quaternion.x * ys, xz = quaternion.x * zs;
    real_t yy = quaternion.y * ys, yz = quaternion.y * zs, zz = quaternion.z * zs;
    rows[0] = {1 - (yy + zz), xy - wz, xz + wy};
    rows[1] = {xy + wz, 1 - (xx + zz), yz - wx};
    rows[2] = {xz - wy, yz + wx, 1 - (xx + yy)};
}

Basis Basis::from_euler(const Vector3 &angles) {
    real_t sx = std::sin(angles.x), cx = std::cos(angles.x), sy = std::sin(angles.y), cy = std::cos(angles.y),
           sz = std::sin(angles.z), cz = std::cos(angles.z);
    return {cy * cz + sy * sx * sz, sy * sx * cz - cy * sz, sy * cx, cx * sz, cx * cz, -sx,
            cy * sx * sz - sy * cz, sy * sz + cy * sx * cz, cy * cx};
}

Vector3 Basis::get_euler() const {
    real_t sine = -rows[1].z;                               // sine of the angle around x
    if (std::fabs(sine) >= 1 - real_t(Math::CMP_EPSILON)) { // gimbal lock: y takes the whole rotation
        real_t y = std::atan2(rows[0].y, rows[0].x);
        return sine > 0 ? Vector3(real_t(Math::PI / 2), y, 0) : Vector3(real_t(-Math::PI / 2), -y, 0);
    }
    return {std::asin(sine), std::atan2(rows[0].z, rows[2].z), std::atan2(rows[1].x, rows[1].y)};
}

Basis Basis::looking_at(const Vector3 &target, const Vector3 &up) {
    Vector3 z = -direction(target);
    if (z == Vector3()) return Basis();
    Vector3 x = direction(up).cross(z);
    x = x.length_squared() > 1e-12f ? x.normalized() : perpendicular(z);
    return {x, z.cross(x), z};
}

Basis Basis::inverse() const {
    // In double: the determinant of a tiny basis would not fit a float.
    double a = rows[0].x, b = rows[0].y, c = rows[0].z, d = rows[1].x, e = rows[1].y, f = rows[1].z, g = rows[2].x,
           h = rows[2].y, i = rows[2].z;
    double x = e * i - f * h, y = f * g - d * i, z = d * h - e * g, det = a * x + b * y + c * z;
    double k = det == 0 || !std::isfinite(det) ? 0 : 1 / det;
    Basis result(real_t(x * k), real_t((c * h - b * i) * k), real_t((b * f - c * e) * k), real_t(y * k),
                 real_t((a * i - c * g) * k), real_t((c * d - a * f) * k), real_t(z * k), real_t((b * g - a * h) * k),
                 real_t((a * e - b * d) * k));
    return result.is_finite() ? result : Basis(0, 0, 0, 0, 0, 0, 0, 0, 0);
}

// A missing axis is derived from the others, so that a flattened object still has a rotation.
Basis Basis::orthonormalized() const {
    constexpr real_t FLAT = 1e-12f;
    Vector3 x = direction(get_column(0)), y = direction(get_column(1)), z = direction(get_column(2));
    if (x == Vector3()) x = y.cross(z).normalized();
    if (x == Vector3()) x = y != Vector3() ? perpendicular(y) : z != Vector3() ? perpendicular(z) : Vector3(1, 0, 0);
    y = y - x * x.dot(y);
    if (y.length_squared() < FLAT) y = z.cross(x);
    y = y.length_squared() < FLAT ? perpendicular(x) : y.normalized();
    Vector3 third = x.cross(y);
    return {x, y, third.dot(z) < 0 ? -third : third};
}

Vector3 Basis::get_scale() const {
    Vector3 lengths = get_scale_abs();
    return determinant() < 0 ? -lengths : lengths;
}

Quaternion Basis::get_rotation_quaternion() const {
    Basis m = orthonormalized();
    if (m.determinant() < 0) m = m * -1.0f; // mirroring belongs to the scale, not to the rotation
    real_t xx = m.rows[0].x, yy = m.rows[1].y, zz = m.rows[2].z, trace = xx + yy + zz;
    Quaternion q;
    if (trace > 0) {
        q = {m.rows[2].y - m.rows[1].z, m.rows[0].z - m.rows[2].x, m.rows[1].x - m.rows[0].y, 1 + trace};
    } else if (xx >= yy && xx >= zz) {
        q = {1 + xx - yy - zz, m.rows[1].x + m.rows[0].y, m.rows[0].z + m.rows[2].x, m.rows[2].y - m.rows[1].z};
    } else if (yy >= zz) {
        q = {m.rows[1].x + m.rows[0].y, 1 + yy - xx - zz, m.rows[2].y + m.rows[1].z, m.rows[0].z - m.rows[2].x};
    } else {
        q = {m.rows[0].z + m.rows[2].x, m.rows[2].y + m.rows[1].z, 1 + zz - xx - yy, m.rows[1].x - m.rows[0].y};
    }
    return q.normalized();
}

Basis Basis::slerp(const Basis &to, real_t weight) const {
    Basis turned = get_rotation_quaternion().slerp(to.get_rotation_quaternion(), weight);
    return turned.scaled_local(get_scale().lerp(to.get_scale(), weight));
}

AABB Transform3D::xform(const AABB &box) const {
    Vector3 from = origin, to = origin, end = box.get_end();
    for (int row = 0; row < 3; row++) {
        for (int column = 0; column < 3; column++) {
            real_t a = basis.rows[row][column] * box.position[column], b = basis.rows[row][column] * end[column];
            from[row] += std::min(a, b);
            to[row] += std::max(a, b);
        }
    }
    return {from, to - from};
}

Transform3D Transform3D::interpolate_with(const Transform3D &to, real_t weight) const {
    return {basis.slerp(to.basis, weight), origin.lerp(to.origin, weight)};
}

namespace {

// Reads "rgb", "rgba", "rrggbb" or "rrggbbaa", with or without "#", as 0xRRGGBBAA.
bool read_color(std::u32string_view code, uint32_t &rgba) {
    if (code.starts_with('#')) code.remove_prefix(1);
    bool brief = code.size() == 3 || code.size() == 4;
    if (!brief && code.size() != 6 && code.size() != 8) return false;
    rgba = 0;
    for (char32_t c : code) {
        int digit = engine::hex_value(c);
        if (digit < 0) return false;
        rgba = brief ? rgba << 8 | uint32_t(digit * 17) : rgba << 4 | uint32_t(digit);
    }
    if (code.size() == 3 || code.size() == 6) rgba = rgba << 8 | 0xFF;
    return true;
}

// Maps 0..1 to 0..255; NaN gives 0.
uint32_t channel(float value) { return value > 0 ? uint32_t(std::lround(std::min(value, 1.0f) * 255.0f)) : 0; }

} // namespace

Color::Color(const String &code) : Color(html(code)) {}
Color::Color(const char *code) : Color(html(code)) {}

bool Color::html_is_valid(const String &code) {
    uint32_t rgba;
    return read_color(engine::view(code), rgba);
}

Color Color::html(const String &code) {
    uint32_t rgba;
    ERR_FAIL_COND_V_MSG(!read_color(engine::view(code), rgba), Color(), "Invalid color code: " + code);
    return hex(rgba);
}

Color Color::hex(uint32_t rgba) {
    return {float(rgba >> 24) / 255.0f, float(rgba >> 16 & 0xFF) / 255.0f, float(rgba >> 8 & 0xFF) / 255.0f,
            float(rgba & 0xFF) / 255.0f};
}

uint32_t Color::to_rgba32() const { return channel(r) << 24 | channel(g) << 16 | channel(b) << 8 | channel(a); }

String Color::to_html(bool alpha) const {
    uint32_t rgba = to_rgba32();
    char32_t digits[8];
    for (int i = 0; i < 8; i++) digits[i] = U"0123456789abcdef"[rgba >> (28 - 4 * i) & 15];
    return engine::Inside::text({digits, size_t(alpha ? 8 : 6)});
}

Color Color::from_hsv(float h, float s, float v, float a) {
    if (s == 0) return {v, v, v, a};
    h = (h - std::floor(h)) * 6;
    int sector = int(h) % 6;
    float f = h - std::floor(h), p = v * (1 - s), q = v * (1 - s * f), t = v * (1 - s * (1 - f));
    switch (sector) {
    case 0: return {v, t, p, a};
    case 1: return {q, v, p, a};
    case 2: return {p, v, t, a};
    case 3: return {p, q, v, a};
    case 4: return {t, p, v, a};
    default: return {v, p, q, a};
    }
}

float Color::get_h() const {
    float high = std::max({r, g, b}), spread = high - std::min({r, g, b});
    if (spread == 0) return 0;
    float h = r == high ? (g - b) / spread : g == high ? 2 + (b - r) / spread : 4 + (r - g) / spread;
    return (h < 0 ? h + 6 : h) / 6;
}

float Color::get_s() const {
    float high = std::max({r, g, b});
    return high == 0 ? 0 : (high - std::min({r, g, b})) / high;
}

float Color::get_v() const { return std::max({r, g, b}); }

Color Color::srgb_to_linear() const {
    auto one = [](float c) { return c < 0.04045f ? c * (1 / 12.92f) : std::pow((c + 0.055f) * (1 / 1.055f), 2.4f); };
    return {one(r), one(g), one(b), a};
}

Color Color::linear_to_srgb() const {
    auto one = [](float c) { return c < 0.0031308f ? c * 12.92f : 1.055f * std::pow(c, 1 / 2.4f) - 0.055f; };
    return {one(r), one(g), one(b), a};
}

} // namespace godot
