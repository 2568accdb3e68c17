#pragma once

#include "engine/core/main_thread.h"
#include "engine/scene/frame_hooks.h"
#include "tests/engine/gui/canvas_fixture.h"
#include "tests/printing.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/h_box_container.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/v_box_container.hpp>
#include <godot_cpp/variant/callable_custom.hpp>

#include <string>
#include <vector>

// Controls in a window of 720 x 1250 that isn't drawn.
class GuiTest : public testing::Test {
    // A handler for one signal, alive as long as the test.
    struct Handler : godot::CallableCustom {
        std::function<void(const godot::Variant **)> run;
        uint32_t hash() const override { return 1; }
        godot::String get_as_text() const override { return "handler"; }
        static bool is_same(const CallableCustom *a, const CallableCustom *b) { return a == b; }
        static bool is_less(const CallableCustom *a, const CallableCustom *b) { return a < b; }
        CompareEqualFunc get_compare_equal_func() const override { return is_same; }
        CompareLessFunc get_compare_less_func() const override { return is_less; }
        godot::ObjectID get_object() const override { return godot::ObjectID(); }
        void call(const godot::Variant **arguments, int, godot::Variant &, GDExtensionCallError &) const override {
            run(arguments);
        }
    };

public:
    using Vector2 = godot::Vector2;
    using Rect2 = godot::Rect2;
    using Control = godot::Control;
    using Node = godot::Node;

    godot::SceneTree *tree = nullptr;
    godot::Window *root = nullptr;
    godot::Control *screen = nullptr; // full size, lets everything through
    std::vector<std::string> events;

    void SetUp() override {
        canvas::start();
        tree = canvas::tree;
        root = tree->get_root();
        engine::headless = true;
        root->set_size(godot::Vector2i(720, 1250));
        screen = add<Control>();
        screen->set_anchors_preset(Control::PRESET_FULL_RECT, true);
        screen->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
        frame();
    }
    void TearDown() override {
        canvas::stop();
        engine::headless = false;
    }

    void frame(double seconds = 1.0 / 60) { tree->_run_frame(seconds); }
    std::vector<std::string> take() { return std::exchange(events, {}); }

    template <typename T> T *add(Node *parent = nullptr) {
        T *node = memnew(T);
        (parent ? parent : screen ? static_cast<Node *>(screen) : root)->add_child(node);
        return node;
    }
    Control *add_box(Node *parent, const Vector2 &minimum, int h_flags = Control::SIZE_FILL) {
        Control *box = add<Control>(parent);
        box->set_custom_minimum_size(minimum);
        box->set_h_size_flags(h_flags);
        return box;
    }
    godot::Button *add_button(Node *parent, const Rect2 &place) {
        godot::Button *button = add<godot::Button>(parent);
        button->set_position(place.position);
        button->set_size(place.size);
        return button;
    }
    godot::Callable handler(std::function<void(const godot::Variant **)> run) {
        Handler *made = memnew(Handler);
        made->run = std::move(run);
        return godot::Callable(made);
    }
    void on(godot::Object *object, const char *signal, std::function<void()> run) {
        object->connect(signal, handler([run = std::move(run)](const godot::Variant **) { run(); }));
    }
    void note(godot::Object *object, const char *signal, const std::string &text) {
        on(object, signal, [this, text] { events.push_back(text); });
    }

    // As from the system, so the emulated touch comes with it.
    static inline Vector2 pointer;
    static void mouse(const Vector2 &at, bool pressed, godot::MouseButton index = godot::MOUSE_BUTTON_LEFT) {
        godot::Ref<godot::InputEventMouseButton> event(memnew(godot::InputEventMouseButton));
        event->set_button_index(index);
        event->set_pressed(pressed);
        event->set_position(pointer = at);
        godot::Input::get_singleton()->parse_input_event(event);
    }
    static void move(const Vector2 &at) {
        godot::Ref<godot::InputEventMouseMotion> event(memnew(godot::InputEventMouseMotion));
        event->set_position(at);
        event->set_relative(at - std::exchange(pointer, at));
        godot::Input::get_singleton()->parse_input_event(event);
    }
    static void tap(const Vector2 &at) {
        move(at);
        mouse(at, true);
        mouse(at, false);
    }
    static void wheel(const Vector2 &at, godot::MouseButton index = godot::MOUSE_BUTTON_WHEEL_DOWN) {
        mouse(at, true, index);
        mouse(at, false, index);
    }
    static void drag(const Vector2 &from, const Vector2 &to) {
        mouse(from, true);
        for (int i = 1; i <= 4; i++) move(from.lerp(to, real_t(i) / 4));
        mouse(to, false);
    }
    static void key(godot::Key code, char32_t character = 0, bool ctrl = false, bool shift = false) {
        for (bool pressed : {true, false}) {
            godot::Ref<godot::InputEventKey> event(memnew(godot::InputEventKey));
            event->set_keycode(code);
            event->set_unicode(pressed ? character : 0);
            event->set_pressed(pressed);
            event->set_ctrl_pressed(ctrl);
            event->set_shift_pressed(shift);
            godot::Input::get_singleton()->parse_input_event(event);
        }
    }
};
