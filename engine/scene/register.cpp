/*
 * Registers the input, display, tween, node and scene tree classes with ClassDB, which must happen
 * before scripts or scenes can refer to them by name. All the work is one function made of
 * registrations in a fixed order. In each group a base class stands before the classes derived
 * from it, such as Node before Node3D and Viewport before Window, so a new class belongs below its
 * base.
 */
#include "engine/core/registration.h"
#include "engine/scene/frame_hooks.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/timer.hpp>
#include <godot_cpp/classes/window.hpp>

namespace engine {

using namespace godot;

void register_scene_classes() {
    GDREGISTER_CLASS(InputEvent);
    GDREGISTER_CLASS(InputEventWithModifiers);
    GDREGISTER_CLASS(InputEventKey);
    GDREGISTER_CLASS(InputEventMouse);
    GDREGISTER_CLASS(InputEventMouseButton);
    GDREGISTER_CLASS(InputEventMouseMotion);
    GDREGISTER_CLASS(InputEventScreenTouch);
    GDREGISTER_CLASS(InputEventScreenDrag);
    // A virtual registration makes the class known by name, but doesn't offer it for plain
    // creation the way GDREGISTER_CLASS does.
    GDREGISTER_VIRTUAL_CLASS(Input);
    GDREGISTER_VIRTUAL_CLASS(DisplayServer);

    // Tweener is only the common base of the four classes below, hence virtual as well.
    GDREGISTER_VIRTUAL_CLASS(Tweener);
    GDREGISTER_CLASS(PropertyTweener);
    GDREGISTER_CLASS(IntervalTweener);
    GDREGISTER_CLASS(CallbackTweener);
    GDREGISTER_CLASS(MethodTweener);
    GDREGISTER_CLASS(Tween);
    GDREGISTER_CLASS(SceneTreeTimer);

    GDREGISTER_CLASS(Node);
    GDREGISTER_CLASS(Node3D);
    GDREGISTER_CLASS(Timer);
    GDREGISTER_CLASS(CanvasLayer);
    GDREGISTER_CLASS(Viewport);
    GDREGISTER_CLASS(SubViewport);
    GDREGISTER_CLASS(Window);
    GDREGISTER_CLASS(MainLoop);
    GDREGISTER_CLASS(SceneTree);
}

} // namespace engine
