#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/style_box_flat.hpp>

#include <engine/gui/canvas_picture.h>

namespace godot {

void StyleBox::_bind_methods() {
    BIND_PROPERTY(StyleBox, content_margin_left);
    BIND_PROPERTY(StyleBox, content_margin_top);
    BIND_PROPERTY(StyleBox, content_margin_right);
    BIND_PROPERTY(StyleBox, content_margin_bottom);
    ClassDB::bind_method(D_METHOD("set_content_margin_all", "px"), &StyleBox::set_content_margin_all);
    ClassDB::bind_method(D_METHOD("get_margin", "side"), &StyleBox::get_margin);
}

void StyleBox::set_content_margin(Side side, float px) {
    ERR_FAIL_INDEX(int(side), 4);
    if (content_margin[side] == px) return;
    content_margin[side] = px;
    emit_changed();
}

void StyleBox::set_content_margin_all(float px) {
    bool same = true;
    for (float &margin : content_margin) {
        same &= margin == px;
        margin = px;
    }
    if (!same) emit_changed();
}

void StyleBoxFlat::_bind_methods() {
    BIND_PROPERTY(StyleBoxFlat, bg_color);
    BIND_PROPERTY(StyleBoxFlat, border_color);
    BIND_PROPERTY(StyleBoxFlat, shadow_color);
    BIND_PROPERTY(StyleBoxFlat, shadow_size);
    BIND_PROPERTY(StyleBoxFlat, shadow_offset);
    BIND_PROPERTY(StyleBoxFlat, border_width_left);
    BIND_PROPERTY(StyleBoxFlat, border_width_top);
    BIND_PROPERTY(StyleBoxFlat, border_width_right);
    BIND_PROPERTY(StyleBoxFlat, border_width_bottom);
    BIND_PROPERTY(StyleBoxFlat, corner_radius_top_left);
    BIND_PROPERTY(StyleBoxFlat, corner_radius_top_right);
    BIND_PROPERTY(StyleBoxFlat, corner_radius_bottom_right);
    BIND_PROPERTY(StyleBoxFlat, corner_radius_bottom_left);
    ClassDB::bind_method(D_METHOD("set_border_width_all", "px"), &StyleBoxFlat::set_border_width_all);
    ClassDB::bind_method(D_METHOD("set_corner_radius_all", "px"), &StyleBoxFlat::set_corner_radius_all);
}

// Controls redraw on "changed", so setting the same value again doesn't emit it.
#define SET_AND_TELL(m_member, m_value)                                                                                \
    if (m_member == m_value) return;                                                                                   \
    m_member = m_value;                                                                                                \
    emit_changed()

void StyleBoxFlat::set_bg_color(const Color &color) { SET_AND_TELL(bg_color, color); }
void StyleBoxFlat::set_border_color(const Color &color) { SET_AND_TELL(border_color, color); }
void StyleBoxFlat::set_shadow_color(const Color &color) { SET_AND_TELL(shadow_color, color); }
void StyleBoxFlat::set_shadow_size(int px) { SET_AND_TELL(shadow_size, px); }
void StyleBoxFlat::set_shadow_offset(const Vector2 &offset) { SET_AND_TELL(shadow_offset, offset); }

void StyleBoxFlat::set_border_width(Side side, int px) {
    ERR_FAIL_INDEX(int(side), 4);
    SET_AND_TELL(border_width[side], px);
}

void StyleBoxFlat::set_corner_radius(Corner corner, int px) {
    ERR_FAIL_INDEX(int(corner), 4);
    SET_AND_TELL(corner_radius[corner], px);
}

#undef SET_AND_TELL

void StyleBoxFlat::set_border_width_all(int px) {
    for (int side = 0; side < 4; side++) set_border_width(Side(side), px);
}

void StyleBoxFlat::set_corner_radius_all(int px) {
    for (int corner = 0; corner < 4; corner++) set_corner_radius(Corner(corner), px);
}

void StyleBoxFlat::_draw_on(CanvasItem *item, const Rect2 &rect) const {
    engine::CanvasPicture *pen = item->_get_pen();
    if (!pen) return;
    engine::BoxLook look{rect, bg_color, border_color, shadow_color, {}, {}, float(shadow_size), shadow_offset};
    for (int i = 0; i < 4; i++) {
        look.border_width[i] = float(border_width[i]);
        look.radius[i] = float(corner_radius[i]);
    }
    pen->add_box(look);
}

} // namespace godot
