#include "farm_fixture.h"

#include <godot_cpp/variant/utility_functions.hpp>

class CounterTest : public FarmTest {
protected:
    FarmCounter *counter(const std::vector<const char *> &products, const char *goods = "", int n = 0) {
        FarmCounter *shop = put<FarmCounter>();
        for (const char *kind : products) shop->products.append(kind);
        shop->product = products[0];
        shop->stock = pile(goods, n);
        return shop;
    }
    static void run(CounterCore *shop, double seconds, float step) {
        for (double t = 0; t < seconds - step / 2; t += step) shop->tick(step);
    }
};

TEST_F(CounterTest, customers_come_at_the_same_pace_near_and_far) {
    const struct {
        int goods;
        bool rush;
        float interval;
    } cases[] = {{0, false, 4.2f},   {0, true, 1.35f},   {24, false, 1.4f},
                 {60, false, 0.98f}, {96, false, 0.56f}, {96, true, 0.18f}};
    for (const auto &row : cases) {
        for (bool near : {true, false}) {
            Mowstead::set_view(near ? everywhere : nowhere);
            CounterCore::set_rush(row.rush);
            FarmCounter *shop = counter({"egg"}, "egg", row.goods);
            int came = 0;
            for (double t = 0; t < 60; t += near ? 0.01 : 0.0625) { // far away in turns of 0.3 s
                shop->tick(near ? 0.01f : 0.0625f);
                int now = shop->waiting() + std::exchange(shop->buyers, 0);
                if (!now) continue;
                came += now;
                for (const Variant &walker : shop->queue) memdelete(Object::cast_to<Node>(walker));
                shop->queue.clear();
                shop->ghosts.clear();
                shop->stock->drop("egg", 999);
                fill(shop->stock, "egg", row.goods);
            }
            float interval = std::max(row.interval, near ? 0.0f : 0.3125f); // one a turn
            EXPECT_NEAR(float(came), 60 / interval, 60 / interval * 0.06f + 1) << row.goods << " " << row.rush << near;
        }
    }
}

TEST_F(CounterTest, boosts_bring_more_customers_and_calm_them_near_and_far) {
    for (bool near : {true, false}) {
        Mowstead::set_view(near ? everywhere : nowhere);
        CounterCore::set_spawn_mult(0.5f);
        CustomerBrain::patience = 2;
        FarmCounter *shop = counter({"egg"});
        shop->spawn_t = 0;
        shop->slow_join();
        play(7.5, 0.05);
        EXPECT_EQ(shop->waiting(), 4) << "one in 2.1 s " << near;
        play(165, 0.05);
        EXPECT_EQ(shop->buyers, 0) << near;
        play(20, 0.05);
        EXPECT_GT(shop->buyers, 0) << "they leave after 180 s " << near;
        shop->set_process_mode(Node::PROCESS_MODE_DISABLED);
    }
}

TEST_F(CounterTest, a_busy_stall_sells_about_as_much_wherever_somebody_looks) {
    const float IN_VIEW = -5, FAR_AWAY = 30, COMES_AND_GOES = 99; // metres from the view
    for (const float away : {FAR_AWAY, 11.f, 9.f, COMES_AND_GOES, IN_VIEW}) {
        UtilityFunctions::seed(5);
        FarmCounter *shop = counter({"egg"});
        shop->slow_join();
        for (int second = 0; second < 300; second++) {
            const float now = second / 10 % 2 ? FAR_AWAY : IN_VIEW;
            Mowstead::set_view(Rect2(away == COMES_AND_GOES ? now : away, -30, 50, 60));
            fill(shop->stock, "egg", 96 - shop->stock->count());
            play(1);
        }
        EXPECT_NEAR(shop->sold, 300 * 7.1 / (0.45 + 0.16 * 7.1), 60)
            << away << ": seven a customer, 0.45 s and 0.16 s a good";
        shop->set_process_mode(Node::PROCESS_MODE_DISABLED);
    }
}

TEST_F(CounterTest, no_more_than_five_wait) {
    for (bool near : {true, false}) {
        Mowstead::set_view(near ? everywhere : nowhere);
        FarmCounter *shop = counter({"egg"});
        run(shop, 60, 0.06f);
        EXPECT_EQ(shop->waiting(), 5);
        EXPECT_EQ(shop->ghost_count(), near ? 0 : 5);
        if (near) {
            EXPECT_EQ(Object::cast_to<Node3D>(shop->queue[4])->get_position(), Vector3(0, 0, 22));
        }
    }
}

TEST_F(CounterTest, serves_the_front_customer_one_good_at_a_time) {
    FarmCounter *shop = counter({"egg"}, "egg", 3);
    shop->spawn_t = 1e9f; // nobody else comes
    FarmWalker *first = shop->add_customer("egg", 2, shop->slot(0)),
               *second = shop->add_customer("egg", 2, shop->slot(1));
    first->walk_to({shop->slot(0)});
    run(shop, 1, 0.06f);
    EXPECT_TRUE(take_asked().empty()); // still on his way
    EXPECT_FALSE(first->bubble->is_visible());
    first->path.clear();
    run(shop, 0.3, 0.06f);
    EXPECT_TRUE(first->bubble->is_visible());
    EXPECT_EQ(count_of(take_asked(), "give egg"), 1);
    run(shop, 0.36, 0.06f);
    Lines lines = take_asked();
    EXPECT_EQ(count_of(lines, "give egg"), 1);
    EXPECT_EQ(count_of(lines, "_pay egg 2 1 false"), 1);
    EXPECT_EQ(shop->queue, Array{second});
    EXPECT_EQ(Vector3(second->path[0]), shop->slot(0));
    second->path.clear();
    shop->tick(5);
    EXPECT_EQ(count_of(take_asked(), "give"), 1); // however long the turn
    run(shop, 30, 0.06f);
    EXPECT_EQ(second->customer()->got, 1);
    // The next good goes over at once.
    fill(shop->stock, "egg", 1);
    shop->tick(0.06f);
    EXPECT_EQ(second->customer()->got, 2);
    EXPECT_FLOAT_EQ(shop->take_time(), 0.16f);
    shop->set_level_raw(2);
    EXPECT_FLOAT_EQ(shop->take_time(), 0.136f);
}

TEST_F(CounterTest, who_sees_his_good_on_the_stall_calms_down) {
    FarmCounter *shop = counter({"egg", "milk"}, "egg", 9);
    shop->spawn_t = 1e9f;
    shop->add_customer("egg", 2, shop->slot(0))->walk_to({shop->slot(0)}); // still on his way
    for (const auto &[kind, later_s] : {std::pair{"egg", 40.f}, {"milk", 50.f}}) {
        FarmWalker *customer = shop->add_customer(kind, 1, shop->slot(1));
        customer->customer()->wait = 50;
        run(shop, 10, 0.05f);
        EXPECT_NEAR(customer->customer()->wait, later_s, .2f) << kind;
    }
}

TEST_F(CounterTest, patience_ends_and_orders_change) {
    const struct {
        const char *what;
        std::vector<const char *> products;
        int eggs, milk, got;
        Lines calls; // in 100 s
    } cases[] = {
        {"leaves with nothing", {"egg"}, 0, 0, 0, {"_pay egg 0 0.4 false"}},
        {"pays for what he has", {"egg"}, 0, 0, 1, {"serve 1", "_pay egg 1 0.4 false"}},
        {"takes the other good",
         {"egg", "milk"},
         0,
         9,
         0,
         {"change_order milk", "give milk", "give milk", "serve 2", "_pay milk 2 1 false"}},
        {"has begun already", {"egg", "milk"}, 0, 9, 1, {"serve 1", "_pay egg 1 0.4 false"}},
    };
    for (const auto &row : cases) {
        FarmCounter *shop = counter(row.products, "egg", row.eggs);
        fill(shop->stock, "milk", row.milk);
        shop->spawn_t = 1e9f;
        FarmWalker *customer = shop->add_customer("egg", 2, shop->slot(0)),
                   *next = shop->add_customer("egg", 1, shop->slot(1));
        customer->customer()->got = row.got;
        take_asked();
        for (int i = 0; i < 1500 && shop->queue.size() == 2; i++) {
            customer->customer()->wait += 0.07f; // as the customer's own steps do
            shop->tick(0.07f);
        }
        EXPECT_EQ(take_asked(), row.calls) << row.what;
        EXPECT_TRUE(customer->customer()->leaving);
        EXPECT_FALSE(customer->bubble->is_visible());
        EXPECT_EQ(Vector3(customer->path[customer->path.size() - 1]), Vector3(2.3f, 0, 24));
        EXPECT_EQ(Vector3(next->path[0]), shop->slot(0));
    }
}

TEST_F(CounterTest, sells_to_records_while_nobody_looks) {
    Mowstead::set_view(nowhere);
    const struct {
        const char *what;
        int level, stock;
        CounterCore::Ghost ghost;
        float seconds; // until the sale
        const char *pay;
    } cases[] = {
        {"three eggs", 1, 9, {"egg", 3, false, 0, false}, 0.93f, "_pay egg 3 1 true"},
        {"a fast counter", 5, 9, {"egg", 8, false, 0, false}, 1.118f, "_pay egg 8 1 true"},
        {"an important customer", 1, 9, {"egg", 3, true, 0, false}, 1.25f, "_pay egg 5 1 true"},
        {"has waited", 1, 9, {"egg", 3, false, 45, false}, 0.93f, "_pay egg 3 0.7 true"},
        {"sold out", 1, 0, {"egg", 3, false, 0, false}, 90, "_pay egg 0 0.4 true"},
        {"not enough", 1, 2, {"egg", 3, false, 0, false}, 90, "_pay egg 2 0.4 true"},
    };
    for (const auto &row : cases) {
        FarmCounter *shop = counter({"egg"}, "egg", row.stock);
        shop->level = row.level;
        shop->spawn_t = 1e9f;
        shop->ghosts.push_back(row.ghost);
        take_asked();
        float seconds = 0;
        for (; seconds < 200 && asked.empty(); seconds += 0.3f) shop->tick(0.3f);
        EXPECT_NEAR(seconds, row.seconds, 0.31f) << row.what;
        EXPECT_EQ(take_asked(), Lines{row.pay}) << row.what;
        EXPECT_EQ(shop->stock->count(), std::max(0, row.stock - shop->sold));
        EXPECT_EQ(shop->ghost_count(), 0);
        EXPECT_TRUE(shop->settle_pending);
    }

    // A customer who has waited three seconds asks for something that is there.
    FarmCounter *shop = counter({"egg", "milk"}, "milk", 9);
    shop->spawn_t = 1e9f;
    shop->ghosts.push_back({"egg", 2, false, 0, false});
    run(shop, 3.6, 0.3f);
    EXPECT_EQ(text_of(shop->ghosts[0].kind), "milk");
    EXPECT_GT(shop->ghosts[0].wait, 9);

    // When the player comes near, the customer appears as a person who has waited as long.
    Mowstead::set_view(everywhere);
    shop->settle_pending = true;
    float wait = shop->ghosts[0].wait;
    take_asked();
    shop->tick(0.01f);
    EXPECT_EQ(shop->ghost_count(), 0);
    auto *person = Object::cast_to<FarmWalker>(shop->queue[0]);
    EXPECT_EQ(person->get_position(), shop->slot(0));
    EXPECT_NEAR(person->customer()->wait, wait, 0.02f);
    EXPECT_EQ(count_of(take_asked(), "settle_cash"), 1);
    EXPECT_NE(errors_of([&] {
                  shop->pop_ghost();
                  EXPECT_TRUE(shop->peek_ghost().is_empty());
              }),
              "");
}

TEST_F(CounterTest, a_full_stall_sells_more_to_everybody) {
    Mowstead::set_view(nowhere);
    for (int goods : {24, 96}) {
        FarmCounter *shop = counter({"egg"}, "egg", goods);
        int least = 99, most = 0, important = 0;
        for (int i = 0; i < 2000; i++) shop->spawn_ghost(false);
        for (const CounterCore::Ghost &ghost : shop->ghosts) {
            least = std::min(least, ghost.n);
            most = std::max(most, ghost.n);
            important += ghost.vip;
        }
        EXPECT_EQ(least, goods == 24 ? 2 : 6);
        EXPECT_EQ(most, goods == 24 ? 4 : 8);
        EXPECT_NEAR(important, 140, 60);
    }
}

// ---- machines

class MachineTest : public FarmTest {
protected:
    FarmMachine *machine(const Dictionary &recipe, const Dictionary &flavors = Dictionary()) {
        FarmMachine *mill = put<FarmMachine>();
        mill->recipe = recipe;
        mill->flavors = flavors;
        mill->input = pile();
        mill->output = pile();
        mill->smoke = put<CPUParticles3D>();
        mill->slow_join();
        return mill;
    }
    static Dictionary needs(const char *kind, int n) {
        Dictionary all;
        all[kind] = n;
        return all;
    }
};

TEST_F(MachineTest, makes_goods_faster_with_its_level) {
    const struct {
        int level;
        float seconds;
    } cases[] = {{1, 1.6f}, {2, 0.992f}, {5, 0.61504f}, {9, 0.23642f}, {10, 0.20558f}, {13, 0.18186f}};
    for (const auto &row : cases) {
        for (bool near : {true, false}) {
            Mowstead::set_view(near ? everywhere : nowhere);
            FarmMachine *mill = machine(needs("wheat", 1));
            mill->set_level_raw(row.level);
            EXPECT_NEAR(mill->interval(), row.seconds, 1e-4f);
            fill(mill->input, "wheat", 60);
            for (int i = 0; i < 90; i++) { // 6 s
                mill->tick(1 / 15.0f);
                mill->output->drop("flour", 99);
            }
            EXPECT_NEAR(float(mill->made), 6 / row.seconds, 1.5f + (near ? 0 : 0.25f / row.seconds)) << row.level;
        }
    }
    MachineCore::set_boost(2);
    EXPECT_FLOAT_EQ(machine(needs("wheat", 1))->interval(), 0.8f);
}

TEST_F(MachineTest, runs_only_with_goods_room_and_water) {
    const struct {
        const char *what;
        int level, wheat, flour, pending;
        float water; // below 0: needs none
        bool runs;
    } cases[] = {
        {"all is there", 1, 2, 39, 0, -1, true},  {"one too few", 1, 1, 0, 0, -1, false},
        {"output full", 4, 2, 40, 0, -1, false},  {"full with what waits", 1, 2, 30, 10, -1, false},
        {"higher level", 4, 2, 30, 10, -1, true}, {"dry", 1, 2, 0, 0, 0, false},
        {"watered", 1, 2, 0, 0, 0.5f, true},
    };
    for (const auto &row : cases) {
        FarmMachine *mill = machine(needs("wheat", 2));
        mill->level = row.level;
        mill->meat_pending = row.pending;
        fill(mill->input, "wheat", row.wheat);
        fill(mill->output, "flour", row.flour);
        Dictionary tank;
        tank["level"] = row.water;
        if (row.water >= 0) mill->set_meta("water", tank);
        mill->make_t = 1.5f;
        mill->tick(0.2f);
        EXPECT_EQ(mill->smoke->is_emitting(), row.runs) << row.what;
        EXPECT_EQ(mill->made, row.runs) << row.what;
        mill->tick(0.01f);
        if (!row.runs) {
            EXPECT_EQ(mill->make_t, 0);
        }
    }
}

TEST_F(MachineTest, a_long_turn_makes_eight_at_most_and_a_worker_may_fail_to_come) {
    FarmMachine *mill = machine(needs("calf", 1));
    mill->by_worker = true;
    mill->product = "meat";
    mill->level = 9;
    fill(mill->input, "calf", 30);
    mill->tick(2.5f);
    EXPECT_EQ(mill->made, 8);
    EXPECT_LE(mill->make_t, mill->interval());
    mill->input->drop("calf", 99);
    for (int i = 0; i < 44; i++) mill->tick(1);
    EXPECT_EQ(mill->output->count(), 0);
    mill->tick(1.1f);
    EXPECT_EQ(mill->output->count_kind("meat"), 8);
    EXPECT_EQ(mill->meat_pending, 0);
}

TEST_F(MachineTest, makes_the_flavour_of_which_fewest_wait) {
    Dictionary flavors;
    flavors["vanilla"] = needs("milk", 1);
    flavors["cherry"] = needs("berry", 2);
    Dictionary recipe = needs("milk", 1);
    recipe["berry"] = 2;
    const struct {
        int milk, berries, vanilla, cherry;
        const char *uncapped, *capped;
        int64_t missing; // bits: milk, berry
    } cases[] = {
        {1, 2, 0, 0, "vanilla", "vanilla", 0},
        {1, 2, 1, 0, "cherry", "cherry", 0},
        {1, 1, 9, 0, "vanilla", "vanilla", 0},
        {1, 0, 20, 0, "vanilla", "", 0},
        {0, 1, 0, 0, "", "", 3},
        {0, 0, 20, 0, "", "", 3},
    };
    for (const auto &row : cases) {
        FarmMachine *churn = machine(recipe, flavors);
        fill(churn->input, "milk", row.milk);
        fill(churn->input, "berry", row.berries);
        fill(churn->output, "vanilla", row.vanilla);
        fill(churn->output, "cherry", row.cherry);
        EXPECT_EQ(text_of(churn->flavor(false)), row.uncapped);
        EXPECT_EQ(text_of(churn->flavor(true)), row.capped);
        EXPECT_EQ(churn->missing_mask(), row.missing);
        churn->tick(0.1f);
        EXPECT_EQ(churn->smoke->is_emitting(), *row.capped != 0);
    }
}
