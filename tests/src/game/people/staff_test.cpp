#include "tests/src/game/farm_fixture.h"

#include "src/game/pile.h"
#include "src/game/schedule.h"
#include "src/game/walker.h"
#include "src/game/zone.h"

#include <map>

class Staff : public FarmTest {
protected:
    std::map<const Walker *, Vector3> places;

    void expect_room_for_shoulders() const {
        constexpr float SHOULDERS_M = .29f;
        for (auto one = places.begin(); one != places.end(); ++one)
            for (auto other = std::next(one); other != places.end(); ++other)
                EXPECT_GT(ground_distance(one->second, other->second), SHOULDERS_M)
                    << text_of(one->first->staff_id) << " and " << text_of(other->first->staff_id);
    }
};

TEST_F(Staff, stand_beside_each_other_where_they_were_hired) {
    build(farm_with({{"egg_hauler", 3}}));
    play(1);
    for (const Walker *walker : world->schedule->roster) places[walker] = walker->get_position();
    EXPECT_GE(places.size(), 3);
    expect_room_for_shoulders();
}

TEST_F(Staff, stand_beside_each_other_at_a_full_pallet) {
    constexpr float AT_PALLET_M = 2.5f;
    build(farm_with({{"corn_workers", 3}, {"corn_feeder", 4}}));
    const Ref<Zone> pallet = zone("field_corn", "take");
    put_player(pallet->pos + Vector3(0, 0, 5));

    const bool all_came = play_until(
        [&] {
            while (!pallet->pile->is_full()) stock(pallet->pile, "corn", 1);
            for (const Walker *walker : world->schedule->roster) {
                const Vector3 at = walker->get_position();
                if (walker->arrived() && ground_distance(at, pallet->pos) < AT_PALLET_M) places[walker] = at;
            }
            return places.size() == 10;
        },
        90);
    EXPECT_TRUE(all_came) << "only " << places.size();
    expect_room_for_shoulders();
}
