#include "engine/core/names.h"

#include <godot_cpp/classes/color_rect.hpp>
#include <godot_cpp/classes/panel.hpp>
#include <godot_cpp/classes/texture_rect.hpp>

namespace godot {

void Panel::_notification(int what) {
    if (what == NOTIFICATION_DRAW) _draw_box(ENGINE_NAME("panel"));
}

void ColorRect::_bind_methods() { BIND_PROPERTY(ColorRect, color); }

void ColorRect::_notification(int what) {
    if (what == NOTIFICATION_DRAW) draw_rect(_get_rect(), color);
}

void ColorRect::set_color(const Color &new_color) {
    if (color == new_color) return;
    color = new_color;
    queue_redraw();
}

TextureRect::TextureRect() { set_mouse_filter(MOUSE_FILTER_PASS); }
TextureRect::~TextureRect() = default;

void TextureRect::_bind_methods() {
    BIND_PROPERTY(TextureRect, texture);
    BIND_PROPERTY(TextureRect, expand_mode);
    BIND_PROPERTY(TextureRect, stretch_mode);
    ClassDB::bind_method(D_METHOD("_texture_changed"), &TextureRect::_texture_changed);
}

void TextureRect::set_texture(const Ref<Texture2D> &new_texture) {
    if (texture == new_texture) return;
    Callable changed(this, ENGINE_NAME("_texture_changed"));
    if (texture.is_valid()) texture->disconnect(ENGINE_NAME("changed"), changed);
    texture = new_texture;
    if (texture.is_valid()) texture->connect(ENGINE_NAME("changed"), changed);
    _texture_changed();
}
Ref<Texture2D> TextureRect::get_texture() const { return texture; }

void TextureRect::_texture_changed() {
    update_minimum_size();
    queue_redraw();
}

void TextureRect::set_expand_mode(ExpandMode mode) {
    if (expand_mode == mode) return;
    expand_mode = mode;
    update_minimum_size();
}
void TextureRect::set_stretch_mode(StretchMode mode) {
    if (stretch_mode == mode) return;
    stretch_mode = mode;
    queue_redraw();
}

Vector2 TextureRect::_get_minimum_size() const {
    return texture.is_valid() && expand_mode == EXPAND_KEEP_SIZE ? texture->get_size() : Vector2();
}

void TextureRect::_notification(int what) {
    if (what != NOTIFICATION_DRAW || texture.is_null()) return;
    Vector2 picture = texture->get_size(), size = get_size();
    if (picture.x <= 0 || picture.y <= 0) return;
    Rect2 place(Vector2(), size);
    if (stretch_mode != STRETCH_SCALE) {
        place.size = picture * MIN(size.x / picture.x, size.y / picture.y);
        if (stretch_mode == STRETCH_KEEP_ASPECT_CENTERED) place.position = (size - place.size) / 2;
    }
    draw_texture_rect(texture, place);
}

} // namespace godot
