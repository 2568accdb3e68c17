#include "engine/core/names.h"
#include "engine/render/text/text.h"

#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/rich_text_label.hpp>
#include <godot_cpp/classes/style_box.hpp>

namespace godot {

struct Label::Lines {
    String shown; // the translated text
    engine::TextLayout layout;
};

Label::Label() : lines(std::make_unique<Lines>()) {
    set_mouse_filter(MOUSE_FILTER_IGNORE);
    set_v_size_flags(SIZE_SHRINK_CENTER);
}
Label::~Label() = default;

void Label::_bind_methods() {
    BIND_PROPERTY(Label, text);
    BIND_PROPERTY(Label, horizontal_alignment);
    BIND_PROPERTY(Label, vertical_alignment);
    BIND_PROPERTY(Label, autowrap_mode);
    BIND_PROPERTY(Label, text_overrun_behavior);
    BIND_PROPERTY(Label, text_direction);
}

void Label::_notification(int what) {
    switch (what) {
    case NOTIFICATION_ENTER_TREE:
    case NOTIFICATION_TRANSLATION_CHANGED: _translate(); break;
    case NOTIFICATION_RESIZED:
        if (autowrap_mode != TextServer::AUTOWRAP_OFF) update_minimum_size(); // the lines and the height may change
        break;
    case NOTIFICATION_DRAW: _draw_lines(); break;
    default: break;
    }
}

void Label::set_text(const String &new_text) {
    if (text == new_text) return;
    text = new_text;
    _translate();
}

void Label::_translate() {
    String shown = atr(text);
    if (lines->shown == shown) return;
    lines->shown = shown;
    _format_changed();
}

void Label::_format_changed() {
    update_minimum_size();
    queue_redraw();
}

void Label::set_horizontal_alignment(HorizontalAlignment alignment) {
    if (horizontal_alignment == alignment) return;
    horizontal_alignment = alignment;
    queue_redraw();
}
void Label::set_vertical_alignment(VerticalAlignment alignment) {
    if (vertical_alignment == alignment) return;
    vertical_alignment = alignment;
    queue_redraw();
}
void Label::set_autowrap_mode(TextServer::AutowrapMode mode) {
    if (autowrap_mode == mode) return;
    autowrap_mode = mode;
    _format_changed();
}
void Label::set_text_overrun_behavior(TextServer::OverrunBehavior behavior) {
    if (overrun_behavior == behavior) return;
    overrun_behavior = behavior;
    _format_changed();
}
void Label::set_text_direction(TextDirection direction) {
    if (text_direction == direction) return;
    text_direction = direction;
    _format_changed();
}

bool Label::_follows_width() const {
    return autowrap_mode != TextServer::AUTOWRAP_OFF || overrun_behavior != TextServer::OVERRUN_NO_TRIMMING;
}

const std::shared_ptr<const engine::TextBlock> &Label::_block() const {
    engine::TextFormat format;
    format.font = get_theme_font(ENGINE_NAME("font"));
    format.size = get_theme_font_size(ENGINE_NAME("font_size"));
    format.alignment = _seen_alignment(horizontal_alignment);
    format.direction = text_direction == TEXT_DIRECTION_INHERITED
                           ? (is_layout_rtl() ? TextServer::DIRECTION_RTL : TextServer::DIRECTION_LTR)
                           : TextServer::Direction(text_direction);
    format.line_spacing = real_t(get_theme_constant(ENGINE_NAME("line_spacing")));
    if (_follows_width()) { // before the first layout, the custom width is used; without one the text isn't wrapped
        real_t margins = get_theme_stylebox(ENGINE_NAME("normal"))->get_minimum_size().x;
        format.width = MAX(MAX(get_size().x, get_custom_minimum_size().x) - margins, 0);
        format.autowrap = autowrap_mode;
        format.overrun = overrun_behavior;
    }
    return lines->layout.get(lines->shown, format);
}

Vector2 Label::_get_minimum_size() const {
    Vector2 size = _block()->size;
    if (_follows_width()) size.x = 0;
    return size + get_theme_stylebox(ENGINE_NAME("normal"))->get_minimum_size();
}

void Label::_draw_lines() {
    Ref<StyleBox> box = get_theme_stylebox(ENGINE_NAME("normal"));
    draw_style_box(box, _get_rect());
    if (lines->shown.is_empty()) return;

    const std::shared_ptr<const engine::TextBlock> &block = _block();
    constexpr real_t SHARE[] = {0, 0.5f, 1, 0}; // share of the free space in front of the text, by alignment
    Vector2 free = get_size() - box->get_minimum_size() - block->size;
    Vector2 place = box->get_offset();
    if (!_follows_width()) place.x += free.x * SHARE[_seen_alignment(horizontal_alignment)];
    place.y += free.y * SHARE[vertical_alignment];
    place = place.floor();

    Color shadow = get_theme_color(ENGINE_NAME("font_shadow_color"));
    if (shadow.a > 0) {
        Vector2 offset(real_t(get_theme_constant(ENGINE_NAME("shadow_offset_x"))),
                       real_t(get_theme_constant(ENGINE_NAME("shadow_offset_y"))));
        _draw_text(block, place + offset, shadow);
    }
    int outline = get_theme_constant(ENGINE_NAME("outline_size"));
    if (outline > 0) _draw_text(block, place, get_theme_color(ENGINE_NAME("font_outline_color")), outline);
    _draw_text(block, place, get_theme_color(ENGINE_NAME("font_color")));
}

} // namespace godot
