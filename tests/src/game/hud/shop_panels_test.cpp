#include "src/game/achievements.h"
#include "src/game/boosts.h"
#include "src/game/callable_helpers.h"
#include "src/game/hud.h"
#include "src/game/lang.h"
#include "tests/src/game/farm_fixture.h"

#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/v_box_container.hpp>

#include <regex>

namespace {

using ShopPanels = FarmTest;

TEST_F(ShopPanels, a_boost_is_bought_then_used) {
    build();
    const int price = world->boosts->price("turbo");
    const String tag = "$" + Hud::fmt(price);
    world->hud->_show_boosts();
    EXPECT_FALSE(press("USE"));
    ASSERT_TRUE(press(tag));
    EXPECT_TRUE(play_until([&] { return shows("NOT ENOUGH MONEY"); }, 1));

    world->money = price;
    ASSERT_TRUE(press(tag));
    EXPECT_EQ(world->money, 0);
    step();
    EXPECT_TRUE(shows("3 MIN\nYOU HAVE 1"));
    ASSERT_TRUE(press("USE"));
    EXPECT_TRUE(world->boosts->is_on("turbo"));
    step();
    EXPECT_TRUE(world->hud->overlay_free());
}

TEST_F(ShopPanels, a_boost_that_grew_dearer_behind_the_card_shows_its_price_before_it_is_paid) {
    build(farm_with({}, 5000));
    const String old_tag = "$" + Hud::fmt(world->boosts->price("turbo"));
    world->hud->_show_boosts();
    world->levels["coop_a"] = world->level_of("coop_a") + 1;
    ASSERT_TRUE(press(old_tag));
    EXPECT_EQ(world->money, 5000);
    step();
    ASSERT_TRUE(press("$" + Hud::fmt(world->boosts->price("turbo"))));
    EXPECT_EQ(world->money, 5000 - world->boosts->price("turbo"));
}

TEST_F(ShopPanels, outfits_are_bought_earned_and_changed) {
    build(farm_with({}, 2500));
    world->hud->_show_style();
    EXPECT_FALSE(press("18 STARS"));
    ASSERT_TRUE(press("$2500"));
    EXPECT_EQ(text_of(world->outfit), "runner");
    ASSERT_TRUE(press("WEAR"));
    EXPECT_EQ(text_of(world->outfit), "farmer");

    world->achievements->bonus = 18;
    world->hud->refresh_panel();
    ASSERT_TRUE(press("GET FREE"));
    EXPECT_EQ(text_of(world->outfit), "king");
}

TEST_F(ShopPanels, a_bought_horse_brings_its_rows_at_once) {
    build(farm_with({}, 2'000'000));
    world->hud->_show_style();
    ASSERT_TRUE(press("PETS"));
    EXPECT_FALSE(shows("HORSE STRENGTH"));
    const struct {
        int price;
        const char *then_shows;
    } purchases[] = {
        {60000, "BUY A CART TO CARRY MORE"},
        {30000, "NEEDS HORSE LV2"},
        {40000, "CARRIES 40 (SIZE 20 x HORSE LV2)"},
        {120000, "CART CARRIES 40  NEXT: 60"},
        {90000, "HORSE STRENGTH LV3"},
        {300000, "BIGGEST CART"},
        {180000, "HORSE STRENGTH LV4"},
        {350000, "HORSE STRENGTH MAX"},
    };
    for (const auto &[price, text] : purchases) {
        const int64_t money = world->money;
        ASSERT_TRUE(press("$" + Hud::fmt(price))) << price;
        EXPECT_EQ(world->money, money - price);
        EXPECT_TRUE(shows(text)) << text;
        EXPECT_FALSE(shows("$" + Hud::fmt(price))) << price;
    }
    ASSERT_TRUE(press("HOME"));
    EXPECT_TRUE(shows("RESTING AT HOME"));
    ASSERT_TRUE(press("CALL"));
    EXPECT_TRUE(world->pet_out("horse"));
}

TEST_F(ShopPanels, a_decoration_closes_the_panel_and_a_refusal_does_not) {
    build(farm_with({}, 399));
    world->hud->_show_decor();
    ASSERT_TRUE(press("$400"));
    step();
    EXPECT_FALSE(world->hud->overlay_free());
    world->money = 400;
    ASSERT_TRUE(press("$400"));
    step();
    EXPECT_TRUE(world->hud->overlay_free());

    world->charm_total = 50;
    world->hud->_show_decor();
    EXPECT_TRUE(shows("CHARM 50/50:\n+50% CUSTOMER PATIENCE,  +20% PRICES"));
    EXPECT_TRUE(shows("YOU HAVE 1") && shows("$500"));
}

TEST_F(ShopPanels, no_english_word_is_left_in_arabic) {
    build(farm_with(), {"--perktest", "--horse=2,1"});
    play(2.1);
    Lang::apply("ar");
    for (const char *tab : {"OUTFITS", "PETS"})
        for (auto show : {&Hud::_show_boosts, &Hud::_show_style, &Hud::_show_decor}) {
            world->hud->style_tab = tab;
            Hud &hud = *world->hud;
            (hud.*show)();
            for (const Variant &label : hud.panel_body->find_children("*", "Label", true, false)) {
                const std::string text = text_of(Lang::t(vcast<Label>(label)->get_text()));
                EXPECT_FALSE(std::regex_search(text, std::regex("[A-Z]{2}"))) << text;
            }
        }
}

} // namespace
