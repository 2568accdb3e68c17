#include "farm_fixture.h"

#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/multi_mesh.hpp>

// ---- the slow list

namespace {

// Writes down its turns.
class Turn : public Node {
    GDCLASS(Turn, Node)

protected:
    static void _bind_methods() {}

public:
    double sum = 0;
    std::function<void()> on_turn;
    void _process(double elapsed) override {
        asked.push_back(name_of(this));
        sum += elapsed;
        if (on_turn) on_turn();
    }
};

} // namespace

class SlowListTest : public FarmTest {
protected:
    std::vector<Turn *> nodes;

    void register_nodes(int n) {
        for (int i = 0; i < n; i++) {
            nodes.push_back(add<Turn>(std::string(1, char('a' + i)).c_str()));
            Mowstead::slow_add(nodes.back());
        }
    }
    // Turns of each frame, "ab cd ea"
    std::string frames(int n, float step = 0.5f) {
        std::string all;
        for (int i = 0; i < n; i++) {
            Mowstead::slow_tick(step);
            if (i) all += ' ';
            for (const std::string &name : take_asked()) all += name;
        }
        return all;
    }
};

TEST_F(SlowListTest, serves_a_quarter_of_the_list_in_turn) {
    const struct {
        int nodes;
        const char *turns;
    } cases[] = {
        {0, "     "}, {1, "a a a a a a"}, {4, "a b c d a b"}, {5, "ab cd ea bc de ab"}, {9, "abc def ghi abc def ghi"}};
    for (const auto &row : cases) {
        Mowstead::slow.clear();
        Mowstead::slow_i = 0;
        for (Turn *node : std::exchange(nodes, {})) memdelete(node);
        register_nodes(row.nodes);
        EXPECT_EQ(frames(6), row.turns) << row.nodes;
        for (Turn *node : nodes) EXPECT_FALSE(node->is_processing());
    }
    // Nobody loses time: what a node was given adds up to the time until its last turn.
    EXPECT_DOUBLE_EQ(nodes[0]->sum, 2);
    EXPECT_DOUBLE_EQ(nodes[8]->sum, 3);
}

TEST_F(SlowListTest, freed_nodes_cost_a_turn_and_leave_the_order_alone) {
    register_nodes(6);
    memdelete(nodes[1]);
    memdelete(nodes[2]);
    EXPECT_EQ(frames(4), "a d e f"); // two turns a frame while six or five are listed
    for (size_t i : {0, 3, 4, 5}) memdelete(nodes[i]);
    frames(8);
    EXPECT_TRUE(Mowstead::slow.empty());
}

TEST_F(SlowListTest, a_pause_is_not_made_up_for) {
    register_nodes(1);
    frames(1);
    tree->set_pause(true);
    EXPECT_EQ(frames(10), "         ");
    tree->set_pause(false);
    EXPECT_EQ(frames(1), "a");
    EXPECT_DOUBLE_EQ(nodes[0]->sum, 1);
    root->remove_child(nodes[0]);
    EXPECT_EQ(frames(2), " ");
    memdelete(nodes[0]);
}

TEST_F(SlowListTest, a_turn_may_register_many_others_or_end_its_own_node) {
    register_nodes(2);
    nodes[0]->on_turn = [this] {
        if (nodes.size() < 20) register_nodes(18); // the list moves while it is served
    };
    nodes[1]->on_turn = [this] { memdelete(nodes[1]); };
    EXPECT_EQ(frames(1), "a");
    EXPECT_EQ(frames(1).substr(0, 1), "b");
    EXPECT_EQ(ObjectDB::get_instance(Mowstead::slow[1].id), nullptr);
    frames(8);
    EXPECT_EQ(Mowstead::slow.size(), 19u);
}

TEST_F(FarmTest, the_view_is_a_rectangle_with_a_margin) {
    EXPECT_TRUE(Mowstead::seen(Vector3(900000, 0, -900000), 0)); // before a camera looks
    Mowstead::set_view(Rect2(-10, 0, 20, 5));
    const struct {
        Vector3 p;
        float margin;
        bool seen;
    } cases[] = {{{0, 99, 2}, 0, true}, {{-13, 0, -3}, 3, true}, {{13, 0, 2}, 3, false}, {{12.9f, 0, 2}, 3, true},
                 {{0, 0, 8}, 3, false}, {{9, 0, 2}, -2, false},  {{NAN, 0, 2}, 3, false}};
    for (const auto &row : cases) EXPECT_EQ(Mowstead::seen(row.p, row.margin), row.seen) << row.p.x << " " << row.p.z;
}

// ---- posed people

namespace {

struct Rig {
    Node3D *root = memnew(Node3D), *body = memnew(Node3D);
    Array limbs;
    Ref<MultiMesh> mm;

    explicit Rig(Node *parent) {
        parent->add_child(root);
        root->add_child(body);
        for (int i = 0; i < 4; i++) {
            Node3D *limb = memnew(Node3D);
            body->add_child(limb);
            limbs.append(limb);
        }
        mm.instantiate();
        mm->set_transform_format(MultiMesh::TRANSFORM_3D);
        mm->set_use_custom_data(true);
        mm->set_instance_count(1);
        Mowstead::pose_add(root, body, limbs, mm);
    }
    Node3D *limb(int i) const { return Object::cast_to<Node3D>(limbs[i]); }
    Color drawn() const { return mm->get_instance_custom_data(0); }
};

} // namespace

TEST_F(FarmTest, a_pose_is_sent_when_marked_or_with_the_tenth_frame) {
    Rig marked(root), unmarked(root);
    Mowstead::pose_frame = 0;
    for (Rig *rig : {&marked, &unmarked}) {
        rig->limb(2)->set_rotation(Vector3(0.5f, 1, 1));
        rig->body->set_position(Vector3(0, 2, 0));
    }
    Mowstead::pose_mark(marked.body->get_instance_id());
    Mowstead::pose_mark(12345);
    Mowstead::sync_poses();
    EXPECT_EQ(marked.drawn(), Color(0, 0, 0.5f, 0));
    EXPECT_EQ(marked.mm->get_instance_transform(0).origin, Vector3(0, 2, 0));
    EXPECT_EQ(unmarked.drawn(), Color(0, 0, 0, 0));
    for (int i = 0; i < 9; i++) Mowstead::sync_poses();
    EXPECT_EQ(unmarked.drawn(), Color(0, 0, 0.5f, 0));

    // What has not changed is not sent again.
    marked.mm->set_instance_custom_data(0, Color(9, 9, 9, 9));
    Mowstead::pose_mark(marked.body->get_instance_id());
    Mowstead::sync_poses();
    EXPECT_EQ(marked.drawn(), Color(9, 9, 9, 9));

    // A person who is freed while marked; the next check of all records drops theirs.
    Mowstead::pose_mark(marked.body->get_instance_id());
    memdelete(marked.root);
    for (int i = 0; i < 10; i++) Mowstead::sync_poses();
    EXPECT_EQ(Mowstead::poses.size(), 1u);
    EXPECT_EQ(Mowstead::by_body.size(), 1u);
}

TEST_F(FarmTest, limbs_swing_against_each_other_and_arms_hold_a_load) {
    const float quarter = float(Math::PI / 2);
    const struct {
        float phase, moving;
        bool carrying;
        Color limbs; // left leg, right leg, left arm, right arm
        float body_y, body_roll, lean;
    } cases[] = {
        {quarter, 1, false, {0.7f, -0.7f, -0.56f, 0.56f}, -0.0175f, 0.045f, -0.0135f},
        {-quarter, 0.5f, false, {-0.35f, 0.35f, 0.28f, -0.28f}, -0.00875f, -0.0225f, -0.00675f},
        {quarter, 1, true, {0.7f, -0.7f, 0.405f, 0.405f}, -0.0175f, 0.045f, -0.0081f},
        {0, 0, false, {0, 0, 0, 0}, 0, 0, 0},
    };
    for (const auto &row : cases) {
        Rig rig(root);
        Array parts = rig.limbs.duplicate();
        parts.push_front(rig.body);
        Mowstead::animate_parts(parts, row.phase, row.moving, row.carrying);
        for (int i = 0; i < 4; i++) EXPECT_NEAR(rig.limb(i)->get_rotation().x, row.limbs[i], 1e-5f) << i;
        EXPECT_NEAR(rig.body->get_position().y, row.body_y, 1e-6f);
        EXPECT_NEAR(rig.body->get_rotation().z, row.body_roll, 1e-6f);
        EXPECT_NEAR(rig.root->get_rotation().x, row.lean, 1e-6f);
        EXPECT_EQ(Mowstead::dirty.size(), 1u);
        memdelete(rig.root);
        Mowstead::release_poses();
    }
}

// ---- meshes and ground

TEST_F(FarmTest, simplify_merges_neighbours_that_look_alike) {
    const Vector3 up(0, 1, 0);
    const Color grey = Color::hex(0x808080FF);
    struct Vertex {
        Vector3 p, normal;
        Color color;
    };
    const struct {
        const char *what;
        Vertex a, b;
        bool merge;
    } cases[] = {
        {"same cell", {{0.1f, 0, 0}, up, grey}, {{0.9f, 0.5f, 0}, up, grey}, true},
        {"next cell", {{0.1f, 0, 0}, up, grey}, {{1.1f, 0, 0}, up, grey}, false},
        {"hard edge", {{0.1f, 0, 0}, up, grey}, {{0.1f, 0, 0}, {1, 0, 0}, grey}, false},
        {"soft edge", {{0.1f, 0, 0}, up, grey}, {{0.1f, 0, 0}, {0.3f, 0.95f, 0}, grey}, true},
        {"nearly one colour", {{0.1f, 0, 0}, up, grey}, {{0.1f, 0, 0}, up, Color::hex(0x8F8080FF)}, true},
        {"two colours", {{0.1f, 0, 0}, up, grey}, {{0.1f, 0, 0}, up, Color::hex(0x908080FF)}, false},
        {"two alphas", {{0.1f, 0, 0}, up, grey}, {{0.1f, 0, 0}, up, Color::hex(0x80808010)}, false},
    };
    for (const auto &row : cases) {
        // Two far corners set the size of a cell to 1.
        Array arrays;
        arrays.resize(Mesh::ARRAY_MAX);
        arrays[Mesh::ARRAY_VERTEX] = PackedVector3Array{Vector3(), Vector3(10, 10, 10), row.a.p, row.b.p};
        arrays[Mesh::ARRAY_NORMAL] = PackedVector3Array{-up, -up, row.a.normal, row.b.normal};
        arrays[Mesh::ARRAY_COLOR] = PackedColorArray{grey, grey, row.a.color, row.b.color};
        arrays[Mesh::ARRAY_INDEX] = PackedInt32Array{0, 1, 2, 1, 2, 3, 0, 3, 1, 2};
        Mowstead::simplify(arrays, 0);
        EXPECT_EQ(PackedVector3Array(arrays[Mesh::ARRAY_VERTEX]).size(), 4);
        Mowstead::simplify(arrays, 10);
        PackedVector3Array vertices = arrays[Mesh::ARRAY_VERTEX];
        PackedInt32Array indices = arrays[Mesh::ARRAY_INDEX];
        if (row.merge) {
            ASSERT_EQ(vertices.size(), 3) << row.what;
            expect_near(vertices[2], (row.a.p + row.b.p) / 2, 1e-6f);
            EXPECT_EQ(indices, (PackedInt32Array{0, 1, 2, 0, 2, 1})) << row.what; // one became a line
            EXPECT_NEAR(PackedColorArray(arrays[Mesh::ARRAY_COLOR])[2].r, (row.a.color.r + row.b.color.r) / 2, 1e-6f);
            EXPECT_NEAR(PackedVector3Array(arrays[Mesh::ARRAY_NORMAL])[2].length(), 1, 1e-5f);
        } else {
            EXPECT_EQ(vertices.size(), 4) << row.what;
            EXPECT_EQ(indices, (PackedInt32Array{0, 1, 2, 1, 2, 3, 0, 3, 1})) << row.what;
        }
    }
    // Everything at one point: nothing is left to draw, and nothing divides by the size.
    Array point;
    point.resize(Mesh::ARRAY_MAX);
    point[Mesh::ARRAY_VERTEX] = PackedVector3Array{up, up, up};
    point[Mesh::ARRAY_NORMAL] = PackedVector3Array{up, up, up};
    point[Mesh::ARRAY_COLOR] = PackedColorArray{grey, grey, grey};
    point[Mesh::ARRAY_INDEX] = PackedInt32Array{0, 1, 2};
    Mowstead::simplify(point, 20);
    EXPECT_EQ(PackedVector3Array(point[Mesh::ARRAY_VERTEX]), PackedVector3Array{up});
    EXPECT_TRUE(PackedInt32Array(point[Mesh::ARRAY_INDEX]).is_empty());
}

TEST_F(FarmTest, ground_tables_are_smooth_and_join_at_their_edges) {
    PackedByteArray noise;
    noise.resize(128 * 128);
    uint32_t seed = 1;
    for (int i = 0; i < 128 * 128; i++) noise[i] = uint8_t((seed = seed * 1664525 + 1013904223) >> 24);
    Array images = Mowstead::ground_tables(noise);
    Ref<Image> broad = images[0], fine = images[1];
    ASSERT_TRUE(broad.is_valid() && fine.is_valid());
    EXPECT_EQ(broad->get_size(), Vector2i(1024, 1024));
    EXPECT_EQ(broad->get_format(), Image::FORMAT_RG8);
    EXPECT_EQ(fine->get_format(), Image::FORMAT_R8);

    auto sample = [&](double f, double x, double y, double ox = 0, double oy = 0) {
        auto cell = [&](int column, int row) { return noise[(row & 127) * 128 + (column & 127)] / 255.0; };
        double u = f * x / 8 + ox - 0.5, v = f * y / 8 + oy - 0.5; // in cells of the tile
        int i = int(std::floor(u)), j = int(std::floor(v));
        double a = u - i, b = v - j;
        return (cell(i, j) * (1 - a) + cell(i + 1, j) * a) * (1 - b) +
               (cell(i, j + 1) * (1 - a) + cell(i + 1, j + 1) * a) * b;
    };
    PackedByteArray two = broad->get_data(), one = fine->get_data();
    for (int y = 0; y < 1024; y += 93) {
        for (int x = 0; x < 1024; x += 31) {
            int at = y * 1024 + x;
            EXPECT_NEAR(two[at * 2], 255 * (0.65 * sample(3, x, y) + 0.35 * sample(9, x, y)), 1.1);
            EXPECT_NEAR(two[at * 2 + 1], 255 * sample(2, x, y, 17, 3), 1.1);
            EXPECT_NEAR(one[at], 255 * (0.6 * sample(3, x, y) + 0.4 * sample(7, x, y)), 1.1);
        }
        // From the last column on to the first it is one step like any other.
        EXPECT_NEAR(two[(y * 1024 + 1023) * 2 + 1], two[y * 1024 * 2 + 1], 64);
    }
    noise.resize(100);
    EXPECT_NE(errors_of([&] { EXPECT_TRUE(Mowstead::ground_tables(noise).is_empty()); }), "");
}

TEST_F(FarmTest, square_at_finds_the_first_square_round_a_point) {
    PackedVector3Array squares{Vector3(0, 1, 0), Vector3(1.5f, 1, 0)}; // centre x, half side, centre z
    const struct {
        Vector3 p;
        int found;
    } cases[] = {{{0, 50, 0}, 0}, {{0.7f, 0, 0.9f}, 0}, {{1, 0, 0}, 1}, {{2.5f, 0, 0}, -1}, {{0, 0, -1}, -1}};
    for (const auto &row : cases) EXPECT_EQ(Mowstead::square_at(squares, row.p), row.found) << row.p.x;
    EXPECT_EQ(Mowstead::square_at(PackedVector3Array(), Vector3()), -1);
}

// ---- the library's entry

TEST_F(FarmTest, all_cores_are_known_below_their_bases) {
    const struct {
        const char *name, *base;
    } cores[] = {
        {"Mowstead", "Object"},         {"WalkerBrain", "RefCounted"},  {"WalkerCore", "Node3D"},
        {"ItemCore", "Node3D"},         {"ItemBatchCore", "Node3D"},    {"PileCore", "Node3D"},
        {"ZoneCore", "RefCounted"},     {"CashCore", "Node3D"},         {"StackCore", "Node3D"},
        {"HaulerBrain", "WalkerBrain"}, {"WorkerBrain", "WalkerBrain"}, {"CustomerBrain", "WalkerBrain"},
        {"CounterCore", "Node3D"},      {"MachineCore", "Node3D"},      {"TruckCore", "Node3D"},
        {"ConveyorCore", "Node3D"},     {"ProducerCore", "Node3D"},     {"PetCore", "Node3D"},
        {"FieldCore", "Node3D"},        {"MoneyCore", "Node3D"},
    };
    for (const auto &core : cores) {
        EXPECT_EQ(ClassDB::get_parent_class(core.name), StringName(core.base)) << core.name;
        Object *made = ClassDB::instantiate(core.name); // by the engine, without an error line
        ASSERT_NE(made, nullptr) << core.name;
        memdelete(made);
    }
}
