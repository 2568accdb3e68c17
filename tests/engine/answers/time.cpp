#include "tests/engine/answers/ask.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/classes/timer.hpp>
#include <godot_cpp/classes/tween.hpp>

static constexpr const char *HARMLESS_TWEEN = "tests fail on the error";

static void ring() { happened("rings"); }

// A frame lasts 1/60 s.
Questions ask_time(Node *here) {
    SceneTree *tree = here->get_tree();

    about("What runs first in a frame");
    Witness *node = Witness::make("node", here);
    node->tells_frames = true;
    fn(here, [] { happened("deferred call"); }).call_deferred();
    tree->create_timer(0)->connect("timeout", fn(here, [] { happened("timer"); }));
    here->create_tween()->tween_callback(fn(here, [] { happened("tween"); }));
    ASK_FRAMES(1, events());
    memdelete(node);
    events();

    about("Timers");
    Timer *timer = memnew(Timer);
    timer->connect("timeout", fn(here, ring));
    ASK((timer->start(), timer->is_stopped()));
    here->add_child(timer);
    ASK((timer->set_wait_time(0), timer->get_wait_time() > 0));
    ASK_FRAMES(6, timer->start(0.04));
    ASK_FRAMES(6, timer->set_one_shot(true));
    ASK(timer->is_stopped());
    ASK_FRAMES(6, timer->start(), here->remove_child(timer), here->add_child(timer));
    memdelete(timer);
    ASK_FRAMES(2, tree->create_timer(-1)->connect("timeout", fn(here, ring)));
    here->set_process_mode(Node::PROCESS_MODE_ALWAYS); // the questions go on
    tree->set_pause(true);
    ASK_FRAMES(4, tree->create_timer(0.02)->connect("timeout", fn(here, ring)));
    ASK_FRAMES(4, tree->create_timer(0.02, false)->connect("timeout", fn(here, ring)));
    ASK_FRAMES(4, tree->set_pause(false));
    here->set_process_mode(Node::PROCESS_MODE_INHERIT);
    Engine::get_singleton()->set_time_scale(0);
    ASK_FRAMES(4, tree->create_timer(0.02)->connect("timeout", fn(here, ring)));
    ASK_FRAMES(4, Engine::get_singleton()->set_time_scale(1));

    about("Tweens");
    Node3D *hen = add<Node3D>(here);
    Ref<Tween> tween = hen->create_tween();
    tween->tween_property(hen, "position:x", 1.0, 0.05);
    tween->tween_callback(fn(hen, [] { happened("arrives"); }));
    tween->tween_property(hen, "position:y", 1.0, 0.0);
    tween->connect("finished", fn(hen, [=] { happened("at " + String(Variant(hen->get_position()))); }));
    for (int i = 0; i < 4; i++) {
        co_await frames(1);
        ASK(hen->get_position());
    }
    ASK_FRAMES(2, hen->set_position(Vector3()));
    ASK(tween->is_valid());
    ASK((tween->kill(), tween->is_running()));
    ASK_DIFFERS("true, and an error", HARMLESS_TWEEN, tween->tween_property(hen, "position:x", 5.0, 0.05).is_valid());
    tween = hen->create_tween();
    ASK_DIFFERS("true, and an error", HARMLESS_TWEEN, tween->tween_property(hen, "none", 1.0, 0.05).is_valid());
    tween = hen->create_tween();
    ASK(tween->tween_property(hen, "position:x", 3, 0.03).is_valid());
    co_await frames(4);
    ASK(hen->get_position());
    tween = hen->create_tween()->set_loops(2);
    tween->tween_property(hen, "position:x", 1.0, 0.02)->as_relative();
    tween->tween_callback(fn(hen, [] { happened("round"); }))->set_delay(0.01);
    ASK_FRAMES(9, tween->is_valid());
    ASK(hen->get_position());
    tween = hen->create_tween()->set_parallel(true);
    tween->tween_callback(fn(hen, [] { happened("later"); }))->set_delay(0.03);
    tween->tween_callback(fn(hen, [] { happened("at once"); }));
    tween->chain()->tween_callback(fn(hen, [] { happened("then"); }));
    ASK_FRAMES(5, tween->is_valid());
    for (Tween::TransitionType curve : {Tween::TRANS_SINE, Tween::TRANS_QUAD, Tween::TRANS_CUBIC, Tween::TRANS_BACK})
        for (Tween::EaseType ease : {Tween::EASE_IN, Tween::EASE_OUT, Tween::EASE_IN_OUT}) {
            hen->set_position(Vector3());
            tween = hen->create_tween()->set_trans(curve)->set_ease(ease);
            tween->tween_property(hen, "position:x", 1.0, 0.1);
            co_await frames(2);
            ASK(hen->get_position());
            tween->kill();
        }

    about("A tween whose node leaves");
    hen->set_position(Vector3());
    tween = hen->create_tween();
    tween->tween_property(hen, "position:x", 1.0, 0.05);
    tween->tween_callback(fn(here, [] { happened("goes on"); }));
    ASK_FRAMES(6, here->remove_child(hen));
    ASK_FRAMES(6, here->add_child(hen));
    tween = here->create_tween();
    tween->tween_property(hen, "position:x", 0.0, 0.05);
    tween->tween_callback(fn(hen, [] { happened("runs for nobody"); }));
    tween->tween_callback(fn(here, [] { happened("goes on"); }));
    co_await frames(1);
    ASK_FRAMES(6, memdelete(hen));
    ASK(tween->is_valid());
}
