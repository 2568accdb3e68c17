/*
 * Checks the trader's market: fixed prices for packs, tools, helpers and land, a changing list of
 * offers, and the sale of the farm's own goods. A purchase answers with an empty text when it went
 * through and with the reason when not, and a refusal must leave the money alone. Bought goods go
 * to the trays or the trade box, and sales are drawn from there and from the player's back. The
 * tests set the money exactly, so that a price wrong by one coin shows.
 */
#include "tests/src/game/farm_fixture.h"

#include "src/game/market.h"
#include "src/game/pile.h"
#include "src/game/player.h"
#include "src/game/producer.h"
#include "src/game/stack_carrier.h"
#include "src/game/zone.h"
#include "src/texts.h"

class Market : public FarmTest {
protected:
    // Looked up through the world each time, since a reload puts another world in its place.
    TraderMarket &market() const { return *world->market; }
    PileCore *tray(const char *yard) const { return world->station<Producer>(yard)->take_zone->pile; }
};

TEST_F(Market, prices_follow_the_goods_and_what_was_bought_before) {
    build(farm_with({{"egg_hauler", 1}, {"stall_egg", 4}}));
    const struct {
        const char *kind;
        // A kind that doesn't exist has a pack size but a price of 0.
        int qty, price;
    } packs[] = {{"egg", 20, 120}, {"steak", 4, 1560}, {"moon", 4, 0}};
    for (const auto &[kind, qty, price] : packs) {
        EXPECT_EQ(TraderMarket::pack_qty(kind), qty);
        EXPECT_EQ(TraderMarket::pack_price(kind), price);
    }
    EXPECT_EQ(market().sell_price("hay"), 2);
    EXPECT_GT(market().sell_price("egg"), 3) << "the best stall counts";

    world->money = 1'000'000;
    // Each step costs 1.8 times the one before, rounded to hundreds from the unrounded value: 1200
    // * 1.8 = 2160 gives 2200, and 1200 * 1.8 * 1.8 = 3888 gives 3900. After six there is nothing
    // more to buy.
    for (const int price : {1200, 2200, 3900, 7000, 12600, 22700}) {
        EXPECT_EQ(market().tool_price("shoes"), price);
        EXPECT_EQ(market().buy_tool("shoes"), "");
    }
    EXPECT_EQ(market().buy_tool("shoes"), "NOT AVAILABLE");
    for (const int price : {300, 500, 600}) {
        EXPECT_EQ(int(Array(market().helper_options()[0])[2]), price);
        EXPECT_EQ(market().hire("egg_hauler", price), "");
    }
    EXPECT_EQ(json(market().build_types()), R"(["coop","corn"])");
    EXPECT_EQ(market().extra_price("corn"), 100);
    EXPECT_EQ(market().extra_price("coop"), 400);
    const int64_t money = world->money;
    EXPECT_TRUE(market().buy_extra("coop").begins_with("NO FREE LAND: "));
    EXPECT_EQ(world->money, money);
    // The new area brings the land that was lacking. The next coop then costs 600 instead of 400.
    world->_open_region("dairy", true);
    EXPECT_EQ(text_of(market().buy_extra("coop")), "");
    EXPECT_EQ(market().extra_price("coop"), 600);
}

TEST_F(Market, offers_four_goods_with_a_dish_and_an_animal_then_a_boost_and_a_discount) {
    build(farm_with({{"fish_rest", 1}, {"calf_pen_a", 1}}));
    // The offers are random, so the rules are checked on many rolls. The restaurant and the calf
    // pen are there to make a dish and an animal possible.
    for (int roll = 0; roll < 30; roll++) {
        market()._refresh();
        const Array &offers = market().offers;
        ASSERT_EQ(offers.size(), 6);
        Dictionary kinds;
        bool animal = false;
        for (const Dictionary offer : offers.slice(0, 4)) {
            kinds[offer["kind"]] = true;
            animal |= TraderMarket::ANIMALS().has(offer["kind"]);
            // The fair price is 1.6 times the goods' value. The offer's factor lies between .65
            // and 1.3, and the tolerance of 5 leaves room for rounding the price.
            const double fair = 1.6 * double(FarmData::PRICE()[offer["kind"]]) * double(offer["qty"]);
            EXPECT_NEAR(offer["price"], fair * double(offer["mult"]), 5);
            EXPECT_NEAR(offer["mult"], .975, .325);
        }
        // Kinds are collected as keys, so a size of 4 means that no kind is offered twice.
        EXPECT_TRUE(kinds.size() == 4 && animal && kinds.has("grilled_fish")) << json(kinds);
        EXPECT_EQ(Dictionary(offers[4])["type"], Variant("boost"));
        EXPECT_EQ(TraderMarket::deal(offers[5]), "30% OFF");
        if (Dictionary(offers[5])["kind"] == "stack") {
            // 30% off 1500.
            EXPECT_EQ(int(Dictionary(offers[5])["price"]), 1050);
        }
    }

    const std::string rolled = json(market().offers);
    // A list lasts 75 s. The time left is rounded up, so the last tenth of a second still shows as
    // 1, and .11 s more bring a new list with 75 again.
    market()._process(74.9);
    EXPECT_EQ(market().time_left(), 1);
    EXPECT_EQ(json(market().offers), rolled);
    market()._process(.11);
    EXPECT_EQ(market().time_left(), 75);
    EXPECT_NE(json(market().offers), rolled);
}

TEST_F(Market, an_offer_is_sold_once_for_its_price_and_only_when_it_can_be_delivered) {
    build(farm_with({{"coop_a", 1}}));
    for (int i = 0; i < market().offers.size(); i++) {
        // One coin short first, then exactly the price, then plenty of money for an offer that is
        // already sold: each refusal has its own reason.
        world->money = int64_t(Dictionary(market().offers[i])["price"]) - 1;
        EXPECT_EQ(market().buy(i), "NOT ENOUGH MONEY");
        world->money++;
        EXPECT_EQ(market().buy(i), "");
        EXPECT_EQ(world->money, 0);
        world->money = 99'999;
        EXPECT_EQ(market().buy(i), "NOT AVAILABLE");
    }
    EXPECT_GE(goods_on_farm("egg"), 20);
    EXPECT_EQ(int(world->tools["stack"]) + int(world->tools["shoes"]), 1);

    market()._refresh();
    // With no active zone there is nowhere to deliver to. An offer that exists is then refused
    // like the places -1 and 99, which are outside the list.
    for (const Ref<Zone> zone : world->zones) zone->active = false;
    for (const int i : {0, -1, 99}) EXPECT_EQ(market().buy(i), "NOT AVAILABLE");
    EXPECT_EQ(market().buy_pack("egg"), "NOT AVAILABLE");
    EXPECT_EQ(world->money, 99'999);
}

TEST_F(Market, a_pack_goes_to_the_emptiest_tray_and_is_saved_while_the_van_drives) {
    // 120 is exactly the price of a pack of 20 eggs.
    build(farm_with({{"coop_b", 1}}, 120));
    stock(tray("coop_a"), "egg", 3);
    ASSERT_EQ(market().buy_pack("egg"), "");
    EXPECT_EQ(tray("coop_b")->count(), 20);
    reload();
    EXPECT_EQ(world->money, 0);
    // The 3 eggs from before and the 20 bought have to be there after the reload, in the trays or
    // in the trade box. Hens may have laid more.
    EXPECT_GE(goods_on_farm("egg") + world->trade_pile->count(), 23);
}

TEST_F(Market, what_lies_in_the_trade_box_can_be_sold_too) {
    build(farm_with({{"coop_a", 1}}));
    // Tops the tray up to 48, whatever lies in it already, so that the stock is 48 + 34 = 82.
    stock(tray("coop_a"), "egg", 48 - tray("coop_a")->count());
    world->receive("egg", 34);
    ASSERT_EQ(market().stock("egg"), 82);
    market().sell("egg", 82);
    EXPECT_EQ(world->money, 82 * market().sell_price("egg"));
    EXPECT_EQ(world->trade_pile->count() + tray("coop_a")->count(), 0);
}

TEST_F(Market, a_sale_takes_what_is_carried_first_and_no_more_than_asked) {
    build(farm_with({{"coop_b", 1}}));
    carry("egg", 6);
    stock(tray("coop_a"), "egg", 8);
    stock(tray("coop_b"), "egg", 20);
    EXPECT_EQ(market().sell("milk", 5) + market().sell("egg", 0), 0);

    // 6 carried and 8 from the emptier tray make 14, and the other 11 come from the fuller one,
    // which keeps 9 of its 20. The answer is the money earned, not the number sold.
    EXPECT_EQ(market().sell("egg", 25), 25 * market().sell_price("egg"));
    EXPECT_EQ(world->money, 25 * market().sell_price("egg"));
    EXPECT_EQ(world->player->stack->count() + tray("coop_a")->count(), 0);
    EXPECT_EQ(tray("coop_b")->count(), 9);
    EXPECT_EQ(world->moods.size(), 2);
    market().sell("egg", 1);
    EXPECT_TRUE(play_until([&] { return shows("SOLD 1 EGG "); }));
}
