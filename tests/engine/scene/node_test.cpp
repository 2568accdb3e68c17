#include "scene_fixture.h"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/timer.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <random>

using namespace godot;

namespace {

// Writes down the events of its life; a derived class gets the same notifications.
class Teller : public Node {
    GDCLASS(Teller, Node)

protected:
    static void _bind_methods() {}
    void _notification(int what) { tell(what, ""); }
    void tell(int what, const char *mark) {
        if (what != NOTIFICATION_READY) events.push_back(name_of(this) + std::to_string(what) + mark);
    }

public:
    ~Teller() override { events.push_back(name_of(this) + " gone"); }
    void _enter_tree() override { events.push_back(name_of(this) + " enters"); }
    void _ready() override { events.push_back(name_of(this) + " ready"); }
    void _exit_tree() override { events.push_back(name_of(this) + " exits"); }
};
class LoudTeller : public Teller {
    GDCLASS(LoudTeller, Teller)

protected:
    static void _bind_methods() {}
    void _notification(int what) { tell(what, "!"); }
};

std::string told() {
    std::string all;
    for (const std::string &event : take_events()) all += (all.empty() ? "" : ", ") + event;
    return all;
}

} // namespace

class NodeTest : public SceneTest {};

TEST_F(NodeTest, one_life_in_order) {
    Node *farm = memnew(LoudTeller), *barn = memnew(Teller), *cow = memnew(Teller);
    farm->set_name("F");
    barn->set_name("B");
    cow->set_name("C");
    farm->add_child(barn);
    farm->add_child(cow);
    tree->connect("node_added", function_callable(nullptr, [] { events.push_back("+"); }));
    root->add_child(farm);
    EXPECT_EQ(told(), "F10, F10!, F enters, +, B10, B enters, +, C10, C enters, +, B ready, C ready, F ready");
    farm->propagate_notification(Node::NOTIFICATION_TRANSLATION_CHANGED);
    EXPECT_EQ(told(), "F2010, F2010!, B2010, C2010");
    // All have left before the first is destroyed.
    memdelete(farm);
    EXPECT_EQ(told(), "C exits, C11, B exits, B11, F exits, F11!, F11, C1, C gone, B1, B gone, F1!, F1, F gone");
}

TEST_F(NodeTest, processing_is_switched_on_just_before_the_first_ready) {
    auto *sleeper = memnew(Probe);
    sleeper->on_ready = [&] { sleeper->set_process(false); };
    root->add_child(sleeper);
    auto *early = memnew(Probe);
    early->set_process(false); // overruled
    early->set_name("early");
    root->add_child(early);
    take_events();
    frame();
    EXPECT_EQ(take_events(), Events{"early"});

    // Once the node is ready, its own setting survives leaving and entering the tree.
    early->set_process(false);
    root->remove_child(early);
    root->add_child(early);
    frame();
    EXPECT_EQ(take_events(), Events{});
}

TEST_F(NodeTest, the_pass_walks_a_snapshot_by_priority_and_tree_order) {
    Probe *a = add("A"), *b = add("B", a), *c = add("C"), *d = add("D");
    c->set_process_priority(-1);
    d->set_process(false);
    take_events();
    frame();
    EXPECT_EQ(take_events(), (Events{"C", "A", "B"}));

    a->on_process = [&] {
        d->set_process(true);
        b->set_process(false);
        add("new")->on_process = nullptr;
    };
    frame();
    EXPECT_EQ(take_events(), (Events{"C", "A", "new ready"}));
    a->on_process = nullptr;
    frame();
    EXPECT_EQ(take_events(), (Events{"C", "A", "D", "new"}));

    // A node that is switched off and on before its turn still runs in this pass. A pause in the middle skips the rest.
    b->set_process(true);
    a->on_process = [&] {
        b->set_process(false);
        b->set_process(true);
        d->queue_free();
    };
    b->on_process = [&] { tree->set_pause(true); };
    frame();
    EXPECT_EQ(take_events(), (Events{"C", "A", "B"}));
    tree->set_pause(false);

    a->on_process = [&] { root->remove_child(a); };
    frame();
    EXPECT_EQ(take_events(), (Events{"C", "A", "new"}));
    memdelete(a);

    // Deleting the next one, and its own self.
    Probe *victim = add("victim");
    root->move_child(victim, -1);
    c->on_process = [&] { memdelete(victim); };
    add("last")->on_process = [&] { memdelete(root->get_node_or_null("last")); };
    take_events();
    frame();
    EXPECT_EQ(take_events(), (Events{"C", "new", "last"}));
}

// The list is patched, never rebuilt: compared with a plain walk over the tree after thousands of random changes.
TEST_F(NodeTest, the_process_list_keeps_the_order_through_any_changes) {
    std::mt19937 random(7);
    std::vector<Probe *> nodes;
    auto pick = [&]() -> Probe * { return nodes[random() % nodes.size()]; };
    for (int i = 0; i < 300; i++) {
        nodes.push_back(memnew(Probe));
        nodes.back()->set_name(String("N") + String::num_int64(i));
        (i < 5 ? static_cast<Node *>(root) : nodes[random() % uint64_t(i)])->add_child(nodes.back());
    }
    for (int round = 0; round < 120; round++) {
        for (int i = 0; i < 60; i++) {
            Probe *node = pick(), *other = pick();
            switch (random() % 8) {
            case 0: node->set_process_priority(int(random() % 3) - 1); break;
            case 1:
                node->get_parent()->move_child(node, int(random() % uint64_t(node->get_parent()->get_child_count())));
                break;
            case 2:
                if (node != other && !node->is_ancestor_of(other)) node->reparent(other);
                break;
            default: node->set_process(random() % 3 == 0);
            }
        }
        std::vector<std::pair<int, std::string>> expected;
        std::function<void(Node *)> walk = [&](Node *node) {
            if (auto *probe = Object::cast_to<Probe>(node); probe && probe->is_processing())
                expected.emplace_back(probe->get_process_priority(), name_of(probe));
            for (int i = 0; i < node->get_child_count(); i++) walk(node->get_child(i));
        };
        walk(root);
        std::stable_sort(expected.begin(), expected.end(), [](auto &a, auto &b) { return a.first < b.first; });
        Events names;
        for (auto &[priority, name] : expected) names.push_back(name);
        take_events();
        frame();
        ASSERT_EQ(take_events(), names) << "round " << round;
    }
}

TEST_F(NodeTest, add_child_finishes_everything_and_ready_comes_once) {
    Probe *p = memnew(Probe), *q = memnew(Probe), *r = memnew(Probe);
    p->set_name("P");
    q->set_name("Q");
    r->set_name("R");
    q->add_child(r);
    Events seen_inside;
    p->on_ready = [&] {
        p->add_child(q);
        seen_inside = events;
    };
    Node *disabled = add<Node>("disabled");
    disabled->set_process_mode(Node::PROCESS_MODE_DISABLED);
    Events added;
    tree->connect("node_added", Callable(new FunctionCallable(nullptr, [&](const Variant **arguments, int) {
                      added.push_back(name_of(Object::cast_to<Node>(arguments[0]->operator Object *())));
                  })));
    disabled->add_child(p);
    EXPECT_EQ(seen_inside, (Events{"P ready", "R ready", "Q ready"}));
    EXPECT_EQ(added, (Events{"P", "Q", "R"}));

    take_events();
    q->heard = Node::NOTIFICATION_EXIT_TREE;
    p->remove_child(q);
    q->heard = Node::NOTIFICATION_ENTER_TREE;
    p->add_child(q);
    EXPECT_EQ(take_events(), (Events{"Q 11", "Q 10"}));

    // A sibling can't join while the parent sets up its children.
    Probe *eager = memnew(Probe);
    eager->on_ready = [&] {
        Node *late = memnew(Node);
        p->get_parent()->add_child(late);
        EXPECT_EQ(late->get_parent(), nullptr);
        p->get_parent()->call_deferred("add_child", late);
    };
    Node *branch = memnew(Node);
    branch->add_child(eager);
    eager->on_ready = [&, branch] {
        Node *late = memnew(Node);
        branch->add_child(late);
        EXPECT_EQ(late->get_parent(), nullptr);
        branch->call_deferred("add_child", late);
    };
    EXPECT_NE(errors_of([&] { root->add_child(branch); }).find("busy"), std::string::npos);
    frame();
    EXPECT_EQ(branch->get_child_count(), 2);

    Node *late = memnew(Node); // nor while one leaves
    eager->on_exit = [&] { branch->add_child(late); };
    EXPECT_NE(errors_of([&] { branch->remove_child(eager); }).find("busy"), std::string::npos);
    EXPECT_EQ(branch->get_child_count(), 1);
    memdelete(late);
    memdelete(eager);
}

TEST_F(NodeTest, start_enters_all_before_the_first_is_ready) {
    SceneTree *second = memnew(SceneTree);
    Probe *save = memnew(Probe), *net = memnew(Probe);
    save->set_name("Save");
    net->set_name("Net");
    save->on_ready = [&] { EXPECT_TRUE(net->is_inside_tree()); };
    second->get_root()->add_child(save);
    second->get_root()->add_child(net);
    EXPECT_EQ(take_events(), Events{});
    second->_start();
    EXPECT_EQ(take_events(), (Events{"Save ready", "Net ready"}));
    save->heard = net->heard = Node::NOTIFICATION_EXIT_TREE;
    memdelete(second);
    EXPECT_EQ(take_events(), (Events{"Net 11", "Save 11"}));
}

TEST_F(NodeTest, leaving_goes_from_the_bottom_up_and_cuts_nothing_else) {
    Probe *w = add("W"), *x = add("X", w), *y = add("Y", w);
    take_events();
    w->heard = x->heard = y->heard = Node::NOTIFICATION_EXIT_TREE;
    w->on_heard = [&] {
        EXPECT_TRUE(w->is_inside_tree());
        EXPECT_FALSE(x->is_inside_tree());
        EXPECT_EQ(w->get_child_count(), 2);
        EXPECT_EQ(x->get_parent(), w);
    };
    int exits = 0;
    x->on_exit = [&] {
        exits++;
        EXPECT_TRUE(x->is_inside_tree());
        y->queue_free();
    };
    memdelete(w);
    EXPECT_EQ(exits, 1);
    EXPECT_EQ(take_events(), (Events{"Y 11", "X 11", "W 11"}));
    EXPECT_EQ(errors_of([&] { frame(); }), "");
}

TEST_F(NodeTest, a_close_request_reaches_all_even_after_quit) {
    Probe *main = add("Main"), *world = add("World", main);
    take_events();
    tree->set_auto_accept_quit(false);
    main->heard = Node::NOTIFICATION_WM_CLOSE_REQUEST;
    main->on_heard = [&] { tree->quit(3); };
    world->heard = Node::NOTIFICATION_WM_CLOSE_REQUEST;
    tree->_request_close();
    world->heard = Node::NOTIFICATION_EXIT_TREE;
    EXPECT_FALSE(frame());
    // queue_free() at the very end of the last frame, or on the way out: freed all the same.
    Node *marked = memnew(Probe);
    marked->set_name("marked");
    root->add_child(marked);
    root->move_child(marked, 0);
    Object::cast_to<Probe>(marked)->on_exit = [] { events.push_back("marked exits"); };
    marked->queue_free();
    world->on_exit = [] { memnew(Node)->queue_free(); };
    tree->_finish();
    EXPECT_EQ(take_events(),
              (Events{"Main 1006", "World 1006", "Main", "World", "marked ready", "marked exits", "World 11"}));
    EXPECT_EQ(tree->_get_exit_code(), 3);
}

TEST_F(NodeTest, the_back_button_of_a_phone) {
    Probe *main = add("Main");
    main->heard = Node::NOTIFICATION_WM_GO_BACK_REQUEST;
    take_events();
    tree->set_quit_on_go_back(false);
    tree->_request_go_back();
    EXPECT_TRUE(frame());
    EXPECT_EQ(take_events(), (Events{"Main 1007", "Main"}));
    tree->set_quit_on_go_back(true);
    tree->_request_go_back();
    EXPECT_FALSE(frame());
}

TEST_F(NodeTest, process_modes) {
    Probe *parent = add("parent"), *child = add("child", parent), *grandchild = add("grandchild", child);
    grandchild->set_process_mode(Node::PROCESS_MODE_PAUSABLE);
    const struct {
        Node::ProcessMode mode;
        bool paused;
        bool parent, child, grandchild;
    } cases[] = {
        {Node::PROCESS_MODE_ALWAYS, true, true, true, false},
        {Node::PROCESS_MODE_DISABLED, false, false, false, true},
        {Node::PROCESS_MODE_WHEN_PAUSED, true, true, true, false},
        {Node::PROCESS_MODE_WHEN_PAUSED, false, false, false, true},
        {Node::PROCESS_MODE_INHERIT, true, false, false, false},
        {Node::PROCESS_MODE_INHERIT, false, true, true, true},
    };
    for (const auto &expected : cases) {
        SCOPED_TRACE(int(expected.mode) * 10 + expected.paused);
        parent->set_process_mode(expected.mode);
        tree->set_pause(expected.paused);
        EXPECT_EQ(parent->can_process(), expected.parent);
        EXPECT_EQ(child->can_process(), expected.child);
        EXPECT_EQ(grandchild->can_process(), expected.grandchild);
        Node *newcomer = add<Node>("newcomer", child);
        EXPECT_EQ(newcomer->can_process(), expected.child);
        memdelete(newcomer);
    }

    // Its tweens and timers rest with a node and go on afterwards.
    tree->set_pause(false);
    Timer *timer = add<Timer>("timer", child);
    timer->set_wait_time(0.05);
    int rings = 0;
    timer->connect("timeout", function_callable(timer, [&] { rings++; }));
    timer->start();
    child->create_tween()->tween_property(child, "position:x", 1, 0.1);
    parent->set_process_mode(Node::PROCESS_MODE_DISABLED);
    for (int i = 0; i < 10; i++) frame(0.03);
    EXPECT_EQ(rings, 0);
    EXPECT_EQ(child->get_position().x, 0);
    parent->set_process_mode(Node::PROCESS_MODE_INHERIT);
    for (int i = 0; i < 10; i++) frame(0.03);
    EXPECT_EQ(rings, 6);
    EXPECT_EQ(child->get_position().x, 1);
    EXPECT_FALSE(Node().can_process());
}

TEST_F(NodeTest, names) {
    Node *body = add<Node>("Body"), *first = add<Node>("NightGlow", body), *second = add<Node>("NightGlow", body);
    EXPECT_EQ(body->get_node_or_null("NightGlow"), first);
    EXPECT_EQ(name_of(second).substr(0, 11), "@NightGlow@");
    EXPECT_EQ(root->find_children("NightGlow", "", true, false).size(), 1);

    Node *plain = memnew(Probe);
    EXPECT_EQ(name_of(plain), "");
    body->add_child(plain);
    EXPECT_EQ(name_of(plain).substr(0, 7), "@Probe@");
    EXPECT_EQ(body->get_node_or_null(NodePath(String(plain->get_name()))), plain);
    plain->set_name("NightGlow");
    EXPECT_EQ(name_of(plain), "NightGlow2");

    Node *knee = add<Node>("Knee", add<Node>("LegL", body));
    EXPECT_EQ(root->get_node_or_null("Body/LegL/Knee"), knee);
    EXPECT_EQ(knee->get_node_or_null("/root/Body"), body);
    EXPECT_EQ(knee->get_node_or_null("../.."), body);
    EXPECT_EQ(text_of(knee->get_path()), "/root/Body/LegL/Knee");
    EXPECT_EQ(errors_of([&] { EXPECT_EQ(root->get_node_or_null("Body/Tail/Tip"), nullptr); }), "");

    // The same with so many siblings that they are indexed.
    for (int i = 0; i < 40; i++) add<Node>("Needle", body);
    EXPECT_EQ(body->find_children("Needle", "", true, false).size(), 1);
    Node *needle = body->get_node_or_null("Needle");
    memdelete(needle);
    EXPECT_EQ(body->get_node_or_null("Needle"), nullptr);
    knee->reparent(body);
    EXPECT_EQ(body->get_node_or_null("Knee"), knee);
    EXPECT_EQ(body->find_children("Leg?", "Node", true, false).size(), 1);
    EXPECT_EQ(root->find_children("*", "Node3D", true, false).size(), 1); // subclasses included
    EXPECT_EQ(root->find_children("*").size(), 0);                        // made in code: they have no owner
}

TEST_F(NodeTest, children_stay_listed_in_order) {
    Node *row = add<Node>("row");
    std::vector<Node *> expected;
    for (int i = 0; i < 100; i++) expected.push_back(add<Node>((std::string("c") + std::to_string(i)).c_str(), row));
    Node *bar = memnew(Node), *front = memnew(Node);
    row->add_child(bar, false, Node::INTERNAL_MODE_BACK);
    row->add_child(front, false, Node::INTERNAL_MODE_FRONT);
    std::mt19937 random(3);
    for (int i = 0; i < 300; i++) {
        size_t from = random() % expected.size(), to = random() % expected.size();
        Node *node = expected[from];
        if (i % 3 == 0 && expected.size() > 20) {
            memdelete(node);
            expected.erase(expected.begin() + int64_t(from));
        } else if (i % 3 == 1) {
            expected.push_back(add<Node>("more", row));
        } else {
            row->move_child(node, int(to));
            expected.erase(expected.begin() + int64_t(from));
            expected.insert(expected.begin() + int64_t(to), node);
        }
        if (i % 7) continue; // several removals between two checks
        ASSERT_EQ(row->get_child_count(), int64_t(expected.size()));
        for (size_t k = 0; k < expected.size(); k++) {
            ASSERT_EQ(row->get_child(int64_t(k)), expected[k]);
            ASSERT_EQ(expected[k]->get_index(), int64_t(k));
        }
    }
    EXPECT_EQ(row->get_child(-1), expected.back());
    EXPECT_EQ(row->get_child(0, true), front);
    EXPECT_EQ(row->get_child(-1, true), bar);
    EXPECT_EQ(row->get_children().size(), int64_t(expected.size()));
    EXPECT_NE(errors_of([&] { EXPECT_EQ(row->get_child(1000), nullptr); }), "");
}

TEST_F(NodeTest, queue_free_only_marks) {
    Probe *parent = add("parent"), *child = add("child", parent);
    const uint64_t parent_id = parent->get_instance_id(), child_id = child->get_instance_id();
    take_events();
    bool seen = false;
    tree->connect("process_frame", function_callable(nullptr, [&] {
                      seen = true;
                      EXPECT_FALSE(UtilityFunctions::is_instance_id_valid(int64_t(parent_id)));
                      EXPECT_FALSE(UtilityFunctions::is_instance_id_valid(int64_t(child_id)));
                  }));
    EXPECT_EQ(errors_of([&] {
                  child->call("queue_free");
                  child->queue_free();
                  parent->queue_free();
                  EXPECT_TRUE(child->is_queued_for_deletion());
                  EXPECT_EQ(parent->get_child_count(), 1);
                  EXPECT_EQ(ObjectDB::get_instance(child_id), child);
                  frame();
              }),
              "");
    EXPECT_TRUE(seen);

    // Marked in the pass: it is still there for the rest of it, and has its turn.
    Probe *customer = add("customer"), *next = add("next");
    next->on_process = [&] { EXPECT_EQ(customer->get_parent(), root); };
    customer->on_process = [&] {
        customer->queue_free();
        next->queue_free();
    };
    memnew(Node)->queue_free(); // outside the tree
    take_events();
    frame();
    EXPECT_EQ(take_events(), (Events{"customer", "next"}));
    EXPECT_EQ(root->get_child_count(), 0);
}

TEST_F(NodeTest, replace_and_move) {
    Node *row = add<Node>("row"), *a = add<Node>("a", row), *b = add<Node>("b", row), *c = add<Node>("c", row);
    Node *child = add<Node>("child", b), *other = memnew(Node);
    b->replace_by(other);
    EXPECT_EQ(row->get_child(1), other);
    EXPECT_EQ(child->get_parent(), other);
    EXPECT_EQ(b->get_parent(), nullptr);
    memdelete(b);
    Probe *listener = add("listener", a);
    take_events();
    listener->on_exit = [] { events.push_back("left"); };
    row->move_child(a, -1);
    EXPECT_EQ(take_events(), Events{}) << "moving is no exit";
    listener->on_exit = nullptr;
    EXPECT_EQ(c->get_index(), 1);
    EXPECT_EQ(a->get_index(), 2);
}

TEST_F(NodeTest, groups_in_tree_order) {
    Node *a = add<Node>("a"), *b = add<Node>("b", a), *c = add<Node>("c");
    for (Node *node : {c, b, a}) node->add_to_group("pens");
    auto names = [&] {
        std::string all;
        for (const Variant &node : tree->get_nodes_in_group("pens"))
            all += name_of(Object::cast_to<Node>(node.operator Object *()));
        return all;
    };
    EXPECT_EQ(names(), "abc");
    root->move_child(c, 0);
    EXPECT_EQ(names(), "cab");
    root->remove_child(a);
    EXPECT_EQ(names(), "c");
    root->add_child(a);
    b->remove_from_group("pens");
    EXPECT_EQ(names(), "ca");
}

TEST_F(NodeTest, duplicates) {
    Probe *tasks = add("TASKS"), *label = add("Label", tasks);
    tasks->set_position(Vector3(1, 2, 3));
    tasks->set_rotation(Vector3(2.8f, 7, 0.3f));
    label->hide();
    label->set_meta("kind", "egg");
    Ref<Resource> icon(memnew(Resource));
    label->set_meta("icon", icon);
    label->set_basis(Basis(Vector3(1, 0, 0), Vector3(1, 1, 0), Vector3(0, 0, 1))); // sheared
    tasks->add_to_group("buttons");
    Timer *bell = add<Timer>("bell");
    bell->connect("timeout", function_callable(tasks, [] {}));
    for (int flags : {15, 15 - Node::DUPLICATE_SIGNALS}) {
        Node *other = bell->duplicate(flags);
        EXPECT_EQ(other->has_connections("timeout"), (flags & Node::DUPLICATE_SIGNALS) != 0);
        memdelete(other);
    }
    add<Node>("unnamed", tasks)->set_process_mode(Node::PROCESS_MODE_ALWAYS);

    auto *copy = Object::cast_to<Probe>(tasks->duplicate());
    ASSERT_TRUE(copy);
    EXPECT_FALSE(copy->is_inside_tree());
    EXPECT_EQ(name_of(copy), "TASKS");
    EXPECT_EQ(copy->get_rotation(), tasks->get_rotation());
    EXPECT_EQ(copy->get_transform(), tasks->get_transform());
    EXPECT_TRUE(copy->is_in_group("buttons"));
    auto *below = Object::cast_to<Probe>(copy->get_node_or_null("Label"));
    ASSERT_TRUE(below);
    EXPECT_FALSE(below->is_visible());
    EXPECT_EQ(below->get_basis(), label->get_basis());
    EXPECT_EQ(String(below->get_meta("kind")), "egg");
    EXPECT_EQ(Ref<Resource>(below->get_meta("icon")), icon);
    EXPECT_EQ(copy->get_child(1)->get_process_mode(), Node::PROCESS_MODE_ALWAYS);
    root->add_child(copy);
    EXPECT_EQ(name_of(copy).substr(0, 7), "@TASKS@");
}

TEST_F(NodeTest, canvas_layers_are_ordered_and_worlds_are_apart) {
    auto *hud = add<CanvasLayer>("hud"), *menu = add<CanvasLayer>("menu"), *loading = add<CanvasLayer>("loading");
    loading->set_layer(120);
    hud->set_layer(2);
    EXPECT_EQ(root->_get_canvas_layers(), (std::vector<CanvasLayer *>{menu, hud, loading}));
    hud->set_layer(1);
    EXPECT_EQ(root->_get_canvas_layers(), (std::vector<CanvasLayer *>{hud, menu, loading}));
    root->move_child(menu, 0);
    EXPECT_EQ(root->_get_canvas_layers(), (std::vector<CanvasLayer *>{menu, hud, loading}));

    auto *stage = add<SubViewport>("stage", hud);
    Probe *model = add("model", stage);
    EXPECT_EQ(model->get_viewport(), stage);
    EXPECT_EQ(model->get_window(), root);
    EXPECT_EQ(stage->_get_world_viewport(), root);
    stage->set_use_own_world_3d(true);
    EXPECT_EQ(stage->_get_world_viewport(), stage);
    EXPECT_EQ(Node().get_viewport(), nullptr);
}
