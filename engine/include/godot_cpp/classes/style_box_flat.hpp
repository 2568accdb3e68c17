#pragma once

#include <godot_cpp/classes/style_box.hpp>

namespace godot {

// Fill, round corners, soft shadow, and a border inside the rectangle with a separate width for each side.
class StyleBoxFlat : public StyleBox {
    GDCLASS(StyleBoxFlat, StyleBox)

    Color bg_color{0.6f, 0.6f, 0.6f, 1};
    Color border_color{0.8f, 0.8f, 0.8f, 1};
    Color shadow_color{0, 0, 0, 0.6f};
    int border_width[4] = {};  // by Side
    int corner_radius[4] = {}; // by Corner
    int shadow_size = 0;
    Vector2 shadow_offset;

protected:
    static void _bind_methods();
    float _get_style_margin(Side side) const override { return float(border_width[side]); }

public:
    void set_bg_color(const Color &color);
    Color get_bg_color() const { return bg_color; }
    void set_border_color(const Color &color);
    Color get_border_color() const { return border_color; }
    void set_shadow_color(const Color &color);
    Color get_shadow_color() const { return shadow_color; }
    void set_shadow_size(int px);
    int get_shadow_size() const { return shadow_size; }
    void set_shadow_offset(const Vector2 &offset);
    Vector2 get_shadow_offset() const { return shadow_offset; }
    void set_border_width(Side side, int px);
    int get_border_width(Side side) const { return border_width[side]; }
    void set_border_width_all(int px);
    void set_corner_radius(Corner corner, int px);
    int get_corner_radius(Corner corner) const { return corner_radius[corner]; }
    void set_corner_radius_all(int px);

    void _draw_on(CanvasItem *item, const Rect2 &rect) const override;

#define PART_ACCESSORS(m_what, m_part, m_enum)                                                                         \
    void set_##m_what##_##m_part(int px) { set_##m_what(m_enum, px); }                                                 \
    int get_##m_what##_##m_part() const { return get_##m_what(m_enum); }
    PART_ACCESSORS(border_width, left, SIDE_LEFT)
    PART_ACCESSORS(border_width, top, SIDE_TOP)
    PART_ACCESSORS(border_width, right, SIDE_RIGHT)
    PART_ACCESSORS(border_width, bottom, SIDE_BOTTOM)
    PART_ACCESSORS(corner_radius, top_left, CORNER_TOP_LEFT)
    PART_ACCESSORS(corner_radius, top_right, CORNER_TOP_RIGHT)
    PART_ACCESSORS(corner_radius, bottom_right, CORNER_BOTTOM_RIGHT)
    PART_ACCESSORS(corner_radius, bottom_left, CORNER_BOTTOM_LEFT)
#undef PART_ACCESSORS
};

} // namespace godot
