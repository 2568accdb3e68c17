#include "scene_fixture.h"

#include "engine/core/monitors.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/classes/timer.hpp>

#include <random>

using namespace godot;

class TimeTest : public SceneTest {
protected:
    Callable log(const char *text) {
        return function_callable(nullptr, [text] { events.push_back(text); });
    }
};

TEST_F(TimeTest, one_fixed_frame_order) {
    engine::frame_hooks.poll_network = [] { events.push_back("network"); };
    engine::frame_hooks.draw = [] { events.push_back("draw"); };
    tree->connect("process_frame", log("process_frame"));
    Probe *world = add("world");
    world->set_process_mode(Node::PROCESS_MODE_ALWAYS);
    world->on_process = [&] {
        log("A").call_deferred();
        tree->create_timer(0)->connect("timeout", log("B"));
        world->create_tween()->tween_callback(function_callable(nullptr, [&] {
            events.push_back("C");
            log("D").call_deferred();
        }));
        world->on_process = nullptr;
    };
    const auto again = world->on_process;
    for (bool paused : {false, true}) {
        tree->set_pause(paused);
        world->on_process = again;
        take_events();
        log("deferred").call_deferred();
        frame();
        EXPECT_EQ(take_events(), (Events{"deferred", "network", "process_frame", "world", "A", "B", "C", "D", "draw"}));
    }
    // Timers and tweens that are made by a timer or tween wait for the next frame.
    tree->create_timer(0)->connect("timeout", function_callable(nullptr, [&] {
                                       tree->create_timer(0)->connect("timeout", log("later"));
                                       world->queue_free();
                                       EXPECT_TRUE(world->is_inside_tree());
                                   }));
    frame();
    EXPECT_EQ(take_events(), (Events{"network", "process_frame", "world", "draw"}));
    frame();
    EXPECT_EQ(take_events(), (Events{"network", "process_frame", "later", "draw"}));
}

// Deferred calls and layout until both rest, then the queued frees in their order, then the work that these caused.
TEST_F(TimeTest, settling) {
    static bool is_due;
    is_due = false;
    engine::frame_hooks.settle_layout = [] {
        if (std::exchange(is_due, false)) events.push_back("layout");
    };
    auto ask_for_layout = [&](const char *reason) {
        return function_callable(nullptr, [=] {
            events.push_back(reason);
            is_due = true;
        });
    };
    Probe *old_row = add("old row"), *older_row = add("older row");
    for (Probe *row : {old_row, older_row}) {
        row->quiet = true;
        row->on_exit = [&, row] {
            events.push_back(name_of(row) + " leaves");
            ask_for_layout("closing up").call_deferred();
        };
    }
    tree->connect("process_frame", function_callable(nullptr, [&] {
                      events.push_back("process_frame");
                      log("soon").call_deferred();
                  }));
    add("world");
    take_events();
    older_row->queue_free();
    old_row->queue_free();
    ask_for_layout("new row").call_deferred();
    frame();
    EXPECT_EQ(take_events(), (Events{"new row", "layout", "older row leaves", "old row leaves", "closing up",
                                     "closing up", "layout", "process_frame", "soon", "world"}));
}

TEST_F(TimeTest, a_long_standstill_is_one_short_step) {
    Probe *node = add("node");
    const uint64_t frames = Engine::get_singleton()->get_process_frames();
    engine::monitors().time_scale = 2;
    frame(3);
    EXPECT_NEAR(node->get_process_delta_time(), 0.267, 0.001);
    engine::monitors().time_scale = 1;
    frame(0.02);
    EXPECT_DOUBLE_EQ(node->get_process_delta_time(), 0.02);
    EXPECT_EQ(Engine::get_singleton()->get_process_frames(), frames + 2);
}

TEST_F(TimeTest, tree_timers) {
    tree->set_pause(true);
    tree->create_timer(0.25)->connect("timeout", log("always"));
    tree->create_timer(0.25, false)->connect("timeout", log("pausable"));
    tree->create_timer(0.25, true, false, true)->connect("timeout", log("real time"));
    Node *goods = add<Node>("goods"), *gone = add<Node>("gone");
    tree->create_timer(0.05)->connect("timeout", Callable(goods, "queue_free"));
    tree->create_timer(0.05)->connect("timeout", Callable(gone, "queue_free"));
    memdelete(gone);
    const uint64_t id = goods->get_instance_id();
    engine::monitors().time_scale = 0.5;
    Events each_frame;
    EXPECT_EQ(errors_of([&] {
                  for (int i = 1; i <= 8; i++) {
                      if (i == 6) tree->set_pause(false);
                      frame(0.1);
                      for (const std::string &event : take_events()) each_frame.push_back(std::to_string(i) + event);
                  }
              }),
              "");
    EXPECT_EQ(each_frame, (Events{"3real time", "5always"}));
    EXPECT_EQ(ObjectDB::get_instance(id), nullptr);
    frame(0.1);
    frame(0.1);
    frame(0.1);
    EXPECT_EQ(take_events(), Events{"pausable"});
}

TEST_F(TimeTest, curves) {
    const struct {
        Tween::TransitionType transition;
        Tween::EaseType ease;
        double at, value;
    } cases[] = {
        {Tween::TRANS_LINEAR, Tween::EASE_IN, 0.3, 0.3},     {Tween::TRANS_SINE, Tween::EASE_IN, 0.5, 0.292893},
        {Tween::TRANS_SINE, Tween::EASE_OUT, 0.5, 0.707107}, {Tween::TRANS_SINE, Tween::EASE_IN_OUT, 0.25, 0.146447},
        {Tween::TRANS_QUAD, Tween::EASE_IN, 0.5, 0.25},      {Tween::TRANS_QUAD, Tween::EASE_IN_OUT, 0.75, 0.875},
        {Tween::TRANS_CUBIC, Tween::EASE_OUT, 0.5, 0.875},   {Tween::TRANS_BACK, Tween::EASE_OUT, 0.58, 1.1},
        {Tween::TRANS_BACK, Tween::EASE_IN, 0.42, -0.1},     {Tween::TRANS_BACK, Tween::EASE_IN_OUT, 0.25, -0.099682},
    };
    for (const auto &[transition, ease, at, value] : cases) {
        Node3D *node = add<Node3D>("node");
        node->create_tween()->tween_property(node, "position:x", 1, 10)->set_trans(transition)->set_ease(ease);
        for (int i = 0; i < 100; i++) frame(at / 10);
        EXPECT_NEAR(node->get_position().x, value, 1e-4) << int(transition) << " " << int(ease) << " " << at;
        for (int i = 0; i < 100; i++) frame(0.1);
        EXPECT_EQ(node->get_position().x, 1); // ends exactly on the target
    }
}

TEST_F(TimeTest, steps_pass_leftover_time_on) {
    Node3D *node = add<Node3D>("node");
    Ref<Tween> tween = node->create_tween();
    tween->tween_property(node, "position:x", 1.0, 0.1);
    tween->tween_callback(log("done"));
    tween->tween_property(node, "position:x", 2.0, 0.1);
    tween->connect("finished", log("finished"));
    EXPECT_TRUE(tween->is_running());
    frame(0.12);
    EXPECT_EQ(take_events(), Events{"done"});
    EXPECT_NEAR(node->get_position().x, 1.2, 1e-5);
    frame(0.1);
    EXPECT_EQ(node->get_position().x, 2);
    EXPECT_EQ(take_events(), Events{"finished"});
    EXPECT_FALSE(tween->is_valid());
    tween->kill();

    // Parallel parts: a step ends with its longest one.
    tween = node->create_tween();
    tween->tween_property(node, "position", Vector3(), 0.05);
    tween->parallel()->tween_interval(0.1);
    tween->tween_callback(log("next"));
    tween->set_parallel()->tween_callback(log("with it"))->set_delay(0.1);
    tween->tween_callback(log("as well"));
    tween->chain()->tween_callback(log("last"));
    frame(0.08);
    EXPECT_EQ(node->get_position(), Vector3());
    EXPECT_EQ(take_events(), Events{});
    frame(0.08);
    EXPECT_EQ(take_events(), (Events{"next", "as well"}));
    frame(0.08);
    EXPECT_EQ(take_events(), (Events{"with it", "last"}));
    tween = node->create_tween();
    tween->tween_interval(0.1);
    tween->parallel()->tween_interval(0.05);
    tween->tween_property(node, "position:x", 1.0, 0.1);
    frame(0.12);
    EXPECT_NEAR(node->get_position().x, 0.2, 1e-5);
}

TEST_F(TimeTest, each_loop_reads_its_start_anew) {
    Node3D *a = add<Node3D>("a"), *b = add<Node3D>("b"), *c = add<Node3D>("c");
    Ref<Tween> tween = a->create_tween()->set_loops(3);
    tween->tween_property(a, "position:x", 1.0, 0.1)->as_relative();
    tween->parallel()->tween_property(b, "position", Vector3(0, 4, 0), 0.1)->from(Vector3(0, 2, 0));
    a->create_tween()->tween_property(c, "position:y", 1.0, 0.1)->set_delay(0.1);
    frame(0.05);
    EXPECT_NEAR(b->get_position().y, 3, 1e-5);
    c->set_position(Vector3(0, 3, 0)); // within the delay: this is where it starts
    frame(0.1);
    EXPECT_NEAR(c->get_position().y, 2, 1e-5);
    EXPECT_NEAR(b->get_position().y, 3, 1e-5);
    for (int i = 0; i < 4; i++) frame(0.1);
    EXPECT_NEAR(a->get_position().x, 3, 1e-5);
    EXPECT_EQ(c->get_position().y, 1);
}

TEST_F(TimeTest, sails_turn_smoothly_for_days) {
    Node3D *sails = add<Node3D>("sails");
    sails->set_rotation(Vector3(0, 0, 0.5f));
    sails->create_tween()->set_loops()->tween_property(sails, "rotation:z", -Math::TAU, 6)->as_relative();
    std::mt19937 random(1);
    double total = 0, worst = 1;
    float before = sails->get_rotation().z;
    while (total < 6000) {
        const double step = MIN(0.004 + random() % 1000 * 5e-5, 6000 - total);
        frame(step);
        total += step;
        const float now = sails->get_rotation().z;
        const double turned = -Math::angle_difference(before, now);
        worst = MIN(worst, turned);
        before = now;
    }
    EXPECT_GE(worst, 0);
    EXPECT_LT(std::fabs(Math::angle_difference(0.5, before)), 0.01);
}

TEST_F(TimeTest, tweens_live_and_rest_with_their_node) {
    Node3D *prompt = add<Node3D>("prompt"), *lamp = add<Node3D>("lamp");
    Ref<Tween> tween = prompt->create_tween();
    tween->tween_property(prompt, "position:x", 1, 0.1);
    tween->tween_callback(log("answered"));
    memdelete(prompt);
    EXPECT_FALSE(tween->is_valid());
    EXPECT_EQ(errors_of([&] { frame(0.12); }), "");
    EXPECT_EQ(take_events(), Events{});

    // A step whose target is gone counts as done, a callback whose owner is gone is skipped.
    Node3D *goods = memnew(Node3D), *owner = memnew(Node3D);
    tween = lamp->create_tween();
    tween->tween_property(goods, "position:x", 1, 5);
    tween->tween_callback(function_callable(owner, [] { events.push_back("owner"); }));
    tween->tween_callback(log("next"));
    memdelete(goods);
    memdelete(owner);
    frame(0.01);
    EXPECT_EQ(take_events(), Events{"next"});

    // A callback may end its own tween: nothing follows, though time is left.
    for (bool by_freeing : {true, false}) {
        Node *card = add<Node>("card");
        tween = tree->create_tween()->bind_node(card);
        tween->tween_callback(function_callable(nullptr, [&] { by_freeing ? memdelete(card) : tween->kill(); }));
        tween->parallel()->tween_callback(log("beside it"));
        tween->tween_callback(log("after it"));
        tween->connect("finished", log("finished"));
        frame();
        EXPECT_EQ(take_events(), Events{}) << by_freeing;
    }

    // Out of the tree, standing still or killed.
    tween = lamp->create_tween();
    tween->tween_property(lamp, "position:x", 1, 0.1);
    Ref<Tween> free = tree->create_tween();
    free->tween_callback(log("free"));
    root->remove_child(lamp);
    tree->set_pause(true);
    frame(0.08);
    EXPECT_EQ(tree->get_processed_tweens().size(), 2);
    EXPECT_EQ(lamp->get_position().x, 0);
    EXPECT_EQ(take_events(), Events{});
    tree->set_pause(false);
    root->add_child(lamp);
    frame(0.05);
    EXPECT_NEAR(lamp->get_position().x, 0.5, 1e-5);
    tween->set_speed_scale(0);
    frame(0.05);
    EXPECT_NEAR(lamp->get_position().x, 0.5, 1e-5);
    tween->set_speed_scale(2);
    frame(0.01);
    EXPECT_NEAR(lamp->get_position().x, 0.7, 1e-5);
    tween->kill();
    frame(0.05);
    EXPECT_NEAR(lamp->get_position().x, 0.7, 1e-5);
}

TEST_F(TimeTest, tweens_of_values_and_methods) {
    Node3D *node = add<Node3D>("node");
    std::vector<double> values;
    const Callable method(
        new FunctionCallable(nullptr, [&](const Variant **arguments, int) { values.push_back(*arguments[0]); }));
    node->create_tween()->tween_method(method, 0, 10.0, 0.1);
    frame(0.05);
    frame(0.08);
    EXPECT_EQ(values, (std::vector<double>{5, 10}));

    node->create_tween()->tween_property(node, "scale", Vector3(3, 3, 3), 0.1);
    Ref<Tween> second = node->create_tween();
    second->tween_property(node, "rotation:x", 2, 0.1); // an int for a float
    node->create_tween()->tween_property(node, "rotation:y", 4.0, 0.1);
    frame(0.05);
    EXPECT_NEAR(node->get_scale().x, 2, 1e-5);
    EXPECT_NEAR(node->get_rotation().x, 1, 1e-5);
    EXPECT_NEAR(node->get_rotation().y, 2, 1e-5);

    // One component: the others may change meanwhile.
    Probe *lamp = add("lamp");
    lamp->quiet = true;
    take_events();
    lamp->create_tween()->tween_property(lamp, "tint:a", 0, 0.1);
    frame(0.05);
    lamp->tint.r = 0.25f;
    frame(0.06);
    EXPECT_EQ(lamp->tint, Color(0.25f, 1, 1, 0));

    // Mistakes cost a line, not the game.
    const std::string errors = errors_of([&] {
        Ref<Tween> tween = node->create_tween();
        tween->tween_property(nullptr, "position", Vector3(), 1)->set_trans(Tween::TRANS_SINE);
        tween->tween_property(node, "positron:x", 1, 1)->as_relative();
        tween->tween_property(node, "position:r2", 1, 1);
        tween->kill();
        Ref<Tween> endless = node->create_tween()->set_loops();
        endless->tween_callback(log("loop"));
        frame(0.05);
        EXPECT_FALSE(endless->is_valid());
        EXPECT_LT(take_events().size(), 3u);
    });
    EXPECT_NE(errors.find("positron"), std::string::npos);
    EXPECT_NE(errors.find("takes no time"), std::string::npos);
}

TEST_F(TimeTest, timer_nodes_ring_again_and_again) {
    Timer *timer = memnew(Timer);
    timer->set_wait_time(0.1);
    timer->set_autostart(true);
    timer->connect("timeout", log("ring"));
    frame(0.12);
    root->add_child(timer);
    for (int i = 0; i < 10; i++) frame(0.05);
    EXPECT_EQ(take_events().size(), 5u);
    timer->set_one_shot(true);
    timer->start(0.01);
    for (int i = 0; i < 4; i++) frame(0.05);
    EXPECT_EQ(take_events().size(), 1u);
    EXPECT_TRUE(timer->is_stopped());
}
