/*
 * Sends made-up mouse, touch and key events to real controls and asks what they cause.
 * ask_controls() goes through taps, interrupted presses, tooltips, focus, a scrolling list and a
 * slider, ask_typing() through a line of text. The controls report their signals to happened(),
 * and a question about events takes what has gathered since the one before. Much of a topic is one
 * chain, in which a question starts from the state that earlier ones left: focus, a held button, a
 * value. Moving or dropping a step can change the answers after it.
 */
#include "src/exists.h"
#include "tests/engine/answers/ask.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/h_slider.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/panel.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/v_box_container.hpp>
#include <godot_cpp/classes/viewport.hpp>

template <typename T> static void send(const Ref<T> &event) { Input::get_singleton()->parse_input_event(event); }

// Moves the pointer there first, so a release elsewhere is preceded by a move. With down false and
// nothing held, it serves to bring the pointer to a place.
static void press(const Vector2 &at, bool down, MouseButton button = MOUSE_BUTTON_LEFT) {
    Ref<InputEventMouseMotion> motion;
    motion.instantiate();
    motion->set_position(at);
    motion->set_global_position(at);
    send(motion);
    Ref<InputEventMouseButton> event;
    event.instantiate();
    event->set_position(at);
    event->set_global_position(at);
    event->set_button_index(button);
    event->set_pressed(down);
    send(event);
}
// Place and way are given separately and need not agree, which lets a question tell apart what the
// engine goes by.
static void slide(const Vector2 &to, const Vector2 &way) {
    Ref<InputEventMouseMotion> motion;
    motion.instantiate();
    motion->set_position(to);
    motion->set_global_position(to);
    motion->set_relative(way);
    motion->set_button_mask(MOUSE_BUTTON_MASK_LEFT);
    send(motion);
}
static void tap(const Vector2 &at, MouseButton button = MOUSE_BUTTON_LEFT) {
    press(at, true, button);
    press(at, false, button);
}
static void touch(const Vector2 &at) {
    for (bool down : {true, false}) {
        Ref<InputEventScreenTouch> event;
        event.instantiate();
        event->set_position(at);
        event->set_pressed(down);
        send(event);
    }
}
static void type(Key key, char32_t letter = 0) {
    for (bool down : {true, false}) {
        Ref<InputEventKey> event;
        event.instantiate();
        event->set_keycode(key);
        event->set_pressed(down);
        event->set_unicode(down ? letter : 0);
        send(event);
    }
}
static void type(const char *letters) {
    for (; *letters; letters++) type(Key(*letters), char32_t(*letters));
}

static Button *add_button(Control *screen, const char *name, const Rect2 &place) {
    Button *button = add<Button>(screen);
    button->set_position(place.position);
    button->set_size(place.size);
    button->connect("pressed", fn(button, [=] { happened(name); }));
    return button;
}

Questions ask_controls(Node *here) {
    Control *screen = add<Control>(here);
    screen->set_size(Vector2(1000, 600));
    Button *coop = add_button(screen, "coop", Rect2(0, 0, 200, 200));
    // Added later, barn lies over coop where they overlap, from x 100 to 200. So (50, 50) is on
    // coop alone and (150, 50) on both.
    Button *barn = add_button(screen, "barn", Rect2(100, 0, 200, 200));
    const Vector2 on_coop(50, 50), on_both(150, 50), nowhere(500, 500);
    const Viewport *view = here->get_viewport();
    co_await frames(1);

    about("Taps");
    // The source text of the steps becomes the question, so a change here needs a new record.
    // Steps that are not to be part of a question stand on lines of their own.
    ASK_FRAMES(1, tap(on_coop));
    ASK_FRAMES(1, tap(on_both));
    ASK_FRAMES(1, barn->set_mouse_filter(Control::MOUSE_FILTER_IGNORE), tap(on_both));
    barn->set_mouse_filter(Control::MOUSE_FILTER_STOP);
    ASK_FRAMES(1, tap(on_coop, MOUSE_BUTTON_RIGHT));
    ASK_FRAMES(1, touch(on_coop));
    ASK(view->gui_get_hovered_control() == coop);

    about("A press that ends elsewhere, or on something else");
    ASK_FRAMES(1, press(on_coop, true), press(nowhere, false));
    ASK_FRAMES(1, press(on_coop, true), coop->set_disabled(true));
    ASK_FRAMES(1, press(on_coop, false));
    ASK_FRAMES(1, tap(on_coop));
    ASK_FRAMES(1, coop->set_disabled(false), press(on_coop, true));
    ASK_FRAMES(1, coop->hide(), press(on_coop, false), coop->show());
    ASK_FRAMES(1, press(on_coop, true));
    Panel *cover = add<Panel>(screen);
    cover->set_size(Vector2(1000, 600));
    ASK_FRAMES(1, press(on_coop, false));
    ASK_FRAMES(1, tap(on_coop));
    ASK_FRAMES(1, cover->set_mouse_filter(Control::MOUSE_FILTER_PASS), tap(on_coop));
    memdelete(cover);

    about("What a click causes, and what comes after it");
    const Witness *witness = Witness::make("witness", here);
    events();
    // The witness keeps the id of the event and no reference, so it does not prolong the event's
    // life. Asked in the press and again at process_frame, the id shows whether the click is still
    // being handled.
    const auto tell = [=] { happened(exists(witness->event) ? "during a click" : "by itself"); };
    coop->connect("pressed", fn(coop, tell), Object::CONNECT_ONE_SHOT);
    here->get_tree()->connect("process_frame", fn(coop, tell), Object::CONNECT_ONE_SHOT);
    ASK_FRAMES(1, tap(on_coop));

    about("A tooltip");
    // At the test's 60 frames a second, 40 frames last .67 s, more than Godot's default tooltip
    // delay of .5 s. The move away makes the pointer come to the button anew.
    ASK_FRAMES(40, coop->set_tooltip_text("COOP"), press(nowhere, false), press(on_coop, false));
    ASK(coop->get_child_count());
    ASK_FRAMES(5, tap(on_coop));
    ASK(coop->get_child_count());

    about("Keys and focus");
    // The inner parentheses make one expression, of which the last value is shown; without them
    // shown() would get two arguments.
    ASK((coop->grab_focus(), coop->has_focus()));
    ASK_FRAMES(1, type(KEY_ENTER));
    ASK_FRAMES(1, type(KEY_SPACE));
    ASK_FRAMES(1, type(KEY_TAB));
    ASK(barn->has_focus());
    coop->grab_focus();
    ASK((coop->hide(), view->gui_get_focus_owner() == nullptr));
    ASK((coop->show(), coop->has_focus()));
    ASK((barn->set_focus_mode(Control::FOCUS_NONE), barn->grab_focus(), barn->has_focus()));
    ASK((coop->grab_focus(), coop->set_disabled(true), coop->has_focus()));
    ASK_FRAMES(1, type(KEY_ENTER));
    ASK_FRAMES(1, tap(nowhere));
    ASK(coop->has_focus());
    ASK((screen->remove_child(coop), view->gui_get_focus_owner() == nullptr));
    // No longer a child of the screen, coop is not deleted along with it below.
    memdelete(coop);

    about("A list");
    ScrollContainer *list = add<ScrollContainer>(screen);
    list->set_size(Vector2(90, 200));
    VBoxContainer *rows = add<VBoxContainer>(list);
    for (int i = 0; i < 50; i++) {
        // The place is empty because the box arranges its rows; the minimum size makes them 40
        // high, so 50 rows far exceed the list's 200.
        Button *row = add_button(rows, "row", Rect2());
        row->set_custom_minimum_size(Vector2(80, 40));
        row->set_mouse_filter(Control::MOUSE_FILTER_PASS);
    }
    co_await frames(1);
    const Vector2 on_row(50, 20), up(0, -1);
    ASK_FRAMES(1, tap(on_row));
    ASK_FRAMES(1, press(on_row, true), slide(on_row + up, up), press(on_row, false));
    ASK(list->get_v_scroll());
    // The pointer ends 9 pixels away while the motion claims 1.
    ASK_FRAMES(1, press(on_row, true), slide(on_row + 9 * up, up), press(on_row, false));
    ASK(list->get_v_scroll());
    press(on_row, true);
    for (int i = 0; i < 5; i++) {
        // The five motions add up to 150 pixels though the pointer's place stays the same. What
        // they and the release cause is part of the next answer.
        slide(on_row, 30 * up);
        co_await frames(1);
    }
    press(on_row, false);
    co_await frames(2);
    ASK_FRAMES(1, tap(on_row));
    memdelete(list);

    about("A slider");
    HSlider *slider = add<HSlider>(screen);
    slider->set_position(Vector2(0, 300));
    slider->set_size(Vector2(400, 40));
    slider->set_max(10);
    slider->connect("value_changed", fn(slider, [=] { happened(String::num(slider->get_value())); }));
    // Each step meets the limits left by the lines before: 99 is above the maximum of 10, and the
    // maximum then drops to 5 under whatever value that left.
    ASK_EVENTS(slider->set_value(4.4));
    ASK_EVENTS(slider->set_value(99));
    ASK_EVENTS(slider->set_max(5));
    ASK_EVENTS(slider->set_min(3), slider->set_value(0));
    ASK_EVENTS(slider->set_step(0), slider->set_value(4.4));
    ASK_EVENTS(slider->set_step(1));
    ASK_EVENTS(slider->set_min(0), slider->set_value(2));
    const Vector2 at_right(399, 320);
    ASK_FRAMES(1, tap(at_right));
    ASK_FRAMES(1, tap(at_right, MOUSE_BUTTON_WHEEL_DOWN));
    ASK_FRAMES(1, slider->set_scrollable(false), tap(at_right, MOUSE_BUTTON_WHEEL_DOWN));
    memdelete(screen);
}

Questions ask_typing(Node *here) {
    Control *screen = add<Control>(here);
    LineEdit *line = add<LineEdit>(screen);
    line->set_size(Vector2(400, 60));
    // Both signals give their name and text, so an answer also shows their order.
    for (const char *signal : {"text_changed", "text_submitted"})
        line->connect(signal, fn_text(line, [=](const String &text) { happened(String(signal) + " " + text); }));
    const Vector2 on_line(390, 30), nowhere(500, 500);
    co_await frames(1);
    ASK_FRAMES(1, type("a"));
    ASK_FRAMES(1, line->grab_focus(), type("b"));
    ASK_FRAMES(1, line->set_text(""), tap(on_line), type("B"));
    ASK(line->get_caret_column());
    ASK_FRAMES(1, type(KEY_BACKSPACE), type(KEY_HOME), type(KEY_DELETE));
    ASK_FRAMES(1, line->set_text("ANNIE"));
    ASK(line->get_caret_column());
    // ANNIE has 5 letters, so a limit of 6 leaves room for one of the three typed.
    ASK_FRAMES(1, line->set_max_length(6), type(KEY_END), type("123"));
    ASK((line->set_max_length(3), line->get_text()));
    ASK((line->set_text("LONGER"), line->get_text()));
    ASK_FRAMES(1, type(KEY_ENTER), type("x"));
    line->set_keep_editing_on_text_submit(true);
    ASK_FRAMES(1, line->set_text(""), line->edit(), type(KEY_ENTER), type("y"));
    ASK_FRAMES(1, line->edit(), tap(nowhere), type("x"));
    ASK_FRAMES(1, line->edit(), line->hide(), type("x"));
    ASK((line->show(), line->has_focus()));
    ASK((line->set_text("a\nb"), line->get_text()));
    memdelete(screen);
}
