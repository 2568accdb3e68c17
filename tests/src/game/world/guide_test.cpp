#include "src/game/advisor.h"
#include "src/game/bank.h"
#include "src/game/crop_field.h"
#include "src/game/dev/way_round.h"
#include "src/game/events.h"
#include "src/game/hud.h"
#include "src/game/joystick.h"
#include "src/game/money.h"
#include "src/game/player.h"
#include "src/game/producer.h"
#include "src/game/sell_counter.h"
#include "src/game/stack_carrier.h"
#include "src/game/tutorial.h"
#include "src/game/unlock_tile.h"
#include "src/game/zone.h"
#include "tests/src/game/touch_fixture.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/camera3d.hpp>

class Guide : public FarmTest {
protected:
    Vector3 target() {
        world->_rebuild_sinks();
        return world->_compute_guide();
    }
    std::string best() const { return world->_best_tile() ? text_of(world->_best_tile()->node["id"]) : ""; }
    // Only these pads stand, at these prices.
    void offer(const Dictionary &prices) {
        for (const String id : world->pads.keys()) {
            UnlockTile *pad = world->pad_of(id);
            pad->done = !prices.has(id);
            pad->cost = prices.get(id, 1);
        }
    }
};

// A player who only follows the arrow, the blue button or both, and walks round obstacles. The lessons tell everybody
// to follow the arrow.
class NewPlayer : public TouchTest {
protected:
    static constexpr double STEP_S = 0.1;
    static constexpr float AT_M = 0.3f;
    static constexpr double LONGEST_WALK_S = 15;

    bool has_arrow = true, has_button = true;
    Array detour;
    Vector3 was_at;
    double looks_in = 0, presses_in = 0;

    void follow_the_arrow() {
        const Player &player = *world->player;
        const Vector3 at = player.get_position();
        const bool is_told_to_walk = world->tutorial && world->tutorial->kind() == "move";
        const Vector3 goal = is_told_to_walk ? Vector3() : has_arrow || world->tutorial ? world->guide_at : at;
        if ((looks_in -= STEP_S) <= 0) {
            const bool is_stuck =
                is_set(goal) && ground_distance(at, was_at) < 0.5f && ground_distance(at, goal) > 1.5f;
            detour = is_stuck ? way_round(player, goal) : detour;
            was_at = at;
            looks_in = 1.5;
        }
        while (!detour.is_empty() && ground_distance(at, detour[0]) < 0.6f) detour.pop_front();
        const Vector3 way = (detour.is_empty() ? goal : Vector3(detour[0])) - at;
        const bool walks = is_set(goal) && way.length() > AT_M; // otherwise the player lets go
        hud().joystick->dir = walks ? Vector2(way.x, way.z).limit_length(1) : Vector2();
    }

    void press_the_blue_button() {
        const Button *button = hud().next_button;
        if ((presses_in -= STEP_S) > 0 || !has_button || !button || !button->is_visible() ||
            hud().next_step.get("saving", false))
            return;
        tap_at(middle_of(button));
        detour.clear();
        presses_in = has_arrow ? 5 : 1.5;
    }

    // Every useful action changes one of these.
    auto progress() const {
        const int lesson = world->tutorial ? world->tutorial->step : -1;
        return std::tuple(world->money, world->player->stack->count(), world->buys, lesson);
    }
};

TEST_F(NewPlayer, never_stands_without_a_step_that_he_can_take) {
    for (const auto &[arrow, button] : {std::pair(true, false), {false, true}, {true, true}}) {
        SCOPED_TRACE(testing::Message() << "arrow " << arrow << ", button " << button);
        has_arrow = arrow;
        has_button = button;
        build(Dictionary(), {"--nodaily"});
        ASSERT_TRUE(play_until([&] { return world->tutorial; }, 30));
        double idle_s = 0;
        for (double t = 0; t < 600; t += STEP_S) {
            const auto before = progress();
            follow_the_arrow();
            press_the_blue_button();
            step(STEP_S);
            idle_s = progress() == before ? idle_s + STEP_S : 0;
            ASSERT_LT(idle_s, LONGEST_WALK_S) << "after " << t << " s, told to " << text_of(world->next_step()["text"]);
        }
        EXPECT_FALSE(world->tutorial);
        EXPECT_TRUE(world->open_regions.has("dairy"));
    }
}

TEST_F(Guide, points_to_a_pad_before_cash_before_goods_before_the_field) {
    build();
    put_player(Vector3(0, 0, 2));
    const SellCounter *stall = world->station<SellCounter>("stall_corn");
    EXPECT_TRUE(Object::cast_to<CropField>(world->fields["field_corn"])->contains(target()));

    stall->cash->add_quiet(50, 10);
    EXPECT_EQ(target(), stall->cash->get_global_position());
    carry("corn", world->player->stack->total_cap());
    EXPECT_EQ(target(), zone("stall_corn", "give")->pos) << "little cash is not worth a detour with a load";
    stall->cash->add_quiet(30, 10);
    EXPECT_EQ(target(), stall->cash->get_global_position());

    world->money = 25;
    EXPECT_EQ(target(), world->_best_tile()->get_global_position());
    play(1);
    EXPECT_TRUE(world->guide_arrow->is_visible());
    const Vector3 tip = world->guide_arrow->get_position(), eye = world->camera->get_position();
    const Vector3 covered = eye + (tip - eye) * (eye.y / (eye.y - tip.y));
    EXPECT_EQ(world->pad_at(covered), world->pad_at(world->guide_at)) << "it stands over what lies behind";
    const Vector3 way = (world->guide_at - world->player->get_position()).normalized();
    EXPECT_GT(way.dot(-world->guide_pointer->get_basis().get_column(2)), 0.99f);
}

TEST_F(Guide, the_pointer_is_not_hidden_by_the_load_on_an_upright_or_a_wide_screen) {
    for (const Vector2i screen : {Vector2i(720, 1560), Vector2i(1280, 720)}) {
        root->set_size(screen);
        build(farm_with({{"stack", 4}}, 5000));
        carry("corn", world->player->stack->total_cap());
        const Vector3 pad = world->_best_tile()->get_global_position();
        for (const Vector3 &from : {Vector3(0, 0, 9), Vector3(-4, 0, 4)}) {
            put_player(pad + from);
            play(1);
            ASSERT_TRUE(world->guide_pointer->is_visible());
            const Vector3 pointer = world->guide_pointer->get_position(), eye = world->camera->get_position();
            const Vector3 top = world->player->stack->top_global();
            const Vector3 hidden = eye + (top - eye) * (eye.y / (eye.y - top.y));
            float right = -INFINITY; // of the rightmost column
            for (const ItemCore *item : world->player->stack->items)
                right = std::max(right, item->get_global_position().x);
            EXPECT_TRUE(pointer.z < hidden.z || pointer.x > right + .3f) << screen.x << " " << from.x;
        }
    }
}

TEST_F(Guide, points_to_a_fox_or_a_golden_egg_only_from_nearby) {
    build(farm_with({{"coop_b", 1}}, 100'000));
    FarmEvents *events = world->events;
    const auto draws_from = [&](const Vector3 &sight, float away_m) {
        put_player(sight + Vector3(away_m, 0, 0));
        return target() == sight;
    };
    events->gold_in = 0;
    events->_process(FRAME_S);
    EXPECT_TRUE(draws_from(events->gold_pos(), 15));
    EXPECT_FALSE(draws_from(events->gold_pos(), 17));
    events->_spawn_fox();
    EXPECT_TRUE(draws_from(events->fox_target(), 23));
    EXPECT_FALSE(draws_from(events->fox_target(), 25));
}

TEST_F(Guide, the_button_names_what_the_arrow_points_to_when_he_can_buy_nothing) {
    build(farm_with({{"coop_a", 1}, {"stall_egg", 1}}));
    put_player(Vector3(0, 0, 2));
    const auto expect_both_lead = [&](const Vector3 &to, const char *text) {
        EXPECT_EQ(target(), to) << text;
        EXPECT_EQ(Vector3(world->next_step()["at"]), to) << text;
        EXPECT_EQ(text_of(world->next_step()["text"]), text);
    };
    const Vector3 plant = world->guide_at = target();
    expect_both_lead(plant, "HARVEST THE FIELD");
    const Producer *coop = world->station<Producer>("coop_a");
    stock(coop->tray, "egg", 10);
    expect_both_lead(coop->take_zone->pos, "CARRY THE GOODS");
    CashTile *cash = world->station<SellCounter>("stall_corn")->cash;
    cash->add_quiet(80, 10);
    expect_both_lead(cash->get_global_position(), "COLLECT THE CASH");

    const Vector3 tray = coop->take_zone->pos, stall = zone("stall_egg", "give")->pos;
    world->advisor->alerts = {D({{"fix", "MOVE THE STALL CLOSER"}, {"at", stall}})};
    expect_both_lead(cash->get_global_position(), "COLLECT THE CASH");
    const Dictionary carry_eggs = D({{"text", "CARRY THE EGGS"}, {"carry", "egg"}, {"at", tray}, {"to", stall}});
    world->advisor->alerts = {D({{"fixes", Array::make(carry_eggs)}, {"fix", "CARRY THE EGGS"}, {"at", tray}})};
    expect_both_lead(tray, "CARRY THE EGGS");
    carry("egg", 2);
    expect_both_lead(stall, "CARRY THE EGGS");
    put_player(tray);
    expect_both_lead(tray, "CARRY THE EGGS"); // the player has room for more
    coop->tray->drop("egg", 10);
    expect_both_lead(stall, "CARRY THE EGGS");
    const Ref<Zone> entrance = zone("stall_egg", "give");
    stock(entrance->pile, "egg", entrance->room("egg"));
    expect_both_lead(cash->get_global_position(), "COLLECT THE CASH"); // the stall takes no more
}

TEST_F(Guide, lets_him_load_most_of_what_he_can_carry_before_he_delivers) {
    build(farm_with({{"coop_a", 1}, {"stall_egg", 1}}));
    put_player(Vector3(0, 0, 2));
    const Producer *coop = world->station<Producer>("coop_a");
    stock(coop->tray, "egg", 10);
    const int capacity = world->player->stack->total_cap();
    carry("egg", capacity / 2);
    EXPECT_EQ(target(), coop->take_zone->pos);
    carry("egg", capacity - 1 - capacity / 2);
    EXPECT_EQ(target(), zone("stall_egg", "give")->pos);
}

TEST_F(Guide, proposes_only_small_upgrades_to_somebody_who_has_half_the_price_of_land) {
    build(
        farm_with({{"coop_a", 20}, {"coop_b", 15}, {"stall_egg2", 4}, {"stack", 4}, {"shoes", 3}, {"corn_feeder", 4}}));
    ASSERT_TRUE(world->pad_of("land_dairy"));
    const struct {
        int money, upgrade, building;
        const char *best;
    } cases[] = {
        {700, 300, 400, "coop_b"},       {1000, 300, 400, "coop_c"}, {1000, 200, 400, "coop_b"},
        {1500, 300, 1600, "land_dairy"}, {100, 300, 400, ""},
    };
    for (const auto &farm : cases) {
        world->money = farm.money;
        offer(D({{"land_dairy", 1500}, {"coop_b", farm.upgrade}, {"coop_c", farm.building}}));
        EXPECT_EQ(best(), farm.best) << farm.money << " " << farm.upgrade;
    }
}

TEST_F(Guide, keeps_the_banks_next_installment_out_of_what_can_be_spent) {
    build(farm_with({{"barn_b", 3}}));
    ASSERT_TRUE(world->bank->take("dairy"));
    offer(D({{"barn_c", 100}}));
    world->money = world->bank->loan.installment + 99;
    EXPECT_EQ(best(), "");
    EXPECT_TRUE(world->next_step().is_empty()) << "nothing to save for during a loan";
    world->money++;
    EXPECT_EQ(best(), "barn_c");

    world->money = world->bank->loan.installment;
    const Dictionary medicine = D({{"med", Variant()}, {"text", "BUY THE MEDICINE NOW"}, {"price", 20}});
    world->advisor->alerts = {D({{"fixes", Array::make(medicine)}})};
    EXPECT_TRUE(world->next_step().has("med")) << "sick animals can't wait";
}

TEST_F(Guide, points_only_where_he_can_walk_and_the_button_leads_to_the_service_land_and_home) {
    build(farm_with({{"coop_a", 2}}));
    put_player(Vector3(0, 0, 2));
    offer(D({{"svc_carpenter_1", 400}, {"coop_b", 500}}));
    world->money = 450;
    EXPECT_TRUE(world->player->at_home(target()));
    EXPECT_GT(target().x, -12);
    Dictionary advice = world->next_step();
    EXPECT_TRUE(String(advice["text"]).begins_with("CARPENTER")) << json(advice);
    EXPECT_FALSE(advice["saving"]);

    put_player(advice["at"]);
    world->pad_of("coop_b")->cost = 300;
    EXPECT_TRUE(String(world->next_step()["text"]).begins_with("COOP")) << "cheaper than the shops around him";
    world->money = 50;
    EXPECT_FALSE(is_set(target()));
    advice = world->next_step();
    EXPECT_EQ(text_of(advice["text"]), "GO TO EGG FARM");
    EXPECT_GT(Vector3(advice["at"]).x, -12);
    world->start_tutorial();
    EXPECT_GT(world->player->get_position().x, -12) << "the lessons are at home";
    put_player(Vector3(world->player->service_rect.get_end().x, 0, 2)); // against its fence
    EXPECT_EQ(text_of(world->next_step()["text"]), "GO TO EGG FARM");
    EXPECT_GT(reload()->player->get_position().x, -12) << "he begins at home";
}

TEST_F(Guide, calls_him_a_step_aside_on_a_pad_that_has_come_up_under_his_feet) {
    build(farm_with({{"land_dairy", 1}}), {"--nodaily"}); // GOALS would stop the player
    play(1);
    for (const char *id : {"coop_b", "stall_egg2"}) { // in the open, and by the last fence
        const UnlockTile *pad = world->pad_of(id);
        offer(D({{id, 25}}));
        world->money = 25;
        world->set_down(pad->get_position() + Vector3(1, 0, 0));
        play(1);
        const Vector3 aside = target();
        EXPECT_NE(aside, pad->get_position()) << id;
        EXPECT_EQ(world->player->ground_near(aside), aside) << id;
        EXPECT_TRUE(world->guide_arrow->is_visible()) << id;
        World::debug_walk = Vector2(0, 1);
        step();
        EXPECT_EQ(target(), pad->get_position()) << id;
        World::debug_walk = Vector2(INFINITY, INFINITY);
    }
}

TEST_F(Guide, advises_on_an_alert_before_the_next_purchase) {
    build();
    put_player(Vector3(8, 0, 2));
    offer(D({{"coop_a", 25}}));
    carry("cake", world->player->stack->total_cap()); // which nobody buys here, so that nothing earns
    Dictionary advice = world->next_step();
    EXPECT_TRUE(advice["saving"]);
    EXPECT_TRUE(String(advice["text"]).begins_with("COOP"));
    EXPECT_TRUE(String(advice["text"]).contains("$25"));
    put_player(advice["at"]);
    EXPECT_FALSE(world->next_step().is_empty()) << "the pad takes nothing yet";
    walk_player_to(advice["at"]);
    EXPECT_TRUE(world->next_step().is_empty()) << "he is there";

    const Dictionary hire = D({{"hire", "feed"}, {"text", "HIRE A HELPER - EGG FARM"}, {"price", 300}});
    world->advisor->alerts = {D({{"fix", "NOWHERE"}}), D({{"fixes", Array::make(hire)}})};
    EXPECT_FALSE(world->next_step().has("hire")) << "he can't pay for that yet";
    world->money = 300;
    advice = world->next_step();
    EXPECT_EQ(int(advice["price"]), 300);
    EXPECT_TRUE(String(advice["text"]).begins_with("HIRE A HELPER   "));
    EXPECT_EQ(text_of(world->next_step()["text"]), text_of(advice["text"])) << "the alert keeps its own text";
}
