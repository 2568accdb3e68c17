#include "src/game/hud.h"

#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/viewport.hpp>

// Some systems never tell the height.
static bool kb_reported = false;

float Hud::keyboard_lift(Node *node) {
    DisplayServer *display = DisplayServer::get_singleton();
    if (!display->has_feature(DisplayServer::FEATURE_VIRTUAL_KEYBOARD)) return 0;
    const Viewport *viewport = node->get_viewport();
    if (!Object::cast_to<LineEdit>(viewport->gui_get_focus_owner())) return 0;
    const float room = viewport->get_visible_rect().size.y;
    const int pixels = display->virtual_keyboard_get_height();
    if (pixels <= 0) return kb_reported ? 0 : .42f * room;
    kb_reported = true;
    return room * float(pixels) / float(MAX(display->window_get_size().y, 1));
}
