#include "src/game/hud.h"
#include "src/game/joystick.h"
#include "src/game/mini_map.h"
#include "src/game/truck_depot.h"
#include "src/game/world.h"

#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>

static constexpr float WHEEL_STEP = 60;
static constexpr float DRAG_FROM = 14; // a shorter movement is a tap
static constexpr float DOUBLE_TAP_S = 0.4f;
static constexpr float HOLD_AFTER_DRAG_S = 3, HOLD_AFTER_SIGN_S = 4;
static constexpr float CHIP_REACH = 6, SIGN_REACH = 6, CARD_REACH = 2; // taps count this far outside the edges
static constexpr float STOP_REACH = 26;                                // taps count this far from a stop's middle

// Mouse clicks also arrive as touches.
void MiniMap::_gui_input(const Ref<InputEvent> &event) {
    if (const auto *touch = Object::cast_to<InputEventScreenTouch>(event.ptr())) {
        _touched(touch->get_index(), touch->is_pressed(), touch->get_position());
        accept_event();
    } else if (const auto *drag = Object::cast_to<InputEventScreenDrag>(event.ptr())) {
        if (drag->get_index() != _touch) return;
        _drag_to(drag->get_position());
        accept_event();
    } else if (const auto *mouse = Object::cast_to<InputEventMouseButton>(event.ptr())) {
        const MouseButton button = mouse->get_button_index();
        if (!mouse->is_pressed() || (button != MOUSE_BUTTON_WHEEL_UP && button != MOUSE_BUTTON_WHEEL_DOWN)) return;
        _scroll_by_hand(_scroll + (button == MOUSE_BUTTON_WHEEL_UP ? -WHEEL_STEP : WHEEL_STEP), HOLD_AFTER_DRAG_S);
        accept_event();
    }
}

void MiniMap::_touched(int finger, bool pressed, const Vector2 &at) {
    // The same finger can come down twice if its release was lost with the window's focus.
    if (pressed && (_touch < 0 || _touch == finger)) {
        _touch = finger;
        _press_pos = at;
        _press_scroll = _scroll;
        _dragged = false;
    } else if (!pressed && finger == _touch) {
        _touch = -1;
        if (!_dragged && !world->hud->joystick->pinched) _tap(at);
    }
}

void MiniMap::_drag_to(const Vector2 &at) {
    const Vector2 way = at - _press_pos;
    _dragged |= way.length() > DRAG_FROM;
    if (_dragged && !_showing_map()) _scroll_by_hand(_press_scroll - way.x, HOLD_AFTER_DRAG_S);
}

void MiniMap::_scroll_by_hand(float to, float hold_s) {
    _scroll = std::clamp(to, 0.f, _max_scroll());
    _hold = hold_s;
    queue_redraw();
}

void MiniMap::_tap(const Vector2 &at) {
    const bool again = _tapped_t < DOUBLE_TAP_S && at.distance_to(_tapped_at) < STOP_REACH;
    _tapped_t = 0;
    _tapped_at = at;
    const float page = COLUMN * std::floor((get_size().x - GAP - 2 * SIGN_SIZE().x) / COLUMN);
    for (const Edge edge : {WEST, EAST})
        if (!_showing_map() && _more(edge) && _sign_rect(edge).grow(SIGN_REACH).has_point(at))
            return _scroll_by_hand(_scroll + (edge == WEST ? -page : page), HOLD_AFTER_SIGN_S);
    if (again) return; // the first tap has moved the cards, or turned the last page: something else is here now
    if (_has_chip() && _chip_rect().grow(CHIP_REACH).has_point(at)) {
        _chip_map = !_chip_map;
        return queue_redraw();
    }
    if (_showing_map()) return _tap_map(at);
    for (const Stop &stop : _stops())
        if (stop.at.distance_to(at) < STOP_REACH) return world->travel_to_point(stop.depot->zone->pos, "TRADER TRUCK");
    for (int area = 0; area < _area_count(); area++)
        if (_card(area).grow(CARD_REACH).has_point(at)) return world->travel_to(_area_id(area));
}
