/*
 * Drives farm walkers and the brains put into them with chosen time steps, and checks where they
 * stand, what they carry and which calls they made. The tests place nodes through FarmTest and,
 * where distance matters, set the view, because the view decides how finely a walker is stepped.
 * Time then advances either by direct calls to the step methods or through play and frame. Calls
 * made by the nodes gather in a list that take_asked hands out and empties, so a test may take it
 * once beforehand to drop what the setup left there.
 */
#include "farm_fixture.h"

#include <chrono>

class WalkersTest : public FarmTest {
protected:
    // The path is handed over after the node is placed and is read in the coordinates of the
    // parent. With the defaults the walker stands at the origin with an empty path, so it has
    // nowhere to go.
    FarmWalker *walker(const Vector3 &at = Vector3(), const Array &path = Array(), Node *parent = nullptr) {
        FarmWalker *person = put<FarmWalker>(at, parent);
        person->walk_to(path);
        return person;
    }
};

// ---- near

TEST_F(WalkersTest, walks_from_point_to_point_and_glides_to_a_stop) {
    // The points are given at height 7 to show that walk_to drops their height; the walker keeps
    // its own 0.5 all the way.
    FarmWalker *person = walker(Vector3(0, 0.5f, 0), {Vector3(0, 7, -1.5f), Vector3(1, 7, -1.5f)});
    EXPECT_EQ(Vector3(person->path[0]), Vector3(0, 0, -1.5f));
    // This step covers 3.4 * (1 - e^-3) * 0.3, about 0.97 of the 1.5 units. The second has only
    // 0.53 left and ends on the point itself, which stays in the path until the following step
    // removes it.
    EXPECT_TRUE(person->core_step(0.3f));
    // Smoothed, and never past the point.
    expect_near(person->get_position(), Vector3(0, 0.5f, -3.4f * (1 - std::exp(-3.0f)) * 0.3f), 1e-5f);
    EXPECT_TRUE(person->core_step(0.3f));
    EXPECT_EQ(person->get_position(), Vector3(0, 0.5f, -1.5f));
    EXPECT_EQ(person->path.size(), 2);
    person->core_step(0.01f);
    EXPECT_EQ(person->path.size(), 1);

    int steps = 0, moving = 0;
    // Five seconds of steps for one unit of way. A step answers true as long as it had something
    // to update, so fewer than 120 true answers mean the walker came to rest within about two
    // seconds.
    for (; steps < 300; steps++) moving += person->core_step(1 / 60.0f);
    EXPECT_TRUE(person->arrived());
    EXPECT_LT(moving, 120);
    EXPECT_FALSE(person->core_step(1 / 60.0f));
    expect_near(person->get_position(), Vector3(1, 0.5f, -1.5f), 0.45f);
    EXPECT_NEAR(person->model->get_rotation().y, -float(Math::PI / 2), 0.5f); // looks along +x

    // Somebody hands it something: one more look at its pose.
    person->carried->items.push_back(good("egg"));
    EXPECT_TRUE(person->core_step(1 / 60.0f));
    EXPECT_FALSE(person->core_step(1 / 60.0f));
}

TEST_F(WalkersTest, the_path_is_in_the_frame_of_the_parent_and_the_view_is_the_farms) {
    // With the plot at x = 100 and the view reaching from 95 to 105, the walker is in view only if
    // its global position is compared, while its path point (0, 0, 3) is local to the plot.
    Node3D *plot = put<Node3D>(Vector3(100, 0, 0));
    Mowstead::set_view(Rect2(95, -5, 10, 10));
    FarmWalker *person = walker(Vector3(), {Vector3(0, 0, 3)}, plot);
    for (int i = 0; i < 30; i++) EXPECT_TRUE(person->core_step(1 / 60.0f));
    EXPECT_GT(person->get_position().z, 1);

    // The others stand at global x 105 + outside, so outside is the distance from the right edge
    // of the view. At 12 the first step only gathers time; after seven steps, about 0.117 s, the
    // gathered way is walked at once.
    const struct {
        float outside; // units
        bool moves, animates;
    } cases[] = {{5, true, true}, {8, true, false}, {12, false, false}};
    for (const auto &row : cases) {
        FarmWalker *other = walker(Vector3(5 + row.outside, 0, 0), {Vector3(5 + row.outside, 0, 9)}, plot);
        EXPECT_EQ(other->core_step(1 / 60.0f), row.animates) << row.outside;
        EXPECT_EQ(other->get_position().z > 0, row.moves) << row.outside;
        for (int i = 0; i < 6; i++) other->core_step(1 / 60.0f);
        EXPECT_GT(other->get_position().z, 0.3f * float(!row.moves)); // in one go when 0.1 s have gathered
    }
}

TEST_F(WalkersTest, turns_the_short_way_and_rests_when_asked) {
    FarmWalker *person = walker();
    person->model->set_rotation(Vector3(0.1f, 3, 0));
    // The model looks along -z, so this direction means a yaw of about -3.04. From 3 the short way
    // leads on over half a turn to 3.24, the same heading, instead of back through zero.
    person->face(Vector3(0.1f, 0, 1), 10); // just beyond half a turn
    EXPECT_NEAR(person->model->get_rotation().y, float(Math::PI) + std::atan(0.1f), 1e-4f);
    EXPECT_FLOAT_EQ(person->model->get_rotation().x, 0.1f);
    person->face(Vector3(0.01f, 0, 0), 10);
    EXPECT_GT(person->model->get_rotation().y, 3);

    person->resting = true;
    person->rest_wait = 0.5f;
    std::string answers;
    // The wait of 0.5 runs out in the third step of 0.2, at 0.6 s, and then starts anew, which
    // gives one answer in three.
    for (int i = 0; i < 6; i++) answers += person->rest_step(0.2f) ? 'r' : '.';
    EXPECT_EQ(answers, "..r..r");

    EXPECT_TRUE(person->is_processing() || !person->brain.is_valid());
    // Without a brain the walker switches its own processing off in its first frame.
    person->set_process(true);
    frame();
    EXPECT_FALSE(person->is_processing()); // nothing drives it
}

TEST_F(WalkersTest, the_walk_cycle_follows_the_speed) {
    // The phases fit 0.1 s * (4 + 7 * ratio), where ratio is velocity over speed and at most 1:
    // half speed gives 0.75, full speed and 99 both give 1.1. A very small ratio leaves the cycle
    // at rest, and speed 0 counts as 0.1, so that 0.05 is half of it and nothing is divided by
    // zero.
    const struct {
        float speed, velocity, phase;
    } cases[] = {{3.4f, 3.4f, 1.1f}, {3.4f, 1.7f, 0.75f}, {3.4f, 0.1f, 0}, {0, 0.05f, 0.75f}, {3.4f, 99, 1.1f}};
    for (const auto &row : cases) {
        FarmWalker *person = walker();
        person->speed = row.speed;
        person->velocity = Vector3(row.velocity, 0, 0);
        person->core_animate(0.1f, false);
        EXPECT_NEAR(person->phase, row.phase, 1e-5f) << row.speed << " " << row.velocity;
    }
}

// ---- far

TEST_F(WalkersTest, far_walkers_are_stepped_in_turn_and_lose_no_time) {
    // Records how often and for how much time a walker is stepped. on_step runs last, after the
    // sums, because a test may delete the owner in it.
    class Steps : public WalkerBrain {
    public:
        float sum = 0;
        int n = 0;
        std::function<void()> on_step;
        void step(float dt) override {
            owner->lod(dt);
            sum += dt;
            n++;
            if (on_step) on_step();
        }
    };
    std::vector<Steps *> brains;
    for (int i = 0; i < 12; i++) {
        // The vector holds plain pointers; the Ref given to the walker is what keeps a brain
        // alive. An entry must therefore be cleared when its walker is deleted.
        brains.push_back(memnew(Steps));
        walker(Vector3(float(i) * 0.1f, 0, 0))->set_brain(Ref<WalkerBrain>(brains.back()));
    }
    Mowstead::set_view(Rect2(500, 0, 10, 10));
    frame();
    EXPECT_EQ(WalkerCore::far_list.size(), 12u);
    for (Steps *brain : brains) EXPECT_FALSE(brain->owner->is_processing());

    brains[10]->owner->far_skip = true;
    play(1);
    // Its single step is the one from the frame in which it still processed itself; far_skip keeps
    // it from getting more.
    EXPECT_EQ(brains[10]->n, 1);
    for (int i = 0; i < 10; i++) {
        EXPECT_NEAR(brains[size_t(i)]->sum, 1.0f, 0.1f);
        // Sixty frames with two walkers each make 120 steps, about ten for each of the twelve, and
        // the step of the first frame comes on top.
        EXPECT_NEAR(brains[size_t(i)]->n, 11, 1); // two a frame
    }

    // One is freed within its own step, one leaves the tree, one comes back into the view: the others go on.
    brains[3]->on_step = [&] { memdelete(std::exchange(brains[3], nullptr)->owner); };
    Node *pooled = brains[5]->owner;
    brains[5]->on_step = [&] { root->remove_child(pooled); };
    brains[7]->owner->set_position(Vector3(505, 0, 5));
    brains[8]->owner->set_process_mode(Node::PROCESS_MODE_DISABLED);
    float before = brains[0]->sum, disabled = brains[8]->sum;
    play(1);
    EXPECT_EQ(brains[3], nullptr);
    // Twelve less the freed one, the one out of the tree and the one back in view. The disabled
    // walker and the one with far_skip keep their places in the list without being stepped.
    EXPECT_EQ(WalkerCore::far_list.size(), 9u);
    EXPECT_TRUE(brains[7]->owner->is_processing());
    // The sum of brain 0 serves as the start for brain 7 too, as both had gathered the same time
    // to within a tenth of a second.
    EXPECT_NEAR(brains[7]->sum - before, 1, 0.1f);
    EXPECT_NEAR(brains[0]->sum - before, 1, 0.1f);
    EXPECT_EQ(brains[8]->sum, disabled); // its time is lost

    // Back from the pool it is processed as any other, and goes far again at its first step.
    brains[5]->on_step = nullptr;
    root->add_child(pooled);
    EXPECT_TRUE(pooled->is_processing());
    play(0.1);
    EXPECT_FALSE(pooled->is_processing());
    EXPECT_EQ(WalkerCore::far_list.size(), 10u);

    // The tick ends when its time is up, after the walker that took it.
    int stepped = 0;
    for (Steps *brain : brains)
        if (brain)
            brain->on_step = [&] {
                stepped++;
                // The limit of a tick is real time, not game time, so the step has to keep the
                // processor busy for longer than the tick may take.
                auto until = std::chrono::steady_clock::now() + std::chrono::milliseconds(3);
                while (std::chrono::steady_clock::now() < until) {
                }
            };
    WalkerCore::tick_far(10);
    EXPECT_EQ(stepped, 1);
}

TEST_F(WalkersTest, far_walks_cover_the_way_in_one_go) {
    const Array corner{Vector3(3, 0, 0), Vector3(3, 0, 4), Vector3(10, 0, 4)};
    // The way is 3, then 4, then 7 units long. At speed 2, four seconds make 8 units: both corners
    // are passed and one unit of the last stretch is done, which leaves one point. Landing exactly
    // on a corner, as after 1.5 s, already removes it.
    const struct {
        float speed, seconds;
        Vector3 at;
        int left;
    } cases[] = {{2, 1, {2, 1, 0}, 3},
                 {2, 1.5f, {3, 1, 0}, 2},
                 {2, 4, {4, 1, 4}, 1},
                 {2, 99, {10, 1, 4}, 0},
                 {0, 1, {0, 1, 0}, 3}};
    for (const auto &row : cases) {
        FarmWalker *person = walker(Vector3(0, 1, 0), corner);
        person->speed = row.speed;
        person->velocity = Vector3(1, 0, 0);
        person->walk_far(row.seconds);
        expect_near(person->get_position(), row.at);
        EXPECT_EQ(person->path.size(), row.left);
        EXPECT_EQ(person->velocity, Vector3());
    }
    WalkerCore::set_boost(1.5f);
    FarmWalker *fast = walker(Vector3(), corner);
    fast->speed = 2;
    fast->cover_speed = 1.2f;
    fast->rest_mult = 0.5f;
    fast->walk_far(1);
    // All factors multiply: 2 * 1.5 * 1.2 * 0.5 = 1.8 units in one second.
    EXPECT_NEAR(fast->get_position().x, 1.8f, 1e-5f);
}

// ---- customers

TEST_F(WalkersTest, a_customer_shows_his_mood_and_leaves) {
    FarmWalker *person = walker();
    Ref<CustomerBrain> brain(memnew(CustomerBrain));
    brain->set_bubble(person->bubble);
    person->set_brain(brain);
    // The waits add up over the rows to 1, 30, 30.01, 80.01 and 81.01 s. A call comes only when
    // the mood changes, so 30 s exactly is still silent. With patience 3 the last wait counts as
    // 27 s, which brings the mood back to 1.
    const struct {
        float wait, patience;
        Lines calls;
    } cases[] = {{1, 1, {"mood_changed 1"}},
                 {29, 1, {}},
                 {0.01f, 1, {"mood_changed 0.7"}},
                 {50, 1, {"mood_changed 0.4"}},
                 {1, 3, {"mood_changed 1"}}};
    for (const auto &row : cases) {
        CustomerBrain::set_patience(row.patience);
        brain->step(row.wait);
        EXPECT_EQ(take_asked(), row.calls) << brain->wait;
    }
    brain->show_bubble(true);
    brain->step(0.1f);
    brain->step(0.1f);
    EXPECT_EQ(take_asked(), Lines{"lift_face true"});

    // A leaving customer shows no bubble and his wait stands still. He reports gone once, and only
    // when he has walked his path to the end.
    brain->leaving = true;
    brain->show_bubble(true);
    EXPECT_FALSE(person->bubble->is_visible());
    float wait = brain->wait;
    person->walk_to({Vector3(0.3f, 0, 0)});
    brain->step(0.1f);
    EXPECT_TRUE(take_asked().empty());
    for (int i = 0; i < 30 && asked.empty(); i++) brain->step(0.1f);
    EXPECT_EQ(take_asked(), Lines{"gone"});
    EXPECT_EQ(brain->wait, wait);
    // After a reset the same brain serves a new customer: it no longer leaves, and it announces
    // the mood again although the value may be the one it had.
    brain->reset();
    brain->step(0.1f);
    EXPECT_EQ(take_asked(), Lines{"mood_changed 1"});
}

// ---- field workers

TEST_F(WalkersTest, a_worker_picks_carries_and_unloads) {
    Ref<MultiMesh> plants(memnew(MultiMesh));
    plants->set_transform_format(MultiMesh::TRANSFORM_3D);
    FieldCore *field = put<FieldCore>();
    field->core_build(plants, Rect2(0, 0, 6, 6), false, 0);
    CPUParticles3D *puff = put<CPUParticles3D>();
    puff->set_emitting(false);
    SoundCounter *sounds = add<SoundCounter>("sounds");

    // The same work has to come out whether the worker is stepped in view or far from it, so both
    // runs check the same counts.
    for (bool far : {false, true}) {
        Mowstead::set_view(far ? nowhere : everywhere);
        PileCore *pallet = pile("", 0, Vector3(3, 0, 8));
        pallet->max_items = 6;
        FarmWalker *worker = walker(Vector3(3, 0, 3));
        worker->carried->capacity = 4;
        Ref<WorkerBrain> brain(memnew(WorkerBrain));
        brain->setup(field, pallet, Vector3(3, 0, 7.5f), 3, puff, sounds);
        worker->set_brain(brain);
        take_asked();
        std::string states = "0";
        bool full = false, puffed = false;
        for (int i = 0; i < 60 * 120 && pallet->count() < 6; i++) {
            play(1.0 / 60);
            if (states.back() != char('0' + brain->state)) states += char('0' + brain->state);
            // The worker may be interrupted only in its first two states, before it sets off with
            // a load.
            EXPECT_EQ(brain->can_break(), brain->state < 2);
            full = full || worker->carried->is_full();
            puffed = puffed || puff->is_emitting();
        }
        EXPECT_EQ(states.substr(0, 8), "01230123") << far;
        EXPECT_TRUE(full && puffed);
        Lines lines = take_asked();
        // Two loads of four are picked, but the pallet takes only six, so two goods stay in the
        // hands of the worker.
        EXPECT_EQ(count_of(lines, "new_item"), 8);
        EXPECT_EQ(count_of(lines, "work_done 1"), 6);

        // The pallet is full: it waits with its load, and goes on when there is room.
        play(5);
        EXPECT_EQ(worker->carried->count(), 2);
        EXPECT_EQ(brain->state, 3);
        // What take returns belongs to the caller and has to be deleted here.
        memdelete(pallet->take());
        play(1);
        EXPECT_EQ(worker->carried->count(), 1);

        worker->resting = true;
        Vector3 at = worker->get_position();
        // Dropping more than the pallet holds empties it, so only resting can keep the last item
        // from being unloaded.
        pallet->drop("wheat", 99);
        play(1);
        EXPECT_EQ(worker->carried->count(), 1);
        EXPECT_EQ(worker->get_position(), at);
        worker->queue_free();
    }
    EXPECT_GT(sounds->played, 12);
    EXPECT_LT(field->alive_n, field->nx * field->nz);
}

TEST_F(WalkersTest, a_long_step_unloads_several_goods) {
    FieldCore *field = put<FieldCore>();
    PileCore *pallet = pile();
    FarmWalker *worker = walker();
    for (int i = 0; i < 5; i++) worker->carried->add(good("wheat"));
    Ref<WorkerBrain> brain(memnew(WorkerBrain));
    brain->setup(field, pallet, Vector3(), 3, put<CPUParticles3D>(), nullptr);
    // Setting the state by hand skips the picking, which is why the field need not be built.
    brain->state = WorkerBrain::UNLOAD;
    worker->set_brain(brain);
    brain->step(0.3f);
    EXPECT_EQ(pallet->count(), 3);
    // One good takes 0.11 s: three of them use 0.33 s, and the 0.03 s beyond the step are still to
    // be waited before the fourth.
    EXPECT_NEAR(brain->drop_time, 0.03f, 1e-4f);
}
