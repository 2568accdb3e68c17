#include "src/game/hud/kit/boxes.h"

HBoxContainer *hbox(int separation) {
    HBoxContainer *row = untouchable<HBoxContainer>();
    row->add_theme_constant_override("separation", separation);
    return row;
}

VBoxContainer *vbox(int separation) {
    VBoxContainer *column = untouchable<VBoxContainer>();
    column->add_theme_constant_override("separation", separation);
    return column;
}

PanelContainer *plate(const Ref<StyleBox> &style) {
    PanelContainer *made = untouchable<PanelContainer>();
    made->add_theme_stylebox_override("panel", style);
    return made;
}

TextureRect *picture_box(const Ref<Texture2D> &texture, const Vector2 &size) {
    TextureRect *picture = untouchable<TextureRect>();
    picture->set_texture(texture);
    picture->set_expand_mode(TextureRect::EXPAND_IGNORE_SIZE);
    picture->set_stretch_mode(TextureRect::STRETCH_KEEP_ASPECT_CENTERED);
    picture->set_custom_minimum_size(size);
    picture->set_v_size_flags(Control::SIZE_SHRINK_CENTER);
    return picture;
}

Ref<StyleBoxFlat> with_margins(const Ref<StyleBoxFlat> &style, float left, float right, float top, float bottom) {
    style->set_content_margin(SIDE_LEFT, left);
    style->set_content_margin(SIDE_RIGHT, right);
    style->set_content_margin(SIDE_TOP, top);
    style->set_content_margin(SIDE_BOTTOM, bottom);
    return style;
}

HorizontalAlignment reading_start() { return Lang::arabic() ? HORIZONTAL_ALIGNMENT_RIGHT : HORIZONTAL_ALIGNMENT_LEFT; }

void mirror_in_arabic(Control *row) {
    if (!Lang::arabic()) return;
    for (int i = 1; i < row->get_child_count(); i++) row->move_child(row->get_child(i), 0);
}

Label *ready_label(const String &text, int size, const Color &color) {
    Label *label = UI::label(text, size, color);
    label->set_auto_translate(false);
    label->set_horizontal_alignment(reading_start());
    return label;
}

void wrap_text(Label *label, float min_width) {
    label->set_autowrap_mode(TextServer::AUTOWRAP_WORD_SMART);
    label->set_custom_minimum_size(Vector2(min_width, 0));
    label->set_h_size_flags(Control::SIZE_EXPAND_FILL);
}
