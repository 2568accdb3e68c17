/*
 * Follows a loan on one area of the farm through its life: the offer, an installment a day, fees
 * and a freeze for missed days, a grace after time away, and at last the loss of the area. The
 * tests borrow on the mill, set the money by hand, move time and read the loan from the record
 * that the bank would save. Time can pass with the game open, with it closed, by a jump of the
 * clock, or as play time handed straight to the bank, and the bank has to tell these apart.
 * Whether somebody is at the game matters too.
 */
#include "tests/src/game/farm_fixture.h"

#include "engine/core/clocks.h"
#include "src/game/bank.h"
#include "src/game/clocks.h"
#include "src/game/hud.h"
#include "src/game/machine.h"

// The farm has a mill and nobody who works or collects: its money is what the test gives it.
class Bank : public FarmTest {
protected:
    static constexpr double DAY_S = 86400;
    // Read from the fresh loan by borrow_on_the_mill(). The tests count in multiples of it, so
    // they hold whatever the rate comes to.
    int64_t installment = 0;

    FarmBank &bank() const { return *world->bank; }
    Dictionary debt() const { return bank().to_save()["loan"]; }
    // No test expects -99, so a missing key can't pass for a count of zero.
    int64_t of_loan(const char *key) const { return debt().get(key, -99); }

    // Takes the lent sum away again, or it would pay the first installments and no day could be
    // missed.
    void borrow_on_the_mill() {
        build(farm_with({{"flour_mill", 1}}), {"--nodaily"});
        ASSERT_TRUE(bank().take("mill"));
        installment = of_loan("installment");
        world->money = 0;
    }
    void stay(double seconds) { // with the game open
        pass(seconds);
        play(.6);
    }
    // Saves before the clock moves, so that the file holds the moment of leaving, and then loads
    // that file. The money is noted before the reload and put back after it, so that nothing
    // earned meanwhile can pay an installment.
    void be_away(double seconds) {
        world->save_now();
        engine::skip_time(seconds);
        const int64_t money = world->money;
        reload_unsaved();
        world->hud->_clear_overlay(); // the pay for the time away is left lying
        world->money = money;
        play(.6);
    }
    // Differs from be_away() in that the clocks start anew too, and the test chooses the money. It
    // is set before the first second of play, in which the bank already collects.
    void start_after(double seconds, int64_t money) { // starts the game again, with this much money
        world->save_now();
        engine::skip_time(seconds);
        clocks::start_anew();
        reload_unsaved();
        world->money = money;
        play(1);
    }
    // Hands the play time to the bank in one big step, so half an hour costs one call. The player
    // has to count as present first, because the bank's counts stand still while nobody is there.
    void let_the_bank_wait(double seconds_of_play) {
        Hud::player_is_there();
        world->hud->_clear_overlay();
        EXPECT_TRUE(play_until([&] { return world->hud->can_be_read(); })) << "its warnings";
        bank()._process(seconds_of_play);
    }
    bool mill_works() const {
        return !world->is_frozen("mill") && world->station<Machine>("flour_mill")->can_process();
    }
};

TEST_F(Bank, lends_three_fifths_of_an_area_and_asks_more_for_a_bigger_share_of_the_farm) {
    build(farm_with({{"flour_mill", 1}}));
    EXPECT_EQ(bank().region_value("mill"), 4000 + 5000);
    const Array offers = bank().options();
    ASSERT_EQ(offers.size(), 2) << "dairy and mill, never the first area";
    const Dictionary mill = offers[1];
    // Three fifths of the 9000 that the area is worth.
    EXPECT_EQ(int(mill["amount"]), 5400);
    // A loan of a quarter of the farm's value would cost .04 + .08 / 4 = .06. The tolerance leaves
    // room for a rate rounded to a tenth of a percent.
    EXPECT_NEAR(mill["rate"], .04 + .08 * 5400 / double(bank().farm_value()), .00051);
    // Without a limit this would be .04 + .08 * 2 = .20, so the share counts as 1 at most.
    EXPECT_NEAR(bank().rate_for(bank().farm_value() * 2), .12, 1e-6);
    // The rate is charged once for each of the three installments: 1000 + 3 * 50.
    EXPECT_EQ(FarmBank::total_for(1000, .05f), 1150);

    for (const char *area : {"eggs", "food", "moon"}) EXPECT_FALSE(bank().take(area));
    EXPECT_TRUE(bank().take("mill"));
    // The mill's loan is still running, and there can be one at a time.
    EXPECT_FALSE(bank().take("dairy"));
    EXPECT_EQ(world->money, 5400);
}

TEST_F(Bank, takes_an_installment_a_day_across_restarts_until_the_loan_is_repaid) {
    borrow_on_the_mill();
    world->money = 3 * installment + 7;
    // The first installment is due a full day after the loan, so a minute earlier nothing is
    // taken.
    stay(DAY_S - 60);
    EXPECT_EQ(of_loan("paid_n"), 0);
    stay(60);
    EXPECT_EQ(world->money, 2 * installment + 7);
    reload_unsaved();
    EXPECT_EQ(world->money, 2 * installment + 7) << "each payment is saved";
    EXPECT_EQ(bank().day(), 2);

    // A month of play brings rewards of its own. They are counted apart, so that what remains
    // shows that exactly two more installments were taken.
    const int64_t rewards_before = world->flow_other;
    stay(30 * DAY_S);
    EXPECT_FALSE(bank().active());
    EXPECT_EQ(world->money, 7 + world->flow_other - rewards_before);
    EXPECT_TRUE(mill_works());
}

TEST_F(Bank, a_missed_day_freezes_the_area_and_costs_up_to_three_fees) {
    borrow_on_the_mill();
    const int64_t fee = std::llround(double(installment) / 10);
    // The fourth day adds no fee, as all three installments are late by then. With an installment
    // of 2000 the fees go 200, 400, 600, 600.
    for (const int fees : {1, 2, 3, 3}) {
        stay(DAY_S);
        EXPECT_EQ(of_loan("fees"), fees * fee);
    }
    reload();
    EXPECT_FALSE(mill_works());
    EXPECT_EQ(bank().overdue(), 3 * (installment + fee));

    // One coin short of the oldest late day with its fee. The || goes on as long as the answer is
    // false, so each of the three ways to pay is tried and has to refuse.
    world->money = installment + fee - 1;
    EXPECT_FALSE(bank().pay_one() || bank().pay_overdue() || bank().pay_all());
    world->money++;
    play(1.1);
    EXPECT_EQ(world->money, 0) << "a late day is taken as soon as it can be";
    EXPECT_EQ(bank().overdue(), 2 * (installment + fee)) << "and its fee is not asked again";
    EXPECT_FALSE(mill_works());

    world->money = bank().overdue();
    EXPECT_TRUE(bank().pay_overdue());
    EXPECT_FALSE(bank().active());
    EXPECT_TRUE(mill_works());
}

TEST_F(Bank, days_away_cost_no_fees_and_end_in_a_grace_of_ten_minutes_of_play) {
    borrow_on_the_mill();
    be_away(2.5 * DAY_S);
    // Two whole days fit into 2.5, but both together cost a single fee, unlike days missed with
    // the game open.
    EXPECT_EQ(of_loan("missed_n"), 2);
    const int64_t fees = of_loan("fees");
    EXPECT_EQ(fees, std::llround(double(installment) / 10));
    play(16); // the card with the pay for the time away lies over the farm
    EXPECT_TRUE(press("COLLECT"));
    EXPECT_TRUE(play_until([&] { return shows("PAY WITHIN 10 MIN"); }, 20));
    EXPECT_TRUE(shows("THE BANK WANTS $" + Hud::fmt(bank().overdue())));
    // 570 s stay within the grace of 600, and the next 30 use it up.
    let_the_bank_wait(570);
    EXPECT_TRUE(mill_works());
    let_the_bank_wait(30);
    EXPECT_FALSE(mill_works());

    be_away(2 * DAY_S);
    EXPECT_EQ(of_loan("fees"), fees);
    EXPECT_FALSE(mill_works()) << "a grace doesn't thaw";
}

TEST_F(Bank, takes_a_farm_left_open_for_a_closed_one) {
    borrow_on_the_mill();
    // With nobody there the day is not counted as missed yet. That happens when the player is
    // back, and then as for time away, with a grace instead of a freeze at once.
    is_attended = false;
    stay(1.5 * DAY_S);
    EXPECT_EQ(of_loan("missed_n"), 0);
    is_attended = true;
    play(.6);
    EXPECT_EQ(of_loan("missed_n"), 1);
    EXPECT_TRUE(play_until([&] { return shows("PAY WITHIN 10 MIN"); }, 20));
    EXPECT_TRUE(mill_works());
    let_the_bank_wait(600);
    EXPECT_FALSE(mill_works());

    // The whole record is compared, so that no count, fee or grace can move unnoticed during the
    // two days.
    const std::string loan = json(debt());
    is_attended = false;
    stay(2 * DAY_S);
    EXPECT_EQ(json(debt()), loan);
    reload(); // the game starts anew before the player is back
    is_attended = true;
    play(.6);
    EXPECT_EQ(of_loan("fees"), std::llround(double(installment) / 10));

    is_attended = false;
    pass(121);
    world->money = bank().overdue();
    play(.6);
    EXPECT_TRUE(mill_works()) << "late days can be paid while nobody is there";
}

TEST_F(Bank, takes_what_is_due_from_a_farm_left_open_as_soon_as_the_money_is_there) {
    borrow_on_the_mill();
    // Enough for the first installment and one coin short of the second. The second day therefore
    // leaves the loan as it was, with the day neither paid nor missed.
    world->money = 2 * installment - 1;
    is_attended = false;
    for (const int day : {2, 3}) {
        stay(DAY_S);
        EXPECT_EQ(bank().day(), day);
        EXPECT_EQ(of_loan("paid_n"), 1);
        EXPECT_EQ(of_loan("missed_n"), 0);
        EXPECT_EQ(world->money, installment - 1);
    }
    // The missing coin completes the installment, and the bank takes it though nobody is there.
    world->money++;
    play(.6);
    EXPECT_EQ(world->money, 0);
    is_attended = true;
    play(2);
    EXPECT_EQ(of_loan("paid_n"), 2) << "none is asked for twice";
    EXPECT_EQ(of_loan("missed_n"), 0);

    is_attended = false;
    world->money = installment;
    stay(DAY_S);
    EXPECT_FALSE(bank().active());
    EXPECT_TRUE(mill_works());
}

TEST_F(Bank, takes_what_is_due_before_the_money_can_go_elsewhere) {
    borrow_on_the_mill();
    world->money = installment;
    pass(DAY_S);
    Hud::player_is_there();
    // A step of zero seconds: the bank has to collect in its first call after the player's input,
    // before any play time passes.
    bank()._process(0);
    EXPECT_EQ(of_loan("paid_n"), 1);
    EXPECT_EQ(world->money, 0);
}

// The clock jumps while the game keeps running, without a reload. Each jump starts a new grace of
// 600 s: 590 s leave the mill working, and the last 20 s after the second jump make 610.
TEST_F(Bank, takes_a_closed_lid_for_days_away) {
    borrow_on_the_mill();
    for (int lid = 0; lid < 2; lid++) {
        world->earn_rate = 1e-6f; // no pay for that time, which the bank would take
        engine::skip_time(1.25 * DAY_S);
        play(.6);
        EXPECT_EQ(of_loan("missed_n"), lid + 1);
        EXPECT_TRUE(mill_works());
        EXPECT_TRUE(play_until([&] { return shows("PAY WITHIN 10 MIN"); }, 20));
        let_the_bank_wait(590);
    }
    EXPECT_EQ(of_loan("fees"), std::llround(double(installment) / 10));
    let_the_bank_wait(20);
    EXPECT_FALSE(mill_works());
}

TEST_F(Bank, wants_nothing_by_a_clock_that_is_wrong_for_seconds) {
    borrow_on_the_mill();
    const std::string loan = json(debt());
    // The loan has to survive jumps both ways, and the last value puts the clock right again.
    for (const double days_ahead : {3.0, 400.0, -400.0, 0.0}) {
        engine::set_clock_ahead(days_ahead * DAY_S);
        play(5);
        EXPECT_EQ(json(debt()), loan) << days_ahead;
    }
}

TEST_F(Bank, misses_no_day_by_a_clock_that_the_network_sets_after_the_start) {
    borrow_on_the_mill();
    // By this date all three days are over, and the money is enough for two of them.
    start_after(30 * DAY_S, 2 * installment);
    play(20);
    engine::set_clock_ahead(-30 * DAY_S);
    clocks::date_s();
    engine::skip_time(31);
    EXPECT_FALSE(clocks::is_date_sure()) << "before date_s() has believed it";
    play(10);
    // Both payments stand although the date went back to before they were due, and the third day,
    // which could not be paid, is not held against the player.
    EXPECT_EQ(of_loan("paid_n"), 2) << "early";
    EXPECT_EQ(of_loan("missed_n"), 0);
    EXPECT_TRUE(mill_works());
}

TEST_F(Bank, takes_every_day_that_he_can_pay_before_he_spends_the_money_after_the_start) {
    for (const int days : {1, 2}) {
        SCOPED_TRACE(days);
        borrow_on_the_mill();
        start_after(days * DAY_S, days * installment);
        // The first second of play in start_after() has to be enough for the bank to collect. What
        // it left until now would be gone and the day would count as missed.
        world->money = 0; // the player has spent it
        play(40);
        EXPECT_EQ(of_loan("paid_n"), days);
        EXPECT_EQ(of_loan("missed_n"), 0);
    }
}

TEST_F(Bank, takes_the_area_after_half_an_hour_of_play_on_the_seventh_day) {
    borrow_on_the_mill();
    stay(5.9 * DAY_S);
    // The seventh day has not begun, so this long wait uses up nothing of the last half hour.
    let_the_bank_wait(9999);
    be_away(40 * DAY_S);
    // 590 + 11 s end the grace, and the last half hour starts counting after it. 1000 + 790 = 1790
    // s are still short of 1800, and 20 more pass it.
    let_the_bank_wait(590); // of the grace
    play(11);
    let_the_bank_wait(1000);
    be_away(60);
    let_the_bank_wait(790);
    ASSERT_TRUE(bank().active()) << "the count goes on over a restart, in play time";

    let_the_bank_wait(20);
    // The farm is built anew when the area goes, so world can be null or still loading while this
    // waits.
    ASSERT_TRUE(play_until([&] { return world && !world->loading && !world->open_regions.has("mill"); }));
    EXPECT_TRUE(play_until([&] { return shows("THE BANK TOOK"); }, 1)) << "on the farm that he sees now";
    reload();
    play(1);
    EXPECT_FALSE(shows("THE BANK TOOK")) << "once";
    EXPECT_FALSE(bank().active());
    EXPECT_FALSE(world->stations.has("flour_mill") || world->is_frozen("mill"));
    EXPECT_EQ(world->level_of("land_mill"), 0);
    EXPECT_EQ(world->level_of("barn_b"), 1);
}

TEST_F(Bank, neither_the_grace_nor_the_last_chance_runs_out_while_nobody_is_there) {
    borrow_on_the_mill();
    stay(6.5 * DAY_S);
    let_the_bank_wait(60); // of the last chance
    // of_loan() cuts fractions off, so whole seconds are compared here and below.
    const double used_s = of_loan("take_play");
    for (const double grace_s : {0.0, 300.0}) {
        SCOPED_TRACE(grace_s);
        bank().loan.grace = grace_s;
        engine::skip_time(700); // without any input
        // Called directly, as let_the_bank_wait() would report the player as present. The long
        // step would end the grace or the last chance if the bank counted it.
        bank()._process(9999);
        ASSERT_TRUE(bank().active());
        EXPECT_EQ(of_loan("take_play"), used_s);
        EXPECT_EQ(of_loan("grace"), grace_s);
    }
    bank().loan.grace = 0.0;
    let_the_bank_wait(9999);
    EXPECT_FALSE(bank().active());
}

TEST_F(Bank, paying_the_late_days_takes_back_the_last_chance) {
    borrow_on_the_mill();
    stay(DAY_S);
    // Leaves 60 s of the last chance. If paying did not set the count back, the 120 s at the end,
    // on the seventh day of the loan, would cost the area.
    bank().loan.take_play = FarmBank::take_after() - 60; // as after a clock that was set forward, and back again
    world->money = bank().overdue();
    ASSERT_TRUE(bank().pay_overdue());
    stay(5 * DAY_S);
    let_the_bank_wait(120);
    EXPECT_TRUE(bank().active());
}

TEST_F(Bank, a_visitor_sees_the_frozen_area_but_the_bank_leaves_him_alone) {
    borrow_on_the_mill();
    stay(6.5 * DAY_S);
    const Dictionary record = bank().to_save();
    // Thaws the mill by hand, so that the freeze seen at the end must come from loading the
    // record.
    world->freeze_region("mill", false);
    world->visiting = true;
    world->money = 1'000'000;
    bank().load_from(record);
    let_the_bank_wait(9999);
    EXPECT_EQ(json(debt()), json(record["loan"]));
    EXPECT_EQ(world->money, 1'000'000);
    EXPECT_TRUE(world->is_frozen("mill"));
}

TEST_F(Bank, an_old_loan_starts_again_and_one_that_makes_no_sense_is_dropped) {
    borrow_on_the_mill();
    const Dictionary sound = debt();
    const auto load_with = [&](std::initializer_list<KV> changes) {
        Dictionary loan = D(changes);
        // merge() keeps the keys that are already there, so the changes win and the sound loan
        // fills in the rest.
        loan.merge(sound);
        bank().load_from(D({{"loan", loan}}));
        play(.6);
    };
    load_with({{"real", false}, {"start", 12}, {"paid_n", 1}, {"missed_n", 1}, {"frozen", true}});
    EXPECT_NEAR(bank().next_due_in(), DAY_S, 2);
    EXPECT_TRUE(mill_works());

    // One damaged value at a time: an area that doesn't exist or is not lent on, and amounts and
    // counts out of range, such as 9 missed days of 3. The loan has to go, and with an error
    // rather than silently.
    for (const KV &damage : {KV{"region", "moon"}, KV{"region", "eggs"}, KV{"installment", 0}, KV{"installment", 1e300},
                             KV{"paid_n", -4}, KV{"missed_n", 9}, KV{"fees", -1}}) {
        load_with({damage});
        EXPECT_FALSE(bank().active()) << text_of(damage.key);
        EXPECT_NE(take_errors(), "");
    }
}
