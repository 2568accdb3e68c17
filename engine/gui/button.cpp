#include "engine/core/names.h"
#include "engine/render/text/text.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/style_box.hpp>

namespace godot {

struct Button::Face {
    String shown; // the translated text
    engine::TextLayout layout;
};

Button::Button() : face(std::make_unique<Face>()) {}
Button::~Button() = default;

void Button::_bind_methods() {
    BIND_PROPERTY(Button, text);
    BIND_PROPERTY_AS(Button, "icon", set_button_icon, get_button_icon);
    BIND_PROPERTY_AS(Button, "alignment", set_text_alignment, get_text_alignment);
    BIND_PROPERTY(Button, icon_alignment);
    BIND_PROPERTY_AS(Button, "expand_icon", set_expand_icon, is_expand_icon);
    BIND_PROPERTY(Button, clip_text);
    ClassDB::bind_method(D_METHOD("_icon_changed"), &Button::_icon_changed);
}

void Button::_notification(int what) {
    if (what == NOTIFICATION_ENTER_TREE || what == NOTIFICATION_TRANSLATION_CHANGED) _translate();
    if (what == NOTIFICATION_DRAW) _draw_face();
}

void Button::set_text(const String &new_text) {
    if (text == new_text) return;
    text = new_text;
    _translate();
}

void Button::_translate() {
    String shown = atr(text);
    if (face->shown == shown) return;
    face->shown = shown;
    update_minimum_size();
    queue_redraw();
}

void Button::set_button_icon(const Ref<Texture2D> &texture) {
    if (icon == texture) return;
    Callable changed(this, ENGINE_NAME("_icon_changed"));
    if (icon.is_valid()) icon->disconnect(ENGINE_NAME("changed"), changed);
    icon = texture;
    if (icon.is_valid()) icon->connect(ENGINE_NAME("changed"), changed);
    _icon_changed();
}
Ref<Texture2D> Button::get_button_icon() const { return icon; }

void Button::_icon_changed() {
    update_minimum_size();
    queue_redraw();
}

void Button::set_text_alignment(HorizontalAlignment new_alignment) {
    if (alignment == new_alignment) return;
    alignment = new_alignment;
    queue_redraw();
}
void Button::set_icon_alignment(HorizontalAlignment new_alignment) {
    if (icon_alignment == new_alignment) return;
    icon_alignment = new_alignment;
    update_minimum_size();
    queue_redraw();
}
void Button::set_expand_icon(bool on) {
    if (expand_icon == on) return;
    expand_icon = on;
    update_minimum_size();
    queue_redraw();
}
void Button::set_clip_text(bool on) {
    if (clip_text == on) return;
    clip_text = on;
    update_minimum_size();
    queue_redraw();
}

const std::shared_ptr<const engine::TextBlock> &Button::_block(real_t width) const {
    engine::TextFormat format;
    format.font = get_theme_font(ENGINE_NAME("font"));
    format.size = get_theme_font_size(ENGINE_NAME("font_size"));
    format.alignment = _seen_alignment(alignment);
    if (width > 0) {
        format.width = width;
        format.overrun = TextServer::OVERRUN_TRIM_CHAR;
    }
    return face->layout.get(face->shown, format);
}

Vector2 Button::_capped_icon_size(Vector2 icon_size) const {
    int cap = get_theme_constant(ENGINE_NAME("icon_max_width"));
    return cap > 0 && icon_size.x > real_t(cap) ? icon_size * (real_t(cap) / icon_size.x) : icon_size;
}

Vector2 Button::_get_minimum_size() const {
    Vector2 size;
    if (!face->shown.is_empty()) {
        size = _block()->size;
        if (clip_text) size.x = 0;
    }
    if (icon.is_valid() && !expand_icon) {
        Vector2 picture = _capped_icon_size(icon->get_size());
        if (icon_alignment == HORIZONTAL_ALIGNMENT_CENTER)
            size.x = MAX(size.x, picture.x);
        else
            size.x += picture.x + (text.is_empty() ? 0 : real_t(get_theme_constant(ENGINE_NAME("h_separation"))));
        size.y = MAX(size.y, picture.y);
    }
    return size + get_theme_stylebox(ENGINE_NAME("normal"))->get_minimum_size();
}

void Button::_draw_face() {
    struct Look {
        const StringName &box, &font_color;
    };
    const Look LOOKS[] = {
        {ENGINE_NAME("normal"), has_focus() ? ENGINE_NAME("font_focus_color") : ENGINE_NAME("font_color")},
        {ENGINE_NAME("pressed"), ENGINE_NAME("font_pressed_color")},
        {ENGINE_NAME("hover"), ENGINE_NAME("font_hover_color")},
        {ENGINE_NAME("disabled"), ENGINE_NAME("font_disabled_color")},
    };
    const Look &look = LOOKS[_get_draw_mode()];
    Ref<StyleBox> box = get_theme_stylebox(look.box);
    draw_style_box(box, _get_rect());
    if (has_focus()) _draw_box(ENGINE_NAME("focus"));

    Rect2 area(box->get_offset(), get_size() - box->get_minimum_size());
    bool has_text = !face->shown.is_empty();
    Vector2 picture = icon.is_valid() ? icon->get_size() : Vector2();
    HorizontalAlignment side = _seen_alignment(icon_alignment);
    real_t separation =
        has_text && side != HORIZONTAL_ALIGNMENT_CENTER ? real_t(get_theme_constant(ENGINE_NAME("h_separation"))) : 0;
    if (expand_icon && picture.x > 0 && picture.y > 0) {
        bool beside_text = has_text && !clip_text && side != HORIZONTAL_ALIGNMENT_CENTER;
        real_t room = area.size.x - separation - (beside_text ? _block()->size.x : 0);
        picture = picture * MAX(MIN(area.size.y / picture.y, room / picture.x), 0);
        // Leaves the icon out if a long text squeezes it to a speck.
        if (beside_text && picture.y * 2 < real_t(get_theme_font_size(ENGINE_NAME("font_size")))) picture = Vector2();
    }
    if (picture.x > 0 && picture.y > 0) {
        picture = _capped_icon_size(picture);
        constexpr real_t SHARE[] = {0, 0.5f, 1, 0}; // by alignment: how much of the free width lies before the icon
        Vector2 place = area.position + (area.size - picture) * Vector2(SHARE[side], 0.5f);
        bool disabled = _get_draw_mode() == DRAW_DISABLED;
        draw_texture_rect(icon, Rect2(place.floor(), picture), false, Color(1, 1, 1, disabled ? 0.4f : 1));
        if (side != HORIZONTAL_ALIGNMENT_CENTER) {
            area.size.x -= picture.x + separation;
            if (side != HORIZONTAL_ALIGNMENT_RIGHT) area.position.x += picture.x + separation;
        }
    }
    if (!has_text) return;

    const std::shared_ptr<const engine::TextBlock> &block = _block(clip_text ? MAX(area.size.x, 1) : 0);
    Vector2 place = area.position;
    constexpr real_t SHARE[] = {0, 0.5f, 1, 0};
    if (!clip_text) place.x += (area.size.x - block->size.x) * SHARE[_seen_alignment(alignment)];
    place.y += (area.size.y - block->size.y) / 2;
    place = place.floor();
    int outline = get_theme_constant(ENGINE_NAME("outline_size"));
    if (outline > 0) _draw_text(block, place, get_theme_color(ENGINE_NAME("font_outline_color")), outline);
    _draw_text(block, place, get_theme_color(look.font_color));
}

} // namespace godot
