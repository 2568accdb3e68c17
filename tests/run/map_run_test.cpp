// Real copies on one shared map.

#include "tests/run/room_run.h"

#include <chrono>

namespace {

Dictionary map_of(Copy &copy) { return copy.order("map"); }
String labels_of(Copy &copy, int slot) { return Array(map_of(copy)["labels"])[slot]; }
Array trucks_of(Copy &copy) { return map_of(copy).get("trucks", Array()); }

TEST_F(RoomRun, two_copies_see_the_same_scenery_each_others_purchases_and_the_same_truck) {
    ASSERT_TRUE(open_room({"ANN", "BOB"}, "--money=100000 --stage=2", "map volcano"));
    Copy &ann = copies[0], &bob = copies[1];
    ASSERT_TRUE(wait_until([&] { return !map_of(ann).is_empty() && !map_of(bob).is_empty(); }));
    EXPECT_TRUE(String(map_of(ann)["scenery"]).begins_with("volcano"));
    EXPECT_TRUE(map_of(ann)["scenery"] == map_of(bob)["scenery"]);

    for (const auto &[buyer, slot, watcher] : {std::tuple{&ann, 0, &bob}, {&bob, 1, &ann}}) {
        ASSERT_TRUE(wait_until([&] { return labels_of(*watcher, slot).contains("LV1"); }));
        ASSERT_TRUE(buyer->order("buy coop_a") == Variant(""));
        const auto bought = std::chrono::steady_clock::now();
        EXPECT_TRUE(wait_until([&] { return labels_of(*watcher, slot).contains("LV2"); }));
        std::cout << "seen after " << std::chrono::duration<double>(std::chrono::steady_clock::now() - bought) << "\n";
    }

    ASSERT_TRUE(ann.order("gift BOB $ 10") == Variant(""));
    ASSERT_TRUE(wait_until([&] { return trucks_of(ann).size() == 1 && trucks_of(bob).size() == 1; }));
    const Dictionary anns = trucks_of(ann)[0], bobs = trucks_of(bob)[0];
    EXPECT_TRUE(anns["id"] == bobs["id"] && anns["route"] == bobs["route"]);

    bob.order("leave");
    EXPECT_TRUE(bob.says("MAP off"));
    EXPECT_TRUE(wait_until([&] { return labels_of(ann, 1).is_empty(); }));
}

} // namespace
