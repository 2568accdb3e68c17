#include "src/game/callable_helpers.h"
#include "src/game/hud.h"
#include "src/game/presses.h"
#include "src/game/team_ui.h"

#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/viewport.hpp>

// Whether the system has ever reported the on-screen keyboard's height. Some never do: then the height is estimated.
static bool kb_reported = false;

static float covered_by_keyboard(const Node *node) {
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

// How far cards are raised above the on-screen keyboard. Pressing a button takes the focus from the text field, so the
// height is kept until the finger is up: otherwise the button would slip away from under it.
float Hud::keyboard_lift(Node *node) {
    static float lift = 0;
    if (!Input::get_singleton()->is_mouse_button_pressed(MOUSE_BUTTON_LEFT)) lift = covered_by_keyboard(node);
    return lift;
}

// The child of the overlay that holds this control, or null.
static Control *card_of(Control *control, const Control *overlay) {
    while (control && control->get_parent() != overlay) control = Object::cast_to<Control>(control->get_parent());
    return control;
}

void Hud::_keyboard_fit() {
    const bool chat_lifts_itself = team_ui && team_ui->chat_open;
    const float lift = chat_lifts_itself ? 0 : keyboard_lift(this);
    if (lift <= 0 && kb_height <= 0) return;

    Control *field = get_viewport()->gui_get_focus_owner();
    Control *card = lift > 0 ? card_of(field, overlay) : nullptr;
    Control *lifted = Object::cast_to<Control>(ObjectDB::get_instance(kb_target));
    if (card && card == lifted && lift == kb_height) return;
    if (lifted) lifted->set_offset(SIDE_BOTTOM, kb_offset);

    kb_target = card ? ObjectID(card->get_instance_id()) : ObjectID();
    kb_height = card ? lift : 0;
    if (!card) return;
    kb_offset = card->get_offset(SIDE_BOTTOM);
    card->set_offset(SIDE_BOTTOM, kb_offset - lift);
    _kb_show(field);
}

static void scroll_into_view(Control *control) {
    if (ScrollContainer *list = Presses::list_around(control)) list->ensure_control_visible(control);
}

// Scrolls in the next frame, when the card has its new height.
void Hud::_kb_show(Control *control) {
    get_tree()->connect("process_frame", fn(control, [control] { scroll_into_view(control); }), CONNECT_ONE_SHOT);
}
