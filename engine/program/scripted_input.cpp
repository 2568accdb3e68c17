#include "engine/program/scripted_input.h"

#include "engine/program/keys.h"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

#include <algorithm>
#include <fstream>
#include <sstream>

namespace engine {

using namespace godot;

namespace {

constexpr int TAP_FRAMES = 2; // from press to release

void send(const Ref<InputEvent> &event) { Input::get_singleton()->parse_input_event(event); }

void send_button(MouseButton index, const Vector2 &at, bool pressed) {
    Ref<InputEventMouseButton> button(memnew(InputEventMouseButton));
    button->set_button_index(index);
    button->set_position(at);
    button->set_global_position(at);
    button->set_pressed(pressed);
    button->set_button_mask(pressed && index == MOUSE_BUTTON_LEFT ? MOUSE_BUTTON_MASK_LEFT : 0);
    send(button);
}

void send_finger(const Vector2 &at, bool pressed) {
    Ref<InputEventScreenTouch> touch(memnew(InputEventScreenTouch));
    touch->set_position(at);
    touch->set_pressed(pressed);
    send(touch);
}

void send_key(Key code, int64_t unicode, bool pressed) {
    Ref<InputEventKey> key(memnew(InputEventKey));
    key->set_keycode(code);
    key->set_physical_keycode(code);
    key->set_unicode(unicode);
    key->set_pressed(pressed);
    send(key);
}

} // namespace

bool ScriptedInput::parse_line(const std::string &line, std::string &problem) {
    std::istringstream words(line);
    Action action{};
    std::string name;
    problem = "it begins with the number of a frame and an action";
    if (!(words >> action.frame >> name) || action.frame < 1) return false;
    auto read_point = [&](Vector2 &point) { return bool(words >> point.x >> point.y); };
    auto add = [&](Action::Kind kind, int64_t frame) {
        action.kind = kind;
        action.frame = frame;
        actions.push_back(action);
    };
    const int64_t frame = action.frame;
    if (name == "tap") {
        problem = "tap X Y";
        if (!read_point(action.from)) return false;
        add(Action::PRESS, frame);
        add(Action::RELEASE, frame + TAP_FRAMES);
    } else if (name == "touch") {
        problem = "touch X Y";
        if (!read_point(action.from)) return false;
        action.down = true;
        add(Action::FINGER, frame);
        action.down = false;
        add(Action::FINGER, frame + TAP_FRAMES);
    } else if (name == "drag") {
        problem = "drag X Y X2 Y2 SECONDS";
        if (!read_point(action.from) || !read_point(action.to) || !(words >> action.seconds)) return false;
        add(Action::DRAG, frame);
    } else if (name == "move") {
        problem = "move X Y";
        if (!read_point(action.from)) return false;
        add(Action::MOVE, frame);
    } else if (name == "wheel") {
        problem = "wheel X Y up|down";
        std::string way;
        if (!read_point(action.from) || !(words >> way) || (way != "up" && way != "down")) return false;
        action.down = way == "down";
        add(Action::WHEEL, frame);
    } else if (name == "key") {
        problem = "key NAME [down|up], such as W, F11, Escape, Left";
        std::string key, way;
        if (!(words >> key)) return false;
        action.key = key_by_name(key);
        words >> way;
        if (action.key == KEY_NONE || (!way.empty() && way != "down" && way != "up")) return false;
        action.down = way != "up";
        add(Action::KEY, frame);
        if (!way.empty()) return true;
        action.down = false;
        add(Action::KEY, frame + TAP_FRAMES);
    } else if (name == "text") {
        std::string text;
        std::getline(words >> std::ws, text);
        action.text = String::utf8(text.c_str());
        add(Action::TEXT, frame);
    } else if (name == "close") {
        add(Action::CLOSE, frame);
    } else {
        problem = "there is no action \"" + name + "\"";
        return false;
    }
    return true;
}

bool ScriptedInput::parse(const std::string &text, std::string &problem) {
    std::istringstream lines(text);
    std::string line;
    for (int number = 1; std::getline(lines, line); number++) {
        if (line.find_first_not_of(" \t\r") == std::string::npos || line[0] == '#') continue;
        if (parse_line(line, problem)) continue;
        problem = "line " + std::to_string(number) + ": " + problem;
        return false;
    }
    std::stable_sort(actions.begin(), actions.end(),
                     [](const Action &a, const Action &b) { return a.frame < b.frame; });
    problem.clear();
    return true;
}

bool ScriptedInput::load(const std::string &path, std::string &problem) {
    std::ifstream file(path);
    std::ostringstream text;
    text << file.rdbuf();
    problem = "it can't be read";
    return file && parse(text.str(), problem);
}

void ScriptedInput::move_to(const Vector2 &to, bool held) {
    Ref<InputEventMouseMotion> motion(memnew(InputEventMouseMotion));
    motion->set_position(to);
    motion->set_global_position(to);
    motion->set_relative(to - pointer);
    motion->set_button_mask(held ? MOUSE_BUTTON_MASK_LEFT : 0);
    pointer = to;
    send(motion);
}

void ScriptedInput::play(const Action &action, SceneTree *tree) {
    switch (action.kind) {
    case Action::PRESS:
        move_to(action.from, false);
        send_button(MOUSE_BUTTON_LEFT, action.from, true);
        break;
    case Action::RELEASE: send_button(MOUSE_BUTTON_LEFT, action.from, false); break;
    case Action::FINGER: send_finger(action.from, action.down); break;
    case Action::MOVE: move_to(action.from, false); break;
    case Action::DRAG:
        move_to(action.from, false);
        send_button(MOUSE_BUTTON_LEFT, action.from, true);
        drags.emplace_back(action, 0);
        break;
    case Action::WHEEL:
        move_to(action.from, false);
        for (bool pressed : {true, false})
            send_button(action.down ? MOUSE_BUTTON_WHEEL_DOWN : MOUSE_BUTTON_WHEEL_UP, action.from, pressed);
        break;
    case Action::KEY: send_key(action.key, 0, action.down); break;
    case Action::TEXT:
        for (int64_t i = 0; i < action.text.length(); i++)
            for (bool pressed : {true, false}) send_key(KEY_NONE, action.text[i], pressed);
        break;
    case Action::CLOSE: tree->_request_close(); break;
    }
}

void ScriptedInput::play_frame(int64_t frame, double seconds, SceneTree *tree) {
    for (auto &[drag, taken] : drags) {
        taken += seconds;
        const double share = drag.seconds > 0 ? std::min(taken / drag.seconds, 1.0) : 1;
        move_to(drag.from.lerp(drag.to, real_t(share)), true);
        if (share >= 1) send_button(MOUSE_BUTTON_LEFT, drag.to, false);
    }
    std::erase_if(drags, [](const auto &drag) { return drag.second >= drag.first.seconds; });
    for (; next < actions.size() && actions[next].frame <= frame; next++) play(actions[next], tree);
}

} // namespace engine
