#include <godot_cpp/classes/gradient_texture2d.hpp>

#include <algorithm>
#include <numeric>

namespace godot {

// --- Gradient

void Gradient::changed() {
    order.clear();
    revision++;
    emit_changed();
}

void Gradient::add_point(float offset, const Color &color) {
    offsets.push_back(offset);
    colors.push_back(color);
    changed();
}

void Gradient::set_color(int point, const Color &color) {
    ERR_FAIL_INDEX(point, get_point_count());
    colors[point] = color;
    changed();
}

Color Gradient::get_color(int point) const {
    ERR_FAIL_INDEX_V(point, get_point_count(), Color());
    return colors[point];
}

void Gradient::set_offset(int point, float offset) {
    ERR_FAIL_INDEX(point, get_point_count());
    offsets[point] = offset;
    changed();
}

float Gradient::get_offset(int point) const {
    ERR_FAIL_INDEX_V(point, get_point_count(), 0);
    return offsets[point];
}

void Gradient::set_offsets(const PackedFloat32Array &new_offsets) {
    offsets = new_offsets;
    while (colors.size() < offsets.size()) colors.push_back(Color(0, 0, 0, 1));
    colors.resize(offsets.size());
    changed();
}

void Gradient::set_colors(const PackedColorArray &new_colors) {
    colors = new_colors;
    offsets.resize(colors.size());
    changed();
}

Color Gradient::sample(float offset) const {
    int count = get_point_count();
    if (!count) return Color(0, 0, 0, 1);
    const float *at = offsets.ptr();
    const Color *color = colors.ptr();
    if (order.empty()) {
        order.resize(size_t(count));
        std::iota(order.begin(), order.end(), 0);
        std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return at[a] < at[b]; });
    }
    if (!(offset > at[order.front()])) return color[order.front()];
    if (offset >= at[order.back()]) return color[order.back()];
    size_t right = 1;
    while (at[order[right]] <= offset) right++;
    int a = order[right - 1], b = order[right];
    return color[a].lerp(color[b], (offset - at[a]) / (at[b] - at[a]));
}

void Gradient::_bind_methods() {
    BIND_PROPERTY(Gradient, offsets);
    BIND_PROPERTY(Gradient, colors);
    ClassDB::bind_method(D_METHOD("add_point", "offset", "color"), &Gradient::add_point);
    ClassDB::bind_method(D_METHOD("get_point_count"), &Gradient::get_point_count);
    ClassDB::bind_method(D_METHOD("set_color", "point", "color"), &Gradient::set_color);
    ClassDB::bind_method(D_METHOD("get_color", "point"), &Gradient::get_color);
    ClassDB::bind_method(D_METHOD("set_offset", "point", "offset"), &Gradient::set_offset);
    ClassDB::bind_method(D_METHOD("get_offset", "point"), &Gradient::get_offset);
    ClassDB::bind_method(D_METHOD("sample", "offset"), &Gradient::sample);
}

// --- GradientTexture2D

const Ref<ImageTexture> &GradientTexture2D::paint() const {
    uint32_t revision = gradient.is_valid() ? gradient->_get_revision() : 0;
    if (!stale && revision == painted_revision) return picture;
    stale = false;
    painted_revision = revision;
    if (gradient.is_null()) {
        picture.unref();
        return picture;
    }
    Ref<Image> image = Image::create(width, height, false, Image::FORMAT_RGBA8);
    Vector2 way = fill_to - fill_from, last(float(MAX(width - 1, 1)), float(MAX(height - 1, 1)));
    float length_squared = MAX(way.length_squared(), 1e-12f), length = std::sqrt(length_squared);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            Vector2 from = Vector2(float(x), float(y)) / last - fill_from;
            image->set_pixel(
                x, y, gradient->sample(fill == FILL_RADIAL ? from.length() / length : from.dot(way) / length_squared));
        }
    if (picture.is_null()) picture.instantiate();
    picture->set_image(image);
    return picture;
}

Ref<Image> GradientTexture2D::get_image() const { return paint().is_valid() ? picture->get_image() : Ref<Image>(); }

uint32_t GradientTexture2D::_get_gl_texture() { return paint().is_valid() ? picture->_get_gl_texture() : 0; }

void GradientTexture2D::_bind_methods() {
    BIND_PROPERTY(GradientTexture2D, gradient);
    BIND_PROPERTY(GradientTexture2D, width);
    BIND_PROPERTY(GradientTexture2D, height);
    BIND_PROPERTY(GradientTexture2D, fill);
    BIND_PROPERTY(GradientTexture2D, fill_from);
    BIND_PROPERTY(GradientTexture2D, fill_to);
}

} // namespace godot
