#include "src/game/presses.h"

#include "src/game/callable_helpers.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/time.hpp>

#include <algorithm>
#include <functional>

static constexpr uint64_t LOOK_EVERY_MS = 50;
static constexpr uint64_t SEEN_AFTER_MS = 450; // half a second, with the time until the first look
static constexpr int ROW_DEPTH = 3;            // of the boxes within a row, and of those around its button
static const char *const TOLD_APART = "told_apart_by";

Presses *Presses::inst = nullptr;

Presses::Presses() {
    set_process_mode(PROCESS_MODE_ALWAYS); // the pause card has buttons, too
    inst = this;
}

Presses::~Presses() {
    if (inst == this) inst = nullptr;
}

void Presses::_ready() {
    get_tree()->connect("node_added", fn_args(this, [](const Variant **node, int) {
                            if (BaseButton *button = vcast<BaseButton>(*node[0])) watch(button);
                            return Variant();
                        }));
}

// Buttons in a list stay deaf to the event instead of taking it, so that the list can be dragged by them.
static void turn_deaf(BaseButton *button) {
    button->set_disabled(true);
    button->call_deferred("set_disabled", false);
}

void Presses::watch(Control *control, const Callable &on_input) {
    if (inst && !inst->watched.insert(control->get_instance_id()).second) return;
    control->connect("gui_input", fn_args(control, [control, on_input](const Variant **event, int) {
                         if (!inst || !inst->_refuses(control, vcast<InputEvent>(*event[0]))) {
                             if (on_input.is_valid()) on_input.call(*event[0]);
                         } else if (BaseButton *button = Object::cast_to<BaseButton>(control)) {
                             turn_deaf(button);
                         } else {
                             control->accept_event();
                         }
                         return Variant();
                     }));
}

void Presses::tell_apart(Control *control, const Variant &by) { control->set_meta(TOLD_APART, by); }

// ---- What a button says

static bool is_digit(char32_t letter) { return letter >= U'0' && letter <= U'9'; }

static void read(uint32_t &words, const String &text, bool with_numbers) {
    for (int64_t i = 0; i < text.length(); i++)
        if (const char32_t letter = text[i]; with_numbers || !is_digit(letter))
            words = (words ^ uint32_t(letter)) * 16777619;
}

// The texts in a box, but not those of other buttons, nor of a list.
static void each_label(const Node *box, int depth, const std::function<void(const String &)> &tell) {
    for (int i = 0; i < box->get_child_count(); i++) {
        const Node *child = box->get_child(i);
        if (const auto *label = Object::cast_to<Label>(child))
            tell(label->get_text());
        else if (depth > 1 && !Object::cast_to<BaseButton>(child) && !Object::cast_to<ScrollContainer>(child))
            each_label(child, depth - 1, tell);
    }
}

static int count_letters(const String &text) {
    int letters = 0;
    for (int64_t i = 0; i < text.length(); i++) letters += !is_digit(text[i]);
    return letters;
}

// The first text that is more than an initial or a number. What follows it may change as the farm works.
static String title_of(const Node *row) {
    String title;
    each_label(row, ROW_DEPTH, [&](const String &text) {
        if (title.is_empty() && count_letters(text) > 1) title = text;
    });
    return title;
}

static void read_mark(uint32_t &words, const Node *node) {
    if (node->has_meta(TOLD_APART)) read(words, node->get_meta(TOLD_APART).stringify(), true);
}

static uint32_t words_of(const Control *control) {
    const auto *button = Object::cast_to<Button>(control);
    if (!button) return uint32_t(control->get_instance_id());
    uint32_t words = 0;
    read_mark(words, button);
    read(words, button->get_text(), button->get_text().contains("$"));
    each_label(button, ROW_DEPTH, [&](const String &text) { read(words, text, false); });
    String title;
    const Node *box = button->get_parent();
    for (int i = 0; i < ROW_DEPTH && title.is_empty() && Object::cast_to<Container>(box); i++) {
        read_mark(words, box);
        title = title_of(box);
        box = box->get_parent();
    }
    read(words, title, false);
    return words;
}

// ---- What there is to see

ScrollContainer *Presses::list_around(Node *node) {
    while (node && !Object::cast_to<ScrollContainer>(node)) node = node->get_parent();
    return Object::cast_to<ScrollContainer>(node);
}

Presses::Sight Presses::sight_of(const Control *control) {
    Sight sight;
    sight.control = control->get_instance_id();
    sight.words = words_of(control);
    sight.place = sight.open = control->get_global_rect();
    const ScrollContainer *list = list_around(control->get_parent());
    const auto *content = list ? Object::cast_to<Control>(list->get_child(0)) : nullptr;
    if (!content) return sight;
    sight.open = sight.place.intersection(list->get_global_rect());
    sight.in_list = Rect2(sight.place.position - content->get_global_position(), sight.place.size);
    sight.list_size = content->get_size();
    return sight;
}

// Scrolling takes it along. But when the list grows or shrinks, other rows come to lie under the finger.
bool Presses::Sight::is_same(const Sight &other) const {
    if (words != other.words) return false;
    return place.intersects(other.place) ||
           (list_size != Vector2() && list_size == other.list_size && in_list.intersects(other.in_list));
}

bool Presses::Sight::has_scrolled(const Sight &before) const {
    const Vector2 way = (place.position - in_list.position) - (before.place.position - before.in_list.position);
    return list_size != Vector2() && !way.is_zero_approx();
}

// It may have been away for a moment, as when its card is filled anew and comes in again.
const Presses::Sight *Presses::_find(const Sight &seen_now) const {
    for (const Sight &sight : sights)
        if (sight.is_same(seen_now)) return &sight;
    return nullptr;
}

void Presses::_process(double) {
    now_ms = Time::get_singleton()->get_ticks_msec();
    for (Sight &sight : sights)
        if (!sight.since_ms) sight.since_ms = now_ms; // only now it has been drawn
    if (now_ms - look_ms < LOOK_EVERY_MS) return;
    _look();
    look_before_ms = std::exchange(look_ms, now_ms);
    std::erase_if(sights, [this](const Sight &sight) {
        return now_ms - sight.last_ms > SEEN_AFTER_MS && sight.last_ms < look_before_ms;
    });
}

void Presses::_look() {
    std::erase_if(watched, [this](uint64_t id) {
        const auto *control = Object::cast_to<Control>(ObjectDB::get_instance(id));
        if (!control) return true;
        if (!control->is_visible_in_tree()) return false;
        Sight now = sight_of(control);
        const Sight *before = _find(now);
        now.since_ms = before ? before->since_ms : 0;
        now.last_ms = now_ms;
        now.moves = before && now.has_scrolled(*before);
        if (before)
            sights[size_t(before - sights.data())] = now;
        else
            sights.push_back(now);
        return false;
    });
}

// ---- The press

static bool is_going(const Node *node) {
    while (node && !node->is_queued_for_deletion()) node = node->get_parent();
    return node;
}

static bool is_there(uint64_t id) {
    const auto *control = Object::cast_to<Control>(ObjectDB::get_instance(id));
    return control && control->is_visible_in_tree() && !is_going(control);
}

bool Presses::_counts(const Control *control, const Vector2 &at) const {
    if (is_going(control)) return false;
    const Sight now = sight_of(control), *before = _find(now);
    if (!before || !before->since_ms || now_ms - before->since_ms < SEEN_AFTER_MS) return false;
    if (before->moves || now.has_scrolled(*before)) return false;
    // It was there, but something else lay over it until a moment ago.
    return std::ranges::none_of(sights, [&](const Sight &other) {
        return other.open.has_point(at) && !is_there(other.control) && !other.is_same(now);
    });
}

bool Presses::would_count(const Control *control) {
    return !inst || inst->_counts(control, control->get_global_rect().get_center());
}

// Those that a button answers to.
static bool is_finger_or_key(const InputEvent *event) {
    if (const auto *key = Object::cast_to<InputEventKey>(event)) {
        const Key code = key->get_keycode();
        return !key->is_echo() && (code == KEY_ENTER || code == KEY_KP_ENTER || code == KEY_SPACE);
    }
    const auto *mouse = Object::cast_to<InputEventMouseButton>(event);
    return mouse ? mouse->get_button_index() == MOUSE_BUTTON_LEFT
                 : Object::cast_to<InputEventScreenTouch>(event) != nullptr;
}

static Vector2 point_of(const Control *control, const InputEvent *event) {
    const auto *mouse = Object::cast_to<InputEventMouseButton>(event);
    const auto *touch = Object::cast_to<InputEventScreenTouch>(event);
    if (!mouse && !touch) return control->get_global_rect().get_center();
    return control->get_global_transform().xform(mouse ? mouse->get_position() : touch->get_position());
}

bool Presses::_refuses(Control *control, const InputEvent *event) {
    const auto *button = Object::cast_to<BaseButton>(control);
    if (!is_finger_or_key(event) || (button && button->is_disabled())) return false;
    const uint64_t id = control->get_instance_id();
    const uint32_t words = words_of(control);
    if (!event->is_pressed()) return held == id && held_words != words; // it says something else by now
    if (!_counts(control, point_of(control, event))) return true;
    held = id;
    held_words = words;
    return false;
}
