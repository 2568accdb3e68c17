#include "scene_fixture.h"

#include "engine/scene/input_state.h"

#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>

using namespace godot;

namespace {

Ref<InputEventMouseButton> click(const Vector2 &at, bool pressed) {
    Ref<InputEventMouseButton> event(memnew(InputEventMouseButton));
    event->set_button_index(MOUSE_BUTTON_LEFT);
    event->set_position(at);
    event->set_pressed(pressed);
    return event;
}
Ref<InputEventMouseMotion> motion(const Vector2 &at) {
    Ref<InputEventMouseMotion> event(memnew(InputEventMouseMotion));
    event->set_position(at);
    return event;
}
Ref<InputEventScreenTouch> touch(int finger, const Vector2 &at, bool pressed) {
    Ref<InputEventScreenTouch> event(memnew(InputEventScreenTouch));
    event->set_index(finger);
    event->set_position(at);
    event->set_pressed(pressed);
    return event;
}
Ref<InputEventKey> key(Key code, bool pressed) {
    Ref<InputEventKey> event(memnew(InputEventKey));
    event->set_keycode(code);
    event->set_physical_keycode(code);
    event->set_pressed(pressed);
    return event;
}

// "touch0 down (10, 20)"
std::string told(const Ref<InputEvent> &event) {
    auto at = [](const Vector2 &position) { return " " + text_of(String(position.round())); };
    const char *way = event->is_pressed() ? " down" : " up";
    if (auto *button = Object::cast_to<InputEventMouseButton>(event.ptr()))
        return "mouse" + std::to_string(button->get_button_index()) + way + at(button->get_position());
    if (auto *move = Object::cast_to<InputEventMouseMotion>(event.ptr())) return "motion" + at(move->get_position());
    if (auto *finger = Object::cast_to<InputEventScreenTouch>(event.ptr()))
        return "touch" + std::to_string(finger->get_index()) + way + at(finger->get_position());
    if (auto *drag = Object::cast_to<InputEventScreenDrag>(event.ptr()))
        return "drag" + std::to_string(drag->get_index()) + at(drag->get_position());
    return std::string("key") + way;
}

class Listener : public Node {
    GDCLASS(Listener, Node)

protected:
    static void _bind_methods() {}

public:
    std::function<void()> then;
    void _input(const Ref<InputEvent> &) override {
        events.push_back(name_of(this));
        if (then) then();
    }
    void _unhandled_input(const Ref<InputEvent> &) override { events.push_back(name_of(this) + " unhandled"); }
};

} // namespace

class InputTest : public SceneTest {
protected:
    Input *input = nullptr;

    void SetUp() override {
        SceneTest::SetUp();
        engine::input_state() = {};
        input = Input::get_singleton();
        root->set_size(Vector2i(1280, 720));
        root->set_content_scale_size(Vector2i(720, 1250));
    }
    Events seen_by_input(std::initializer_list<Ref<InputEvent>> sent) {
        Probe *hud = add("hud");
        hud->on_input = [](const Ref<InputEvent> &event) { events.push_back(told(event)); };
        take_events();
        for (const Ref<InputEvent> &event : sent) input->parse_input_event(event);
        memdelete(hud);
        return take_events();
    }
};

TEST_F(InputTest, visible_rect_follows_the_base_size) {
    const struct {
        Vector2i window, base;
        Vector2 visible;
    } cases[] = {
        {{1280, 720}, {720, 1250}, {2222, 1250}}, {{720, 1560}, {720, 1560}, {720, 1560}},
        {{1080, 2400}, {720, 1560}, {720, 1600}}, {{1920, 1080}, {0, 0}, {1920, 1080}},
        {{333, 777}, {720, 1560}, {720, 1680}},   {{0, 0}, {720, 1560}, {1560, 1560}},
    };
    for (const auto &[window, base, visible] : cases) {
        root->set_content_scale_size(base);
        root->set_size(window);
        EXPECT_EQ(root->get_visible_rect(), Rect2(Vector2(), visible)) << window.x << " x " << window.y;
    }
}

TEST_F(InputTest, size_changed_only_when_something_changed) {
    // The game changes the base from this very handler.
    root->connect("size_changed", function_callable(nullptr, [&] {
                      events.push_back(text_of(String(root->get_visible_rect().size)));
                      const Vector2i size = root->get_size();
                      root->set_content_scale_size(size.x > size.y ? Vector2i(720, 1250) : Vector2i(720, 1560));
                  }));
    root->set_size(Vector2i(1280, 720));
    EXPECT_EQ(take_events(), Events{});
    root->set_size(Vector2i(720, 1560));
    EXPECT_EQ(take_events(), (Events{"(720.0, 1560.0)"}));
    EXPECT_EQ(root->get_content_scale_size(), Vector2i(720, 1560));
    root->set_size(Vector2i(720, 1560));
    EXPECT_EQ(take_events(), Events{});
    root->set_size(Vector2i(1440, 3120)); // the same units, drawn twice as large
    EXPECT_EQ(take_events(), (Events{"(720.0, 1560.0)"}));

    auto *icon = add<SubViewport>("icon");
    EXPECT_EQ(icon->get_visible_rect().size, Vector2(512, 512));
    icon->set_size_2d_override(Vector2i(100, 50));
    EXPECT_EQ(icon->get_visible_rect().size, Vector2(512, 512));
    icon->set_size_2d_override_stretch(true);
    EXPECT_EQ(icon->get_visible_rect().size, Vector2(100, 50));
    icon->connect("size_changed", function_callable(nullptr, [] { events.push_back("icon"); }));
    for (int side : {512, 256, 256}) icon->set_size(Vector2i(side, side));
    EXPECT_EQ(take_events(), Events{"icon"});
}

TEST_F(InputTest, mouse_and_touch_imitate_each_other) {
    EXPECT_EQ(seen_by_input({click({640, 360}, true), motion({0, 0}), click({0, 0}, false), motion({1152, 0})}),
              (Events{"touch0 down (1111.0, 625.0)", "mouse1 down (1111.0, 625.0)", "drag0 (0.0, 0.0)",
                      "motion (0.0, 0.0)", "touch0 up (0.0, 0.0)", "mouse1 up (0.0, 0.0)", "motion (2000.0, 0.0)"}));
    // Only the first finger down is the mouse.
    root->set_content_scale_size(Vector2i());
    Ref<InputEventScreenDrag> drag(memnew(InputEventScreenDrag));
    drag->set_index(1);
    drag->set_position(Vector2(9, 9));
    EXPECT_EQ(seen_by_input({touch(0, {1, 1}, true), touch(1, {2, 2}, true), drag, touch(0, {1, 1}, false),
                             touch(0, {3, 3}, true), touch(1, {2, 2}, false)}),
              (Events{"mouse1 down (1.0, 1.0)", "touch0 down (1.0, 1.0)", "touch1 down (2.0, 2.0)", "drag1 (9.0, 9.0)",
                      "mouse1 up (1.0, 1.0)", "touch0 up (1.0, 1.0)", "mouse1 down (3.0, 3.0)",
                      "touch0 down (3.0, 3.0)", "touch1 up (2.0, 2.0)"}));
}

TEST_F(InputTest, the_way_of_an_event) {
    auto *first = add<Listener>("first"), *below = add<Listener>("below", first), *last = add<Listener>("last");
    static bool accepted;
    accepted = false;
    engine::frame_hooks.gui_input = [](Viewport *, const Ref<InputEvent> &) {
        events.push_back("interface");
        return accepted;
    };
    take_events();
    auto sent = [&] {
        input->parse_input_event(key(KEY_V, true));
        return take_events();
    };
    EXPECT_EQ(sent(),
              (Events{"last", "below", "first", "interface", "last unhandled", "below unhandled", "first unhandled"}));
    accepted = true;
    EXPECT_EQ(sent(), (Events{"last", "below", "first", "interface"}));
    last->set_process_mode(Node::PROCESS_MODE_DISABLED);
    below->then = [&] { root->set_input_as_handled(); };
    EXPECT_EQ(sent(), (Events{"below"}));
    below->then = [&] { memdelete(first); }; // itself included
    EXPECT_EQ(sent(), (Events{"below", "interface"}));

    // A window inside the viewport keeps everything to itself, in its own coordinates.
    auto *dialog = add<Window>("dialog");
    dialog->popup_centered(Vector2i(680, 1150));
    EXPECT_EQ(dialog->get_position(), Vector2i(771, 50));
    EXPECT_EQ(root->_get_embedded_windows().size(), 1u);
    Probe *inside = add("inside", dialog);
    inside->on_input = [](const Ref<InputEvent> &event) { events.push_back(told(event)); };
    add<Listener>("outside");
    take_events();
    input->parse_input_event(motion({640, 360}));
    EXPECT_EQ(take_events(), (Events{"motion (340.0, 575.0)", "interface"}));
    dialog->hide();
    input->parse_input_event(motion({640, 360}));
    EXPECT_EQ(take_events(), (Events{"outside", "interface"}));
}

TEST_F(InputTest, held_keys_and_the_stick) {
    Probe *hud = add("hud");
    int keys = 0;
    hud->on_input = [&](const Ref<InputEvent> &) { keys++; };
    input->parse_input_event(key(KEY_W, true));
    EXPECT_TRUE(input->is_physical_key_pressed(KEY_W));
    EXPECT_EQ(keys, 1);
    input->release_pressed_events();
    EXPECT_FALSE(input->is_physical_key_pressed(KEY_W));
    EXPECT_EQ(keys, 1);

    auto vector = [&] { return input->get_vector("ui_left", "ui_right", "ui_up", "ui_down"); };
    input->parse_input_event(key(KEY_LEFT, true));
    EXPECT_EQ(vector(), Vector2(-1, 0));
    input->parse_input_event(key(KEY_DOWN, true));
    EXPECT_LT(vector().distance_to(Vector2(-0.70711f, 0.70711f)), 1e-4f);
    input->release_pressed_events();
    engine::input_state().pad[1] = 0.5f; // within the dead zone
    EXPECT_EQ(vector(), Vector2());
    engine::input_state().pad[1] = 0.75f;
    EXPECT_EQ(vector(), Vector2(0.5f, 0));
}
