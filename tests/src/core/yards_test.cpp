/*
 * Checks the parts of the farm that run by themselves: yards, trucks, belts, fields and pets. Most
 * nodes have their own processing switched off after joining, so that a test alone decides how
 * much time passes, by calling _process or tick with a fixed step. Several tests repeat the same
 * run in view and out of view, because a node may then work in coarser turns but has to give the
 * same result. Calls to the outside are read from the list behind take_asked, which is emptied
 * with each reading.
 */
#include "farm_fixture.h"

class YardsTest : public FarmTest {
protected:
    // The room is the limit of the tray, at which the yard stops. Processing is switched off after
    // core_join, so that frames do not add time to what run gives.
    FarmYard *yard(int room = 12, bool carried = false) {
        FarmYard *coop = put<FarmYard>();
        PileCore *tray = pile();
        tray->max_items = room;
        coop->core_join(tray, put<Node3D>(), carried, 120);
        coop->set_process(false); // the tests step it
        return coop;
    }
    // A yard without a trough needs no feed; calling this makes it depend on the corn put in here.
    // The label shows whether it counts as hungry.
    PileCore *trough(FarmYard *coop, int feed) {
        coop->set_trough(pile("corn", feed));
        coop->set_hungry_label(put<Node3D>());
        return coop->trough;
    }
    // Half a step is taken off the end so that rounding in the sum of the steps cannot add a turn:
    // 5 s at 0.05 are 100 calls.
    template <typename T> static void run(T *node, double seconds, double step = 0.05) {
        for (double t = 0; t < seconds - step / 2; t += step) node->_process(step);
    }
    static int at(const Lines &lines, const std::string &line) {
        return int(std::find(lines.begin(), lines.end(), line) - lines.begin());
    }
};

TEST_F(YardsTest, a_yard_makes_goods_until_its_tray_is_full) {
    for (bool near : {true, false}) {
        Mowstead::set_view(near ? everywhere : nowhere);
        FarmYard *coop = yard(3);
        run(coop, 5);
        // One product takes about two seconds. Ten seconds would be enough for more than three, so
        // the third marks the limit of the tray and not of the time.
        EXPECT_EQ(coop->products, 2);
        run(coop, 5);
        EXPECT_EQ(coop->products, 3);
        EXPECT_TRUE(coop->full->is_visible());
        EXPECT_EQ(coop->animations > 0, near);
        memdelete(coop->tray->take());
        run(coop, 3);
        EXPECT_EQ(coop->products, 4);
        Mowstead::set_view(everywhere);
        coop->animated = 0;
        coop->_process(0.01);
        EXPECT_LE(coop->animated, 0.1f); // however long nobody looked
    }
    FarmYard *dry = yard();
    // A Dictionary is a shared reference: the level changed through tank further down reaches the
    // yard without another set_meta.
    Dictionary tank;
    tank["level"] = 0;
    dry->set_meta("water", tank);
    run(dry, 5);
    EXPECT_EQ(dry->products, 0);
    tank["level"] = 4; // the water manager's own record
    run(dry, 5);
    EXPECT_EQ(dry->products, 2);
}

TEST_F(YardsTest, a_yard_that_has_not_joined_does_nothing) {
    // Its own processing is left on here, so play really calls it while its tray is still unset.
    FarmYard *coop = put<FarmYard>();
    play(3);
    EXPECT_EQ(coop->animations + coop->products, 0);
}

TEST_F(YardsTest, a_yard_makes_as_much_out_of_view_as_in_view) {
    for (bool near : {true, false}) {
        Mowstead::set_view(near ? everywhere : nowhere);
        FarmYard *coop = yard(999);
        coop->seconds = 0.7f;
        // 140.5 / 0.7 is 200.7, so 200 products are complete and the count is well away from the
        // next one. Small steps would show time lost between two turns.
        run(coop, 140.5, 1.0 / 60);
        EXPECT_EQ(coop->products, 200) << near;
        FarmYard *big = yard(999);
        // Several products fall due in one turn out of view, and all of them must be made;
        // stopping at one a turn would fall far short of 200.
        big->seconds = 0.1f; // less than a turn out of view
        run(big, 20, 1.0 / 60);
        EXPECT_NEAR(big->products, 200, 3) << near;
    }
}

TEST_F(YardsTest, a_starved_yard_makes_up_for_nothing_when_it_is_fed) {
    FarmYard *coop = yard(99);
    PileCore *feed = trough(coop, 0);
    run(coop, 30);
    fill(feed, "corn", 20);
    run(coop, 1);
    // During the 30 s without feed one product became ready and waited. It is made as soon as
    // there is corn, and the time beyond it is lost.
    EXPECT_EQ(coop->products, 1); // the one that was ready
    EXPECT_TRUE(coop->hungry_label->is_visible());
    run(coop, 8.5);
    // At two seconds each, the 9.5 s since feeding give four more. Making up for the hungry time
    // would give many more than five.
    EXPECT_EQ(coop->products, 5);
    EXPECT_FALSE(coop->hungry_label->is_visible());
}

TEST_F(YardsTest, catches_wait_for_the_farm_hand) {
    // With carried set, a product is counted as pending until somebody brings it to the tray.
    // Pending catches use up room as well, so the pond stops at four with an empty tray.
    FarmYard *pond = yard(4, true);
    run(pond, 9);
    EXPECT_EQ(pond->catch_pending, 4);
    EXPECT_EQ(pond->products, 4);
    EXPECT_FALSE(pond->full->is_visible()); // nothing lies in the tray yet
    EXPECT_EQ(count_of(take_asked(), "deliver_catch"), 0);
    run(pond, 19);
    // The request is made once for the whole catch and not repeated while it waits.
    EXPECT_EQ(count_of(take_asked(), "deliver_catch"), 1);
}

TEST_F(YardsTest, animals_eat_starve_and_fall_sick) {
    FarmYard *coop = yard(99);
    PileCore *feed = trough(coop, 2);
    run(coop, 7);
    EXPECT_EQ(coop->products, 2); // the third waits for feed
    EXPECT_GT(coop->hunger, 0);
    fill(feed, "corn", 1);
    // One corn is used for each product. The third was already due, so a step of 0.01 s is enough
    // once the corn is there.
    coop->_process(0.01);
    EXPECT_EQ(coop->products, 3);

    // A yard that buys for itself does so without reporting late feed, while one with a feeder
    // reports and buys three times each. The last number depends on falls_sick: hunger starts
    // again from 0 if the animals fell sick, and from 55 if they did not, so that it does not
    // strike again at once.
    const struct {
        bool buys, feeder, falls_sick;
        int asked_late, bought; // in 20 s without feed
        float hunger_after_75;
    } cases[] = {{false, false, true, 3, 0, 0}, {false, true, false, 3, 3, 55}, {true, false, true, 0, 7, 0}};
    for (const auto &row : cases) {
        coop = yard(99);
        trough(coop, 0);
        coop->buys = row.buys;
        coop->feeder = row.feeder;
        coop->falls_sick = row.falls_sick;
        take_asked();
        run(coop, 20);
        Lines lines = take_asked();
        EXPECT_EQ(count_of(lines, "_bought_feed"), 1);
        EXPECT_EQ(count_of(lines, "_feed_late"), row.asked_late);
        EXPECT_EQ(count_of(lines, "_buy_feed"), row.bought);
        EXPECT_TRUE(coop->hungry_label->is_visible());
        run(coop, 54.5);
        EXPECT_EQ(count_of(take_asked(), "sicken_hunger"), 0);
        // The two runs before add up to 74.5 s and this one leads to 75.15 s, so the call has to
        // come between them, and just once.
        run(coop, 0.65);
        EXPECT_EQ(count_of(take_asked(), "sicken_hunger"), 1);
        EXPECT_NEAR(coop->hunger, row.hunger_after_75, 0.2f);
    }

    // With a full tray nobody works, so nobody gets hungry; hunger falls three times as fast as it rises.
    coop = yard(0);
    trough(coop, 0);
    coop->hunger = 30;
    run(coop, 5);
    // It falls by 3 a second, which takes 15 off in five seconds.
    EXPECT_NEAR(coop->hunger, 15, 0.2f);
    // The time left until the next overwork call is set close to its end. After the call it starts
    // again from a high value, so the second half of the run brings no other.
    coop->work_t = 1;
    take_asked();
    run(coop, 2);
    EXPECT_EQ(count_of(take_asked(), "overwork"), 1);
    EXPECT_GT(coop->work_t, 290);
}

// ---- trucks

TEST_F(YardsTest, a_truck_comes_waits_and_leaves) {
    // With good_time 10, the full rate holds at 5 s, drops to 0.75 at 15 s and to 0.5 at 30 s. The
    // truck gives up at 40 s, four times good_time. With nothing ordered it counts as full on
    // arrival.
    const struct {
        const char *what;
        int ordered, loaded_at; // seconds of waiting; -1: never
        Lines calls;
        float waited;
    } cases[] = {
        {"fast", 3, 5, {"arrive", "on_full 1"}, 5},
        {"slow", 3, 15, {"arrive", "on_full 0.75"}, 15},
        {"very slow", 3, 30, {"arrive", "hurry", "on_full 0.5"}, 30},
        {"never", 3, -1, {"arrive", "hurry", "on_late"}, 40},
        {"nothing ordered", 0, -1, {"arrive", "on_full 1"}, 0},
    };
    for (const auto &row : cases) {
        for (bool near : {true, false}) {
            Mowstead::set_view(near ? everywhere : nowhere);
            FarmTruck *truck = put<FarmTruck>();
            PileCore *bed = pile("hay", 9); // not ordered: no matter
            truck->core_join(bed);
            truck->set_process(false);
            truck->good_time = 10;
            if (row.ordered) truck->order["egg"] = row.ordered;
            take_asked();
            // A thousand steps are 50 s, enough for the longest wait of 40 s, and the limit keeps
            // the loop finite if the truck should stay.
            for (int i = 0; i < 1000 && truck->state != TruckCore::LEAVE; i++) {
                truck->_process(0.05);
                // The eggs are put in once: as soon as some lie in the bed, this no longer
                // applies.
                if (truck->state == TruckCore::WAIT && row.loaded_at >= 0 && truck->elapsed >= float(row.loaded_at) &&
                    !bed->count_kind("egg"))
                    fill(bed, "egg", row.ordered);
            }
            EXPECT_EQ(take_asked(), row.calls) << row.what;
            EXPECT_NEAR(truck->elapsed, row.waited, 0.6f) << row.what;
            EXPECT_EQ(truck->boards > 0, near && row.ordered);
            // The board is brought up to date at most ten times in a second of waiting, however
            // short the steps are; the one on top is the first.
            EXPECT_LE(truck->boards, 10 * truck->elapsed + 1);
        }
    }
}

// ---- belts

TEST_F(YardsTest, a_belt_carries_what_its_end_needs) {
    // Builds a belt 7 units long, 4 along x and 3 along z, with its own pile at the end. The
    // accepted amounts are copied, because later rows change them on one belt and must not touch
    // the next.
    auto belt = [&](PileCore *from, const Dictionary &accepts) {
        ConveyorCore *made = put<ConveyorCore>();
        Ref<ZoneCore> end(memnew(ZoneCore));
        end->mode = "give";
        end->pile = pile();
        end->accepts = accepts.duplicate();
        made->set_src(from);
        made->set_dst(end);
        made->set_kinds({"egg", "milk"});
        made->core_join({Vector3(0, 0, 0), Vector3(4, 0, 0), Vector3(4, 0, 3)}, nullptr);
        made->set_process(false);
        return made;
    };
    Dictionary accepts;
    accepts["egg"] = 10;
    accepts["milk"] = 8;
    for (double step : {1 / 60.0, 0.1}) {
        Mowstead::set_view(step < 0.1 ? everywhere : nowhere);
        PileCore *from = pile("egg", 20);
        fill(from, "milk", 4);
        ConveyorCore *line = belt(from, accepts);
        const struct {
            float d;
            Vector3 at;
        } points[] = {{2, {2, 0, 0}}, {5, {4, 0, 1}}, {9, {4, 0, 3}}, {-1, {0, 0, 0}}};
        for (const auto &row : points) expect_near(line->pos_at(row.d), row.at);

        run(line, 3, step);
        // One every 0.75 units of way at two units a second, seen or not.
        EXPECT_NEAR(double(line->items.size()), 8, 1);
        // The item sent first leads, so distances fall from front to back and neighbours keep at
        // least the spacing.
        for (size_t i = 1; i < line->distances.size(); i++)
            EXPECT_GE(line->distances[i - 1] - line->distances[i], line->spacing - 1e-4f);
        run(line, 20, step);
        PileCore *end = line->dst->pile;
        // There were 20 eggs, but the end takes ten. Those on their way must count against that
        // room, otherwise some would be stuck on the belt at the end.
        EXPECT_EQ(end->count_kind("egg"), 10);
        EXPECT_EQ(end->count_kind("milk"), 4);
        EXPECT_TRUE(line->items.empty()); // nothing is sent that has no room
        EXPECT_EQ(from->count_kind("egg"), 10);
    }
    Mowstead::set_view(everywhere);
    const struct {
        const char *what;
        float force_after;
        bool active, accepts;
        int delivered; // in 3 s at a full end
    } cases[] = {{"waits", -1, true, true, 0},
                 {"forced", 1, true, true, 2},
                 {"closed", 1, false, true, 0},
                 {"not its goods", 1, true, false, 0}};
    for (const auto &row : cases) {
        ConveyorCore *line = belt(pile("egg", 20), accepts);
        line->force_after = row.force_after;
        // In 3.4 s the first egg gets 6.8 of the 7 units, so the belt is loaded but nothing has
        // been delivered when the room is taken away below.
        run(line, 3.4);
        ASSERT_GE(line->items.size(), 5u);
        line->dst->active = row.active;
        line->dst->accepts["egg"] = 0;
        if (!row.accepts) line->dst->accepts.clear();
        int before = line->dst->pile->count();
        run(line, 3.3);
        // The first egg arrives after 0.1 s and is forced in a second later. The next needs 0.375
        // s to move up by 0.75 units and waits its own second, to about 2.5 s; a third would need
        // until 3.85 s. A closed end or one that does not take the goods is not forced.
        EXPECT_EQ(line->dst->pile->count() - before, row.delivered) << row.what;
    }
    put<ConveyorCore>()->_process(1); // without points or an end

    // A belt runs smoothly where its path is seen; its node stands at the origin.
    for (float looks_at : {200.0f, 0.0f}) {
        ConveyorCore *line = belt(pile("egg", 20), accepts);
        line->core_join({Vector3(200, 0, 0), Vector3(204, 0, 0)}, nullptr);
        // At 200 the view covers the path but not the node, at 0 the other way round. Only the
        // first sends an egg within 0.1 s; the other belt is still gathering time for its coarser
        // turn.
        Mowstead::set_view(Rect2(looks_at, -5, 10, 10));
        run(line, 0.1);
        EXPECT_EQ(line->items.size(), looks_at == 200 ? 1u : 0u);
    }
}

// ---- fields

class FieldTest : public FarmTest {
protected:
    Ref<MultiMesh> plants;

    // Each call replaces plants, so size and the checks on plants refer to the field built last.
    FieldCore *field(const Rect2 &rect) {
        plants = Ref<MultiMesh>(memnew(MultiMesh));
        plants->set_transform_format(MultiMesh::TRANSFORM_3D);
        FieldCore *made = put<FieldCore>();
        made->core_build(plants, rect, true, 0.1f);
        return made;
    }
    void TearDown() override {
        // Otherwise the member would hold the mesh until the test object is destroyed, which is
        // after FarmTest::TearDown.
        plants.unref();
        FarmTest::TearDown();
    }
    // The length of the upright axis is the height scale of the plant; a harvested plant keeps its
    // index and is shrunk to almost nothing.
    float size(int cell) const { return plants->get_instance_transform(cell).basis.get_column(1).length(); }
};

TEST_F(FieldTest, plants_are_harvested_round_a_point) {
    FieldCore *wheat = field(Rect2(10, -20, 6.6f, 7.6f));
    ASSERT_EQ(wheat->nx * wheat->nz, 270);
    for (const Transform3D &plant : wheat->cell_xf) EXPECT_TRUE(wheat->contains(plant.origin));
    EXPECT_FALSE(wheat->regrowing());

    // The height of 5 must not matter: the expected number is counted from x and z alone.
    const Vector3 p(13, 5, -16);
    int near = 0;
    for (const Transform3D &plant : wheat->cell_xf)
        near += Vector2(plant.origin.x - p.x, plant.origin.z - p.z).length() <= 0.55f;
    // The last argument limits how many are taken. The next call, without a limit, gets the rest
    // of the circle, and then nothing is left there.
    EXPECT_EQ(wheat->collect_at(p, 0.55f, 3), 3);
    EXPECT_EQ(wheat->collect_at(p, 0.55f), near - 3);
    EXPECT_EQ(wheat->collect_at(p, 0.55f), 0);
    EXPECT_EQ(wheat->alive_n, 270 - near);
    int hidden = 0;
    for (int i = 0; i < 270; i++) hidden += size(i) < 0.01f;
    EXPECT_EQ(hidden, near);

    // The field begins at x = 10. From 9.9 a radius of 0.9 reaches 10.8 and finds plants, from 9
    // it ends at 9.9, just outside.
    EXPECT_GT(wheat->collect_at(Vector3(9.9f, 0, -16), 0.9f), 0); // from beside the field
    EXPECT_EQ(wheat->collect_at(Vector3(9, 0, -16), 0.9f), 0);
    const int left = wheat->alive_n;
    EXPECT_EQ(wheat->collect_at(Vector3(13, 0, -16), 99), left);
    EXPECT_FLOAT_EQ(wheat->alive_ratio(), 0);
    expect_near(wheat->random_alive(), Vector3(13.3f, 0, -16.2f)); // nothing stands: the middle
    for (int i = 0; i < 50; i++) {
        // With a point given, the answer stays close to it and inside the field even when nothing
        // stands, so that a worker has somewhere to go.
        Vector3 edge = wheat->random_alive(Vector3(10, 0, -20));
        EXPECT_TRUE(wheat->contains(edge) && edge.distance_to(Vector3(10, 0, -20)) < 3);
    }
}

TEST_F(FieldTest, plants_grow_back_faster_in_the_rain_and_not_without_water) {
    // Growth and weather divide the time: 9 and 15 s become 4.5 and 7.5 in double rain, and 6 and
    // 10 with 1.5. The value 999 lies beyond the 20 s of the loop and stands for not grown.
    const struct {
        const char *what;
        float grow, weather, water; // below 0: needs none
        float first, last;          // seconds until something, everything stands
    } cases[] = {{"plain", 1, 1, -1, 9, 15},
                 {"rain", 1, 2, -1, 4.5f, 7.5f},
                 {"manure", 1.5f, 1, 5, 6, 10},
                 {"dry", 1, 1, 0, 999, 999}};
    for (const auto &row : cases) {
        FieldCore *wheat = field(Rect2(0, 0, 3, 3));
        wheat->grow_mult = row.grow;
        // This is shared by all fields, so each row has to set it.
        FieldCore::set_weather_mult(row.weather);
        Dictionary tank;
        tank["level"] = row.water;
        if (row.water >= 0) wheat->set_meta("water", tank);
        wheat->collect_at(Vector3(1.5f, 0, 1.5f), 9);
        float first = 999, last = 999, t = 0;
        for (; t < 20 && last > 20; t += 1 / 15.0f) {
            wheat->tick(1 / 15.0f);
            if (wheat->alive_n && first > 20) first = t;
            if (!wheat->regrowing()) last = t;
        }
        EXPECT_NEAR(first, row.first, 1) << row.what;
        EXPECT_NEAR(last, row.last, 1) << row.what;
        if (last > 20) continue;
        // A plant counts as alive when it begins to grow in, so the field is no longer regrowing
        // while plants are still small. Six ticks, 0.4 s, bring them to their full size, which
        // must be exactly the stored transform.
        EXPECT_FALSE(wheat->growing.empty());
        for (int i = 0; i < 6; i++) wheat->tick(1 / 15.0f);
        EXPECT_TRUE(wheat->growing.empty());
        for (int i = 0; i < 49; i++) EXPECT_EQ(plants->get_instance_transform(i), wheat->cell_xf[size_t(i)]);
    }
    // Harvested while it grows in: it stays away.
    FieldCore *wheat = field(Rect2(0, 0, 3, 3));
    // The far corner is about 4.2 units away, so a radius of 9 takes the whole field from here.
    wheat->collect_at(Vector3(), 9);
    while (wheat->regrowing()) wheat->tick(0.05f);
    ASSERT_FALSE(wheat->growing.empty());
    wheat->collect_at(Vector3(), 9);
    wheat->tick(0.01f);
    EXPECT_TRUE(wheat->growing.empty());
    for (int i = 0; i < 49; i++) EXPECT_LT(size(i), 0.01f);
}

TEST_F(FieldTest, a_strip_too_narrow_for_plants_is_harmless) {
    FieldCore *strip = field(Rect2(0, 0, 9, 0.4f));
    strip->tick(1);
    EXPECT_EQ(strip->collect_at(Vector3(4, 0, 0), 3), 0);
    // With no cells at all, the ratio has to be 0 and not a division by zero, and the random place
    // falls back to the middle.
    EXPECT_EQ(strip->alive_ratio(), 0);
    EXPECT_FALSE(strip->regrowing());
    expect_near(strip->random_alive(), Vector3(4.5f, 0, 0.2f));
}

// ---- pets

class PetTest : public FarmTest {
protected:
    FarmWalker *lead = nullptr;

    // The lead is made with the first pet and shared by later ones. The extra node below the pet
    // is the model it moves.
    FarmPet *pet(bool horse, bool follows, const Vector3 &at = Vector3()) {
        if (!lead) lead = put<FarmWalker>();
        FarmPet *animal = put<FarmPet>(at);
        animal->core_join(horse, follows, put<Node3D>(Vector3(), animal));
        animal->set_process(false); // the tests step it
        return animal;
    }
};

TEST_F(PetTest, a_pet_keeps_to_its_place) {
    FarmPet *dog = pet(false, true);
    dog->_process(0);
    EXPECT_EQ(take_asked(), Lines{"think"}); // at once; without a lead nothing else
    // Full speed makes 0.5 in 0.1 s. At 1.25 from an idle goal the pace is halved to arrive
    // gently, but not on the way to a job. Work starts once the goal is close, and 0.07 is near
    // enough not to move at all.
    const struct {
        const char *what;
        Vector3 goal;
        bool working, home;
        float step; // in 0.1 s at 5 units a second
        bool works;
    } cases[] = {
        {"far off", {9, 0, 0}, false, false, 0.5f, false}, {"near: slower", {1.25f, 0, 0}, false, false, 0.25f, false},
        {"job", {1.25f, 0, 0}, true, false, 0.5f, false},  {"at the job", {0.9f, 0, 0}, true, false, 0.5f, true},
        {"there", {0.07f, 0, 0}, false, false, 0, false},  {"never past it", {0.3f, 0, 0}, true, false, 0.3f, true},
    };
    for (const auto &row : cases) {
        dog->set_position(Vector3());
        dog->core_set(lead, row.goal, 5, row.working, row.home);
        take_asked();
        dog->_process(0.1);
        EXPECT_NEAR(dog->get_position().x, row.step, 1e-5f) << row.what;
        EXPECT_EQ(count_of(take_asked(), "_work"), row.works) << row.what;
    }
    for (bool home : {true, false}) { // left behind: it turns up beside the lead, unless it stays at home
        dog->set_position(Vector3(40, 0, 0));
        dog->core_set(lead, Vector3(40, 0, 0), 5, false, home);
        dog->_process(0.01);
        EXPECT_EQ(dog->get_position(), home ? Vector3(40, 0, 0) : Vector3(1, 0, 1));
    }
    // At heel: beside and behind, however the lead turns.
    lead->model->set_rotation(Vector3(0, float(Math::PI / 2), 0));
    // The lead looks along -x after a quarter turn, so 2 behind is +x, and 1 to the side with sign
    // -1, its left, is +z: together (2, 0, 1).
    dog->core_heel(lead, Vector2(1, 2), -1, 5);
    dog->_process(0.01);
    expect_near(dog->goal, Vector3(2, 0, 1));
    memdelete(lead);
    Vector3 at = dog->get_position();
    // The pet has to notice that its lead no longer exists and stay where it is.
    dog->_process(0.1);
    EXPECT_EQ(dog->get_position(), at);
}

TEST_F(PetTest, a_horse_walks_in_its_leads_footsteps) {
    FarmPet *horse = pet(true, true);
    horse->core_heel(lead, Vector2(0.9f, 2.3f), 1, 5);
    for (int i = 0; i < 20; i++) {
        lead->set_position(Vector3(0.25f * float(i), 0, 0)); // every second step is far enough
        horse->_process(0.01);
    }
    // Footsteps lie 0.5 apart, at 0 to 4.5, which makes ten. Only the last eight are kept, so the
    // oldest, and thus the goal, is at x = 1.
    EXPECT_EQ(horse->trail_n, 8);
    expect_near(horse->goal, Vector3(1, 0, 0));
    EXPECT_EQ(take_asked().back(), "horse_tick");
    lead->set_position(Vector3(20, 0, 0));
    horse->_process(0.01);
    // A jump of the lead starts the trail again, since the old steps no longer lead to it. With so
    // short a trail the goal is the place at heel, 0.9 to the right and 2.3 behind.
    EXPECT_EQ(horse->trail_n, 1);
    expect_near(horse->goal, Vector3(20.9f, 0, 2.3f));
}

TEST_F(PetTest, a_rigged_dog_walks_wags_and_pants) {
    FarmPet *dog = pet(false, false);
    Node3D *rig = put<Node3D>(Vector3(), dog), *joints[12];
    for (Node3D *&joint : joints) joint = put<Node3D>(Vector3(), rig);
    // The body is not passed to core_rig, which finds it by this name.
    joints[0]->set_name("Body");
    Array legs;
    for (int i = 0; i < 4; i++) legs.append(Array{joints[1 + i], joints[5 + i]});
    Node3D *tail = put<Node3D>(Vector3(), rig), *jaw = joints[11];
    dog->core_rig(rig, legs, joints[9], joints[10], jaw, tail);
    EXPECT_EQ(dog->rig_body, joints[0]);

    const struct {
        float top;
        bool walks, pants;
    } cases[] = {{2, true, false}, {6.5f, true, true}, {0, false, true}};
    for (const auto &row : cases) {
        float swing = 0, left = 0, wag = 0;
        for (int i = 0; i < 120; i++) {
            // The goal moves along 9 units ahead in every step, so the dog does not arrive and
            // slow down. The rows use the same dog, whose pose carries over from one to the next.
            dog->core_set(lead, dog->get_position() + Vector3(0, 0, -9), row.top, false, false);
            dog->_process(1 / 60.0);
            // The first 1.5 s let the gait settle; the largest swings are taken from the last half
            // second.
            if (i < 90) continue;
            swing = std::max(swing, std::fabs(joints[1]->get_rotation().x));
            // Legs swinging against each other have opposite angles, so the sum of the two stays
            // near zero.
            left = std::max(left, std::fabs(joints[1]->get_rotation().x + joints[2]->get_rotation().x));
            wag = std::max(wag, std::fabs(tail->get_rotation().y));
        }
        EXPECT_EQ(swing > 0.2f, row.walks) << row.top;
        EXPECT_EQ(jaw->get_rotation().x > 0.12f, row.pants) << row.top;
        if (row.top == 2) {
            EXPECT_LT(left, 0.05f);
        } // the front legs go against each other
        if (row.top > 6) {
            EXPECT_LT(wag, 0.01f);
        }
    }
}
