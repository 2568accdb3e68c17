/*
 * Steps the brain of a hauler by hand over little farms and checks which job it chooses, how it
 * carries it out and what it leaves for others. A test puts up zones with spot(), each with a pile
 * of its own, and hauler() hands their list to a walker whose own processing is switched off.
 * Bookings at both ends of a job are what haulers know of each other, and job() reads them back as
 * text. The last test asks zones about room, place and bookings without a hauler.
 */
#include "farm_fixture.h"

#include <sstream>

namespace {

// A zone of a little farm, in front of a pile of its own.
struct Spot {
    const char *group;
    const char *kind;
    int goods;    // in the pile
    int room = 0; // above 0: it takes up to this many; 0: it offers its goods
    float x = 0;
    // A second name by which a hauler can serve the zone, as oil_2 is found under "press".
    const char *alias = "";
};

// Empty text gives no parts; two separators in a row give an empty one between them.
std::vector<std::string> split(const std::string &text, char at) {
    std::vector<std::string> parts;
    std::stringstream stream(text);
    for (std::string part; std::getline(stream, part, at);) parts.push_back(part);
    return parts;
}

} // namespace

class HaulerTest : public FarmTest {
protected:
    Array zones;
    SoundCounter *sounds = nullptr;

    void SetUp() override {
        FarmTest::SetUp();
        // hauler() puts its walkers at this z, so they begin on the road.
        HaulerBrain::set_road_z(1.2f);
        sounds = add<SoundCounter>("sounds");
    }
    void TearDown() override {
        // The zones point to piles in the tree, so the list goes before the tree is taken down.
        zones = Array();
        FarmTest::TearDown();
    }
    // `room` decides what the zone is: {"yard", "egg", 30} offers thirty eggs, while {"stall_egg",
    // "egg", 92, 96} accepts eggs and has four places left. The pile stands where the zone is.
    Ref<ZoneCore> spot(const Spot &row) {
        Ref<ZoneCore> zone(memnew(ZoneCore));
        zone->group = row.group;
        zone->alias = row.alias;
        zone->pos = Vector3(row.x, 0, 3);
        zone->pile = pile(row.kind, row.goods, zone->pos);
        zone->mode = row.room ? "give" : "take";
        if (row.room)
            zone->accepts[row.kind] = row.room;
        else
            zone->makes = row.kind;
        zones.append(zone);
        return zone;
    }
    // `kinds` is separated by spaces, `serves` by bars. The local reference ends with this method,
    // so the returned pointer is good only as long as the walker keeps the brain.
    HaulerBrain *hauler(const char *serves, const char *kinds, int capacity = 10) {
        FarmWalker *walker = put<FarmWalker>(Vector3(0, 0, 1.2f));
        walker->carried->capacity = capacity;
        Ref<HaulerBrain> brain(memnew(HaulerBrain));
        brain->set_zones(zones);
        Array list;
        for (const std::string &kind : split(kinds, ' ')) list.append(kind.c_str());
        brain->set_kinds(list);
        brain->set_dst_group(serves);
        brain->set_trough_half(20);
        brain->set_sfx(sounds);
        walker->set_brain(brain);
        walker->set_process(false); // the tests step it
        return brain.ptr();
    }
    // "egg 10 yard > stall_egg", or "rests"
    static std::string job(HaulerBrain *brain) {
        if (brain->state == HaulerBrain::REST) return "rests";
        // With nullptr nobody is left out, so this is the total that all haulers have booked. It
        // equals this hauler's own load only while no other one has booked the same kind there.
        // Both ends must agree.
        int booked = brain->src->booked(brain->kind, nullptr);
        EXPECT_EQ(booked, brain->dst->booked(brain->kind, nullptr));
        return text_of(brain->kind) + " " + std::to_string(booked) + " " + text_of(brain->src->group) + " > " +
               text_of(brain->dst->group);
    }
    static void run(HaulerBrain *brain, double seconds, float step = 0.1f) {
        // Half a step less makes up for rounding: 1.3 seconds in steps of 0.1 are thirteen steps.
        for (double t = 0; t < seconds - step / 2; t += step) brain->step(step);
    }
};

// The booked load is at most what the hauler can carry and what the target has room for: 4 for a
// stall with 92 of 96. A pile of three eggs still gets ten booked. Goods that must stay count as
// well: of 30 corn 20 stay and 10 go. Who serves the needy station itself is free of that rule.
// Between sources both distance and amount matter: 25 eggs at 5 beat 30 at 90, but lose to 60 at
// 20.
TEST_F(HaulerTest, chooses_the_job_that_matters_most) {
    const struct {
        const char *what, *serves, *kinds;
        int capacity;
        std::vector<Spot> farm;
        const char *job;
    } cases[] = {
        {"a full pile",
         "stall_egg",
         "egg",
         10,
         {{"yard", "egg", 30}, {"stall_egg", "egg", 0, 96}},
         "egg 10 yard > stall_egg"},
        {"few goods do",
         "stall_egg",
         "egg",
         10,
         {{"yard", "egg", 3}, {"stall_egg", "egg", 0, 96}},
         "egg 10 yard > stall_egg"},
        {"little room",
         "stall_egg",
         "egg",
         10,
         {{"yard", "egg", 30}, {"stall_egg", "egg", 92, 96}},
         "egg 4 yard > stall_egg"},
        {"no room", "stall_egg", "egg", 10, {{"yard", "egg", 30}, {"stall_egg", "egg", 8, 8}}, "rests"},
        {"over-full", "stall_egg", "egg", 10, {{"yard", "egg", 30}, {"stall_egg", "egg", 9, 8}}, "rests"},
        {"no goods", "stall_egg", "egg", 10, {{"yard", "egg", 0}, {"stall_egg", "egg", 0, 96}}, "rests"},
        {"somebody else's stall", "stall_egg", "egg", 10, {{"yard", "egg", 30}, {"stall_milk", "egg", 0, 96}}, "rests"},
        {"the emptiest first",
         "stall_egg|stall_milk",
         "egg milk",
         10,
         {{"yard", "egg", 30}, {"barn", "milk", 30}, {"stall_egg", "egg", 60, 96}, {"stall_milk", "milk", 0, 96}},
         "milk 10 barn > stall_milk"},
        {"the emptiest has no source",
         "stall_egg|stall_milk",
         "egg milk",
         10,
         {{"yard", "egg", 30}, {"stall_egg", "egg", 60, 96}, {"stall_milk", "milk", 0, 96}},
         "egg 10 yard > stall_egg"},
        {"named by its alias",
         "press",
         "olive",
         10,
         {{"yard", "olive", 30}, {"oil_2", "olive", 0, 40, 0, "press"}},
         "olive 10 yard > oil_2"},
        {"near beats far",
         "stall_egg",
         "egg",
         10,
         {{"far", "egg", 30, 0, 90}, {"near", "egg", 25, 0, 5}, {"stall_egg", "egg", 0, 96}},
         "egg 10 near > stall_egg"},
        {"much beats near",
         "stall_egg",
         "egg",
         10,
         {{"far", "egg", 60, 0, 20}, {"near", "egg", 25, 0, 5}, {"stall_egg", "egg", 0, 96}},
         "egg 10 far > stall_egg"},

        // Goods that a station makes something of: the last few stay there.
        {"mill runs short",
         "stall_wheat",
         "wheat",
         10,
         {{"field", "wheat", 15}, {"stall_wheat", "wheat", 0, 96}, {"flour_mill", "wheat", 0, 40}},
         "rests"},
        {"mill's own hauler",
         "flour_mill",
         "wheat",
         10,
         {{"field", "wheat", 15}, {"stall_wheat", "wheat", 0, 96}, {"flour_mill", "wheat", 0, 40}},
         "wheat 10 field > flour_mill"},
        {"enough for both",
         "stall_wheat",
         "wheat",
         10,
         {{"field", "wheat", 20}, {"stall_wheat", "wheat", 0, 96}, {"flour_mill", "wheat", 0, 40}},
         "wheat 10 field > stall_wheat"},
        {"mill is full",
         "stall_wheat",
         "wheat",
         10,
         {{"field", "wheat", 15}, {"stall_wheat", "wheat", 0, 96}, {"flour_mill", "wheat", 40, 40}},
         "wheat 10 field > stall_wheat"},
        {"no mill",
         "stall_wheat",
         "wheat",
         10,
         {{"field", "wheat", 15}, {"stall_wheat", "wheat", 0, 96}},
         "wheat 10 field > stall_wheat"},
        {"six calves are many",
         "stall_calf",
         "calf",
         10,
         {{"barn", "calf", 6}, {"stall_calf", "calf", 0, 9}, {"b2", "calf", 0, 9, 0, "butcher"}},
         "calf 9 barn > stall_calf"},
        {"five are not",
         "stall_calf",
         "calf",
         10,
         {{"barn", "calf", 5}, {"stall_calf", "calf", 0, 9}, {"b2", "calf", 0, 9, 0, "butcher"}},
         "rests"},

        // Corn and hay: 20 stay for hungry animals.
        {"animals hungry",
         "stall_corn",
         "corn",
         20,
         {{"field", "corn", 30}, {"stall_corn", "corn", 0, 96}, {"coop_feed", "corn", 0, 25}},
         "corn 10 field > stall_corn"},
        {"animals hungry, little corn",
         "stall_corn",
         "corn",
         20,
         {{"field", "corn", 19}, {"stall_corn", "corn", 0, 96}, {"coop_feed", "corn", 0, 25}},
         "rests"},
        {"just enough to stay",
         "stall_corn",
         "corn",
         20,
         {{"field", "corn", 20}, {"stall_corn", "corn", 0, 96}, {"coop_feed", "corn", 0, 25}},
         "rests"},
        {"animals fed",
         "stall_corn",
         "corn",
         20,
         {{"field", "corn", 19}, {"stall_corn", "corn", 0, 96}, {"coop_feed", "corn", 5, 25}},
         "corn 20 field > stall_corn"},
        {"who feeds may take all",
         "@feed",
         "corn hay",
         20,
         {{"field", "corn", 9}, {"stall_corn", "corn", 0, 96}, {"coop_feed", "corn", 0, 25}},
         "corn 20 field > coop_feed"},
    };
    for (const auto &row : cases) {
        // New zones have no bookings yet. The haulers of earlier rows are still in the tree, but
        // nobody steps them.
        zones = Array();
        for (const Spot &place : row.farm) spot(place);
        HaulerBrain *brain = hauler(row.serves, row.kinds, row.capacity);
        // One step is enough for a new hauler to choose.
        brain->step(0.1f);
        EXPECT_EQ(job(brain), row.job) << row.what;
    }
}

TEST_F(HaulerTest, two_haulers_share_room_and_goods) {
    spot({"yard", "egg", 30});
    spot({"barn", "egg", 30, 0, 30});
    Ref<ZoneCore> stall = spot({"stall_egg", "egg", 0, 15});
    HaulerBrain *first = hauler("stall_egg", "egg", 30), *second = hauler("stall_egg", "egg", 10),
                *third = hauler("stall_egg", "egg", 10);
    // It could carry thirty, but the stall has room for fifteen. Once these are booked, nothing is
    // left for the second, though the pile is still empty.
    first->step(0.1f);
    EXPECT_EQ(job(first), "egg 15 yard > stall_egg");
    second->step(0.1f);
    EXPECT_EQ(job(second), "rests");
    EXPECT_TRUE(second->quiet() && second->can_break());
    EXPECT_FALSE(first->can_break());
    // Five places more than the first has booked. The second looks again after a pause, for which
    // the 1.3 seconds allow.
    stall->accepts["egg"] = 20;
    run(second, 1.3);
    // The yard has thirty too, but fifteen of them are booked.
    EXPECT_EQ(text_of(second->src->group), "barn"); // more is left there
    EXPECT_EQ(stall->booked("egg", nullptr), 20);
    third->step(0.1f);
    EXPECT_EQ(job(third), "rests");
    // Leaves just the five of the second, so fifteen of twenty places are free and the third can
    // book its full ten.
    first->drop_books(); // goes home
    run(third, 1.3);
    // The second argument leaves out that hauler's own booking: without the second there are the
    // ten of the third, and without the third the five of the second.
    EXPECT_EQ(stall->booked("egg", second), 10);
    EXPECT_EQ(stall->booked("egg", third), 5);
    // The booking of five must go with the walker, or its places would stay taken.
    memdelete(second->owner);
    EXPECT_EQ(stall->booked("egg", nullptr), 10);
}

TEST_F(HaulerTest, learns_of_zones_that_are_built_later) {
    spot({"stall_egg", "egg", 0, 15});
    HaulerBrain *brain = hauler("stall_egg", "egg");
    brain->step(0.1f);
    EXPECT_EQ(job(brain), "rests");
    spot({"yard", "egg", 30});
    // Chooses at once, without the pause of a resting hauler.
    brain->pick();
    EXPECT_EQ(job(brain), "egg 10 yard > stall_egg");
    // Looking at the zones again must not enter the stall twice, and the yard is no place to
    // deliver to.
    EXPECT_EQ(brain->serving.size(), 1u);
}

TEST_F(HaulerTest, a_job_runs_from_the_pile_to_the_stall_also_far_away) {
    // Small steps in view and long ones out of view must bring the same result, apart from the
    // sounds.
    for (float step : {1 / 60.0f, 0.3f}) {
        Mowstead::set_view(step > 0.1f ? nowhere : everywhere);
        zones = Array();
        // One trip of eight fills the stall, so the hauler ends at rest and 30 - 8 = 22 eggs stay
        // in the yard.
        Ref<ZoneCore> yard = spot({"yard", "egg", 30, 0, -8}), stall = spot({"stall_egg", "egg", 0, 8, 8});
        HaulerBrain *brain = hauler("stall_egg", "egg");
        sounds->played = 0;
        // Throws away what the round before has left, so that the count below is of this one.
        take_asked();
        brain->step(step);
        ASSERT_EQ(brain->state, HaulerBrain::TO_SOURCE);
        EXPECT_EQ(brain->owner->path.size(), 1); // stands on the road already
        run(brain, 20, step);
        EXPECT_EQ(stall->pile->count(), 8);
        EXPECT_EQ(yard->pile->count(), 22);
        EXPECT_EQ(count_of(take_asked(), "work_done 8"), 1);
        EXPECT_EQ(yard->bookings.size() + stall->bookings.size(), 0u);
        EXPECT_EQ(brain->state, HaulerBrain::REST);
        // In view there are two for each of the eight goods.
        EXPECT_EQ(sounds->played, step > 0.1f ? 0 : 16); // nobody hears it far away
    }
}

TEST_F(HaulerTest, loads_while_others_act) {
    // An empty trough with room for 40 counts as hungry, so twenty corn have to stay in the field.
    const Ref<ZoneCore> field = spot({"field", "corn", 40}), trough = spot({"coop_feed", "corn", 0, 40});
    const Ref<ZoneCore> stall = spot({"stall_corn", "corn", 0, 96, 20});
    HaulerBrain *brain = hauler("stall_corn", "corn");
    // Gives up after sixty seconds of play. ASSERT_EQ leaves just the lambda, so after a miss the
    // test goes on in a wrong state and the first failure is the one to look at.
    auto run_to = [&](int state) {
        for (int i = 0; i < 600 && brain->state != state; i++) brain->step(0.1f);
        ASSERT_EQ(brain->state, state);
    };
    run_to(HaulerBrain::LOAD);
    // Of 24 left twenty must stay, so it goes with four instead of ten.
    field->pile->drop("corn", 16); // the player was quicker
    run_to(HaulerBrain::TO_TARGET);
    EXPECT_EQ(field->pile->count(), 20) << "stays for the hens";
    EXPECT_EQ(field->booked("corn", nullptr), 0) << "free for the next one";
    run_to(HaulerBrain::CHOOSE);
    EXPECT_EQ(count_of(take_asked(), "work_done 4"), 1);

    // With a full trough nothing has to stay any more, and the field may fall below twenty.
    fill(trough->pile, "corn", 40);
    run_to(HaulerBrain::LOAD);
    // Makes 4 + 85 = 89 of 96. The load shrinks to the seven that still fit, and the field keeps
    // 20 - 7 = 13.
    fill(stall->pile, "corn", 85); // room for seven
    run_to(HaulerBrain::CHOOSE);
    EXPECT_EQ(count_of(take_asked(), "work_done 7"), 1);
    EXPECT_EQ(field->pile->count(), 13);

    // Leaves 96 - 90 = 6 in the stall, so that there is a new job to interrupt.
    stall->pile->drop("corn", 90);
    run_to(HaulerBrain::LOAD);
    field->active = false; // the bank has stopped it
    run_to(HaulerBrain::REST);
    EXPECT_EQ(field->pile->count(), 13);
}

TEST_F(HaulerTest, walks_along_the_road) {
    HaulerBrain *brain = hauler("x", "egg");
    // From off the road the way takes two points on it, at the x of the start and of the goal.
    // From z 1.5, only 0.3 beside the road, it leads straight to the goal, as it does when the
    // goal is just 0.5 further along x. The height of the goal is dropped: 3 becomes 0.
    const struct {
        Vector3 from, to;
        Array path;
    } cases[] = {
        {{10, 0, 5}, {30, 0, 8}, {Vector3(10, 0, 1.2f), Vector3(30, 0, 1.2f), Vector3(30, 0, 8)}},
        {{10, 0, 1.5f}, {30, 0, 8}, {Vector3(30, 0, 8)}},
        {{10, 0, 5}, {10.5f, 3, 8}, {Vector3(10.5f, 0, 8)}},
    };
    for (const auto &row : cases) {
        brain->owner->set_position(row.from);
        brain->go(row.to);
        EXPECT_EQ(brain->owner->path, row.path);
    }

    // Its x is added as it is, its z is counted toward the road at 1.2. A zone at z 8 is
    // approached at 8 - 0.25 = 7.75, one at -6 on the other side at -6 + 0.25 = -5.75.
    brain->aside = Vector3(.5f, 0, .25f);
    for (const auto &[zone_z, own_z] : {std::pair{8.f, 7.75f}, {-6.f, -5.75f}}) {
        brain->go(Vector3(30, 0, zone_z));
        EXPECT_EQ(Vector3(brain->owner->path.back()), Vector3(30.5f, 0, own_z)) << "toward the road";
    }
}

TEST_F(HaulerTest, nobody_wants_the_load) {
    Ref<ZoneCore> yard = spot({"yard", "egg", 30}), stall = spot({"stall_egg", "egg", 0, 5});
    // Full from the start, so the first load can only be meant for the stall.
    Ref<ZoneCore> other = spot({"shop", "egg", 5, 5});
    HaulerBrain *brain = hauler("stall_egg|shop", "egg", 5);
    for (int i = 0; i < 100 && brain->state != HaulerBrain::UNLOAD; i++) brain->step(0.1f);
    // Takes the last places while the hauler stands there with its load, and the shop is full as
    // well.
    fill(stall->pile, "egg", 5); // the player was faster
    int waited = 0;
    for (; waited < 200 && brain->state == HaulerBrain::UNLOAD; waited++) brain->step(0.1f);
    EXPECT_NEAR(waited, 100, 1); // ten seconds
    EXPECT_EQ(brain->state, HaulerBrain::RETURN);
    run(brain, 5);
    // All five eggs are back, and a load that was brought back does not count as work.
    EXPECT_EQ(yard->pile->count(), 30);
    EXPECT_EQ(count_of(take_asked(), "work_done"), 0);

    // Another stall has room meanwhile: the hauler goes there after two and a half seconds.
    stall->pile->drop("egg", 5);
    for (int i = 0; i < 100 && brain->state != HaulerBrain::UNLOAD; i++) brain->step(0.1f);
    fill(stall->pile, "egg", 5);
    other->pile->drop("egg", 5);
    for (waited = 0; waited < 200 && brain->state == HaulerBrain::UNLOAD; waited++) brain->step(0.1f);
    EXPECT_NEAR(waited, 26, 1);
    run(brain, 3);
    EXPECT_EQ(other->pile->count(), 5);
    EXPECT_EQ(count_of(take_asked(), "work_done 5"), 1);

    // Both ends close while it carries.
    other->pile->drop("egg", 5);
    // Taken before the next load, so the count must be the same once that load is back.
    const int eggs = yard->pile->count();
    for (int i = 0; i < 200 && brain->state != HaulerBrain::UNLOAD; i++) brain->step(0.1f);
    for (const Variant &zone : zones) Ref<ZoneCore>(zone)->active = false;
    // Covers the ten seconds of waiting and the way back. The eggs return to their pile although
    // the yard is closed too.
    run(brain, 15);
    EXPECT_EQ(brain->owner->stack_core->count(), 0);
    EXPECT_EQ(yard->pile->count(), eggs);
    EXPECT_EQ(brain->state, HaulerBrain::REST);
}

// Two haulers draw on one coop. The plant's has to leave the stall its share, while the stall's
// may go even for a few.
TEST_F(HaulerTest, hens_are_shared_between_stall_and_plant) {
    Ref<ZoneCore> coop = spot({"coop", "hen", 60}), stall = spot({"stall_hen", "hen", 0, 96}),
                  plant = spot({"poultry_plant", "hen", 0, 96});
    HaulerBrain *to_stall = hauler("stall_hen", "hen", 8), *to_plant = hauler("poultry_plant", "hen", 30);
    to_stall->step(0.1f);
    ASSERT_EQ(job(to_stall), "hen 8 coop > stall_hen");
    // Ends this job, so that the plant's hauler works alone for the next half minute.
    to_stall->rest();
    run(to_plant, 30); // the plant has had more than its share
    const int left = coop->pile->count();
    EXPECT_GT(plant->pile->count(), 25);

    // The border lies between 19 and 20 hens. Each row empties the coop, fills it with its number
    // and lets the hauler choose anew; without rest() it might still be busy with the job of the
    // row before.
    const struct {
        int hens;
        bool plant_takes;
    } cases[] = {{19, false}, {20, true}};
    for (const auto &row : cases) {
        // More than the coop can hold here, so it is empty afterwards.
        coop->pile->drop("hen", 99);
        fill(coop->pile, "hen", row.hens);
        to_plant->rest();
        to_plant->pick();
        EXPECT_EQ(to_plant->state == HaulerBrain::TO_SOURCE, row.plant_takes) << row.hens << " " << left;
    }
    // The stall may take a few even while the plant runs short, until they are even.
    to_plant->rest();
    coop->pile->drop("hen", 99);
    fill(coop->pile, "hen", 3);
    to_stall->pick();
    EXPECT_EQ(to_stall->state, HaulerBrain::TO_SOURCE);
}

TEST_F(HaulerTest, a_feed_hauler_answers_calls) {
    // With 4 of 25 there are 21 places free, more than the 20 that hauler() sets, so the trough is
    // short. One corn more makes it 20, and the call ends.
    Ref<ZoneCore> trough = spot({"coop_feed", "corn", 4, 25});
    HaulerBrain *feeder = hauler("@feed", "hay corn"), *other = hauler("stall_corn", "corn");
    EXPECT_TRUE(feeder->on_call());
    EXPECT_FALSE(other->on_call());
    // Being short is a matter of the trough, so a hauler that does not feed sees it too, but it is
    // not called.
    EXPECT_TRUE(other->feed_short("corn"));
    fill(trough->pile, "corn", 1);
    EXPECT_FALSE(feeder->on_call()); // twenty free places are not yet a need
    // No trough here takes hay, so there can be no need of it.
    EXPECT_FALSE(feeder->feed_short("hay"));
}

// ---- zones

TEST_F(HaulerTest, zones_know_their_room_and_who_booked_it) {
    Ref<ZoneCore> eggs = spot({"stall", "egg", 5, 12}), yard = spot({"yard", "egg", 5});
    EXPECT_EQ(eggs->room("egg"), 7);
    EXPECT_EQ(eggs->room("milk"), 0);
    EXPECT_TRUE(eggs->has_room_for_any({"milk", "egg"}));
    EXPECT_FALSE(eggs->has_room_for_any(Array()));
    // Accepting a kind is not enough: the yard is a zone to take from and has no room in spite of
    // it.
    yard->accepts["egg"] = 12;
    EXPECT_EQ(yard->room("egg"), 0);

    eggs->pos = Vector3();
    // The size is the full width, centred on `pos`: x reaches from -1 to 1 and z from -0.5 to 0.5,
    // without the border itself. Height does not matter, as the point at y 7 shows.
    eggs->size = Vector2(2, 1);
    yard->pos = Vector3(1, 0, 0);
    EXPECT_TRUE(eggs->has_point(Vector3(0.99f, 7, 0.49f)));
    EXPECT_FALSE(eggs->has_point(Vector3(1, 0, 0)) || eggs->has_point(Vector3(0, 0, 0.5f)));
    // The point lies in both, and they come in the order of the list.
    EXPECT_EQ(ZoneCore::at(zones, Vector3(0.5f, 0, 0)), zones);
    // A closed zone has no room and is not found by its place either.
    eggs->active = false;
    EXPECT_EQ(eggs->room("egg"), 0);
    EXPECT_EQ(ZoneCore::at(zones, Vector3(0.5f, 0, 0)), Array{yard});

    // Only their addresses are used, to tell who has booked.
    int a, b;
    eggs->book(&a, "egg", 5);
    // One holder has one booking: the three milk replace the five eggs, which are free again.
    eggs->book(&a, "milk", 3);
    eggs->book(&b, "milk", 4);
    EXPECT_EQ(eggs->booked("egg", nullptr), 0);
    EXPECT_EQ(eggs->booked("milk", &a), 4);
    EXPECT_EQ(eggs->booked("milk", nullptr), 7);
    // Somebody who has booked nothing; the other bookings must stay.
    eggs->unbook(&eggs);
    eggs->bookings[0].expiry = 0; // three minutes later
    EXPECT_EQ(eggs->booked("milk", nullptr), 4);
    // The expired booking of three is struck from the list, not merely left out of the sum.
    EXPECT_EQ(eggs->bookings.size(), 1u);
    eggs->unbook(&b);
    EXPECT_TRUE(eggs->bookings.empty());
}
