#include "src/game/team/team_ui/pieces.h"

#include "src/game/hud/kit/boxes.h"

#include <godot_cpp/classes/line_edit.hpp>

static constexpr int ROUND = 44;

const Color &team::ACCENT() {
    static const Color color("3949ab");
    return color;
}

const Color &team::TALK_RING() {
    static const Color color("c5f542");
    return color;
}

const Color &team::BADGE() {
    static const Color color("e53935");
    return color;
}

const Color &team::CHAT_MIC() {
    static const Color color("00897b");
    return color;
}

Button *team::round_button(const String &icon, const Color &fill, float size) {
    Button *button = middle(UI::button("", fill, 26, Vector2(size, size)));
    button->set_name(icon);
    button->set_focus_mode(Control::FOCUS_NONE); // the text field beside it keeps the keyboard
    paint_round(button, fill, false);
    const float inset = size / 4;
    fill_parent(put(button, picture_box(UI::icon(icon), Vector2())), inset, inset - 2, inset + 2);
    return button;
}

void team::paint_round(Button *button, const Color &fill, bool with_ring) {
    const int edge = with_ring ? 5 : 4;
    const Ref<StyleBoxFlat> raised = UI::flat(fill, ROUND, with_ring ? TALK_RING() : fill.darkened(0.3f), edge, 4);
    if (!with_ring) raised->set_border_width(SIDE_BOTTOM, 9);
    set_styles(button, {"normal", "hover"}, raised);
    set_styles(button, {"pressed"},
               UI::flat(fill.darkened(0.12f), ROUND, with_ring ? TALK_RING() : fill.darkened(0.35f), edge));
}

void team::paint_side(Button *button, const Color &fill, bool with_ring) {
    set_styles(button, {"normal", "hover", "pressed"},
               UI::flat(fill, int(SIDE_BUTTON / 2), with_ring ? TALK_RING() : C_WHITE, with_ring ? 5 : 3, 4));
}

void team::dress_field(LineEdit *field, int radius, float margin) {
    set_styles(field, {"normal"}, padded(UI::flat(C_WHITE, radius, Color("c8b893"), 4), margin, 8, 8));
    set_styles(field, {"focus"}, padded(UI::flat(C_WHITE, radius, ACCENT(), 5), margin, 8, 8));
}
