#include "farm_fixture.h"

class StackTest : public FarmTest {
protected:
    FarmStack *stack = nullptr;

    void SetUp() override {
        FarmTest::SetUp();
        batcher(); // moves the goods
    }
    FarmStack *carry(int capacity, const char *kind = "", int n = 0, const Vector3 &at = Vector3()) {
        stack = put<FarmStack>(at);
        stack->capacity = capacity;
        load(kind, n);
        return stack;
    }
    void load(const char *kind, int n) {
        for (int i = 0; i < n; i++) stack->add(good(kind, stack->get_global_position()));
    }
    ItemCore *item(int i) const { return stack->items[size_t(i)]; }
    std::string shown() const {
        std::string all;
        for (const ItemCore *good : stack->items) all += good->is_visible() ? 'x' : '-';
        return all;
    }
};

TEST_F(StackTest, columns_and_room_follow_the_capacity) {
    const struct {
        int capacity, max_cols, cols;
    } columns[] = {{14, 3, 1}, {15, 3, 2}, {26, 3, 2}, {27, 3, 3}, {99, 1, 1}};
    for (const auto &row : columns) {
        carry(row.capacity)->max_cols = row.max_cols;
        EXPECT_EQ(stack->cols(), row.cols) << row.capacity;
    }
    carry(10, "calf", 2);
    Node3D *horse = put<Node3D>(), *cart = put<Node3D>();
    stack->set_cart(cart);
    stack->cart_cap = 7;
    EXPECT_EQ(stack->total_cap(), 10); // no horse pulls the cart yet
    stack->set_helper(horse);
    EXPECT_EQ(stack->total_cap(), 27);
    memdelete(cart);
    EXPECT_EQ(stack->total_cap(), 20);
    EXPECT_EQ(stack->space(), 18);
    memdelete(horse);
    EXPECT_EQ(stack->get_helper(), nullptr);
    EXPECT_EQ(stack->total_cap(), 10);
}

TEST_F(StackTest, goods_stand_in_columns_and_sway) {
    carry(20, "egg", 3);
    item(0)->height = 0.5f;
    expect_near(item(0)->target, Vector3(-0.31f, 0.95f, -0.55f));
    expect_near(item(1)->target, Vector3(0.31f, 0.95f, -0.55f));
    play(1);
    expect_near(item(2)->get_global_position(), Vector3(-0.31f, 1.45f, -0.55f), 0.006f);
    EXPECT_NEAR(stack->top_height(), 0.8f, 1e-5f);
    for (const ItemCore *good : stack->items) EXPECT_FALSE(good->is_awake());

    load("egg", 17);
    for (int i = 0; i < 240; i++) {
        stack->set_position(stack->get_position() + Vector3(4.0f / 60, 0, 0));
        frame();
    }
    EXPECT_NEAR(stack->get_sway().x, -0.14f, 1e-3f);
    EXPECT_NEAR(item(16)->target.x - (stack->get_position().x - 0.31f), -0.084f, 2e-3f); // the ninth row
    EXPECT_FLOAT_EQ(item(0)->follow_speed, 30);
    EXPECT_FLOAT_EQ(item(10)->follow_speed, 26);

    // Out of the view it stands still and is laid out whole when it comes back.
    Mowstead::set_view(nowhere);
    Vector3 before = item(5)->target;
    stack->set_position(Vector3(50, 0, 0));
    frame();
    EXPECT_EQ(item(5)->target, before);
    Mowstead::set_view(everywhere);
    frame();
    EXPECT_GT(item(5)->target.x, 49);

    stack->set_side(1);
    frame();
    EXPECT_NEAR(item(0)->target.x, 50 - 0.31f + 1, 0.01f);
    while (ItemCore *top = stack->take()) memdelete(top);
    take_asked();
    frame();
    EXPECT_EQ(take_asked(), (Lines{"_ropes 0", "_herd_sign 0", "_count_sign"}));
    EXPECT_TRUE(StackCore::loaded.empty());
    EXPECT_EQ(stack->get_sway(), Vector3());
    frame();
    EXPECT_TRUE(asked.empty());
}

TEST_F(StackTest, the_ropes_are_gone_when_a_shopper_comes_again) {
    carry(20, "calf", 2);
    frame();
    while (ItemCore *calf = stack->take()) memdelete(calf);
    take_asked();
    root->remove_child(stack);
    EXPECT_EQ(take_asked(), (Lines{"_ropes 0", "_herd_sign 0", "_count_sign"}));

    root->add_child(stack);
    load("egg", 1);
    frame();
    EXPECT_EQ(StackCore::loaded.size(), 1u);
    root->remove_child(stack); // and comes back with its load
    EXPECT_TRUE(StackCore::loaded.empty());
    root->add_child(stack);
    EXPECT_EQ(StackCore::loaded.size(), 1u);
}

TEST_F(StackTest, nobody_finds_a_load_hanging_where_its_carrier_has_been) {
    for (float looks_at : {100.0f, 130.0f}) { // where the egg was picked up, and the calf
        Mowstead::set_view(nowhere);
        carry(20, "egg", 1, Vector3(100, 0, 0));
        stack->set_position(Vector3(130, 0, 0));
        load("calf", 1);
        stack->set_position(Vector3(200, 0, 0));
        play(1);
        EXPECT_NEAR(item(0)->get_global_position().x, 100, 1); // costs nothing while nobody looks

        Mowstead::set_view(Rect2(looks_at - 17, -5, 10, 10)); // the player comes near
        take_asked();
        frame();
        EXPECT_EQ(count_of(take_asked(), "_ropes 0"), 1);
        for (int i = 0; i < 2; i++) EXPECT_NEAR(item(i)->get_global_position().x, 200, 1) << looks_at;

        stack->set_position(Vector3(230, 0, 0));
        play(1);
        EXPECT_NEAR(item(0)->get_global_position().x, 200, 1); // and is left alone again
    }
}

TEST_F(StackTest, a_customer_shows_four_and_gives_the_hidden_ones_first) {
    carry(99);
    stack->max_cols = 1;
    stack->show_max = 4;
    load("egg", 3);
    load("milk", 3);
    play(1);
    EXPECT_EQ(count_of(take_asked(), "_count_sign"), 1);
    EXPECT_EQ(shown(), "xxxx--");
    EXPECT_EQ(stack->take("hay"), nullptr);
    EXPECT_TRUE(take_asked().empty());
    ItemCore *top = stack->take();
    EXPECT_TRUE(top->is_visible());
    expect_near(top->get_global_position(), stack->top_global());
    EXPECT_EQ(stack->take("egg")->kind, String("egg"));
    play(0.2);
    EXPECT_EQ(shown(), "xxxx"); // the fifth moved up
    EXPECT_EQ(stack->count_kind("milk"), 2);
    EXPECT_TRUE(stack->has_kind("egg"));
}

TEST_F(StackTest, what_is_too_much_rides_on_a_horse_or_its_cart) {
    const struct {
        Vector2i grid; // 0: no cart
        std::vector<Vector3> slots;
    } cases[] = {
        {{0, 0}, {{-0.31f, 0, -0.3f}, {0.31f, 0, -0.3f}, {-0.31f, 0, 0.3f}, {0.31f, 0, 0.3f}, {-0.31f, 0.3f, -0.3f}}},
        {{2, 2}, {{-0.23f, 0, -0.23f}, {0.23f, 0, -0.23f}, {-0.23f, 0, 0.23f}, {0.23f, 0, 0.23f}}},
        {{3, 2}, {{-0.46f, 0, -0.23f}, {0, 0, -0.23f}, {0.46f, 0, -0.23f}, {-0.46f, 0, 0.23f}}},
    };
    for (const auto &row : cases) {
        Node3D *horse = put<Node3D>(Vector3(5, 1, 0)), *cart = put<Node3D>(Vector3(9, 0, 0));
        carry(10);
        stack->set_helper(horse);
        Vector3 at = horse->get_position();
        if (row.grid.x) {
            stack->set_cart(cart);
            stack->cart_grid = row.grid;
            at = cart->get_position();
        }
        load("egg", 10 + int(row.slots.size()));
        for (int pass = 0; pass < 2; pass++) { // as added, then as laid out
            for (size_t i = 0; i < row.slots.size(); i++) expect_near(item(10 + int(i))->target, at + row.slots[i]);
            frame();
        }
        // The horse goes: with the next move all of it stands in the carrier's own columns.
        memdelete(horse);
        stack->set_position(Vector3(-5, 0, 0));
        frame();
        EXPECT_LT(item(10)->target.x, -4);
    }
    // Eight are shown on a horse.
    carry(10)->show_max = 4;
    stack->set_helper(put<Node3D>());
    load("egg", 20);
    play(1);
    EXPECT_EQ(shown(), "xxxx------xxxxxxxx--");
}

TEST_F(StackTest, animals_follow_in_formation) {
    carry(20, "hen", 5);
    expect_near(stack->herd_slot(0, true), Vector3(-0.51f, 0, 0.7f));
    expect_near(stack->herd_slot(4, true), Vector3(-0.408f, 0, 1.08f));
    take_asked();
    frame();
    Lines lines = take_asked();
    EXPECT_EQ(count_of(lines, "_rope "), 0);
    EXPECT_EQ(count_of(lines, "_ropes 0"), 1);

    load("calf", 3); // one calf makes it a large herd
    take_asked();
    frame();
    lines = take_asked();
    EXPECT_EQ(count_of(lines, "_rope "), 1); // the sixth animal; two more are not shown
    EXPECT_EQ(count_of(lines, "_herd_sign 8"), 1);
    EXPECT_EQ(count_of(lines, "_ropes 1"), 1);
    EXPECT_EQ(shown(), "xxxxxx--");
    const Vector3 slots[] = {{-0.62f, 0, 0.95f}, {0, 0, 0.95f}, {0.62f, 0, 0.95f}, {-0.434f, 0, 1.73f}};
    for (int i = 0; i < 4; i++) expect_near(item(i)->target, slots[i]);

    memdelete(stack->take("hen"));
    frame();
    EXPECT_EQ(shown(), "xxxxxx-");
    expect_near(item(5)->get_global_position(), stack->herd_slot(5, false)); // came back at its place
    // Whichever way the carrier looks, the animals come to rest.
    for (float yaw : {-3.0f, 0.0f, 3.0f}) {
        stack->set_rotation(Vector3(0, yaw, 0));
        play(6);
        EXPECT_FALSE(item(0)->is_awake()) << yaw;
    }
}
