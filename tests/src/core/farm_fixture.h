/*
 * Gives tests a small farm in a scene tree, built piece by piece and moved on frame by frame.
 * Nodes go below the root, piles are filled with goods, and play() steps the far walkers and the
 * slow list before the tree. The view, the lists and the multipliers are static and outlive a
 * test, so SetUp and TearDown bring them back to a known state.
 */
#pragma once

#include "tests/engine/scene/scene_fixture.h"
#include "tests/src/core/stand_ins.h"

// A farm without a window: goods, people and stations of the stand-ins below one tree.
class FarmTest : public SceneTest {
protected:
    // Read when the fixture is made, before a test can change the view; TearDown puts it back.
    const Rect2 everywhere = Mowstead::view;
    const Rect2 nowhere = Rect2(-100000, -100000, 1, 1);

    void SetUp() override {
        register_farm_classes();
        SceneTest::SetUp();
        asked.clear();
    }
    void TearDown() override {
        kind_meshes.clear();
        Mowstead::release_poses();
        SceneTest::TearDown();
        Mowstead::view = everywhere;
        Mowstead::slow.clear();
        Mowstead::slow_i = 0;
        WalkerCore::far_list.clear();
        WalkerCore::far_i = 0;
        WalkerCore::boost = MachineCore::boost = 1;
        CustomerBrain::patience = CounterCore::spawn_mult = FieldCore::weather_mult = 1;
        CounterCore::rush = false;
    }

    template <typename T> T *put(const Vector3 &at = Vector3(), Node *parent = nullptr) {
        T *node = memnew(T);
        // Set before the node enters the tree, so that it stands in its place from the start.
        node->set_position(at);
        (parent ? parent : root)->add_child(node);
        return node;
    }
    FarmItem *good(const char *kind, const Vector3 &at = Vector3()) { return FarmItem::make(kind, root, at); }
    PileCore *pile(const char *kind = "", int n = 0, const Vector3 &at = Vector3()) {
        PileCore *heap = put<PileCore>(at);
        fill(heap, kind, n);
        return heap;
    }
    void fill(PileCore *heap, const char *kind, int n) {
        for (int i = 0; i < n; i++) heap->add(good(kind, heap->get_global_position()));
    }
    ItemBatchCore *batcher() {
        ItemBatchCore *batches = put<ItemBatchCore>();
        ItemBatchCore::configure(-31, 5.2f);
        return batches;
    }
    // The world's frame: far walkers and the slow list first.
    void play(double seconds, double step = 1.0 / 60) {
        // Half a step less keeps rounding from adding a frame: ten times 0.1 sums up to slightly
        // less than 1.
        for (double t = 0; t < seconds - step / 2; t += step) {
            WalkerCore::tick_far(float(step));
            Mowstead::slow_tick(float(step));
            frame(step);
        }
    }
    static std::vector<std::string> take_asked() { return std::exchange(asked, {}); }
};

using Lines = std::vector<std::string>;

// Compares beginnings, so "work_done 8" would count "work_done 80" as well.
inline int count_of(const Lines &lines, const std::string &begin) {
    int n = 0;
    for (const std::string &line : lines) n += line.compare(0, begin.size(), begin) == 0;
    return n;
}

inline void expect_near(const Vector3 &is, const Vector3 &wanted, float tolerance = 1e-3f) {
    EXPECT_LE(is.distance_to(wanted), tolerance) << text_of(String(is)) << " is not " << text_of(String(wanted));
}
