#include "src/game/bank.h"
#include "src/game/hud.h"
#include "src/game/main.h"
#include "src/game/player.h"
#include "src/game/sky.h"
#include "tests/src/game/farm_fixture.h"

namespace {

using Switches = FarmTest;

TEST_F(Switches, set_up_a_farm_once) {
    const int bare = build()->total_levels();
    memdelete(std::exchange(main, nullptr));
    build(farm_with(), {"--stage=12", "--money=5000000000", "--at=3", "--atz=-2", "--season=winter", "--weather=snow",
                        "--hour=19", "--bankday=0", "--gold=4", "--fill=999", "--panel=PETS"});
    EXPECT_GE(world->total_levels(), bare + 12);
    EXPECT_GE(world->money, 5'000'000'000);
    EXPECT_EQ(world->player->get_position(), Vector3(3, 0, -2));
    EXPECT_EQ(text_of(world->sky->weather), "snow");
    EXPECT_TRUE(world->sky->winter());
    EXPECT_FLOAT_EQ(world->sky->t, 330);
    EXPECT_EQ(FarmBank::DAY, 86400);
    play(2);
    EXPECT_EQ(world->gold_eggs, 4);
    EXPECT_TRUE(logged("FILL cap"));
    EXPECT_TRUE(shows("ALL YOUR PETS HELP AT ONCE"));

    const int levels = world->total_levels();
    world->money = 1;
    EXPECT_EQ(reload()->total_levels(), levels);
    EXPECT_EQ(world->money, 1);
}

TEST_F(Switches, the_full_farm_has_everything_and_does_not_grow_with_each_start) {
    build(Dictionary(), {"--maxfarm"});
    EXPECT_EQ(world->open_regions.size(), FarmData::REGIONS().size());
    EXPECT_TRUE(world->pads.is_empty());
    EXPECT_TRUE(world->free_slot("eggs").is_empty());
    const int64_t nodes = FarmData::nodes().size();
    reload();
    EXPECT_EQ(FarmData::nodes().size(), nodes);
}

TEST_F(Switches, the_checks_run_to_their_end) {
    build(farm_with(),
          {"--stage=140", "--mtest", "--perktest", "--btest=x", "--brk=carpenter", "--alerts=3", "--allcash=1",
           "--tapat=coop_a", "--moveto=coop_a", "--buymed=3", "--notify", "--alertsign", "--walk=.5"});
    play(9, .1);
    for (const char *line : {"MTEST tool shoes true", "PTEST pet pig ''", "PTEST mults", "BANK take true", "BANK t=2",
                             "BREAK carpenter", "ALLCASH after", "TAP at", "MOVE lots"})
        EXPECT_TRUE(logged(line)) << line;
}

TEST_F(Switches, odd_values_do_no_harm) {
    build(farm_with(), {"--pet=,emu,", "--horse=99,99", "--horse=", "--gifts=", "--gifts=0,open",
                        "--moveto=", "--tapat=", "--brk=", "--panel=?", "--season=monsoon", "--stage=-1", "--fill=-1",
                        "--allcash=-1", "--tab=?", "--market"});
    play(9, .1);
    EXPECT_TRUE(world->pets.is_empty());
    EXPECT_EQ(world->horse_lv, World::TOP_HORSE_LV);
}

} // namespace
