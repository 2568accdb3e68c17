#include "src/game/bank.h"

#include "src/game/attended.h"
#include "src/game/clocks.h"
#include "src/game/farm_data.h"
#include "src/game/hud.h"
#include "src/game/player.h"
#include "src/game/record.h"
#include "src/game/sfx.h"
#include "src/game/tips.h"
#include "src/game/world.h"

#include <godot_cpp/classes/v_box_container.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <cmath>
#include <utility>

static constexpr double LENT_SHARE = 0.6; // share of what the player has spent on the pledged area
static constexpr int SMALLEST_LOAN = 500;
// The daily interest rate is LOWEST_RATE, plus RISK_RATE for a loan as large as the whole farm's value. For smaller
// loans, RISK_RATE counts in proportion.
static constexpr double LOWEST_RATE = 0.04, RISK_RATE = 0.08;
static constexpr double FEE_SHARE = 0.1; // of an installment, for each day late or part of one
static constexpr int MOST_FEES = 3;
static constexpr float STEP_S = 0.5f;
static constexpr double LEAST_AWAY_S = 120; // shorter breaks don't count as time away
// Durations in seconds. Each is capped at a share of the bank's day, in case a command-line switch has shortened that
// day.
static constexpr float GRACE_S = 600, GRACE_DAYS = 0.25f;
static constexpr float LONG_ABSENCE_S = 1800, LONG_ABSENCE_DAYS = 0.25f;
static constexpr float LAST_CHANCE_S = 1800, LAST_CHANCE_DAYS = 0.5f;

float FarmBank::DAY = 86400;

static Vector3 above_player(const World *world) { return world->player->get_global_position() + Vector3(0, 3, 0); }

// Clamped before the conversion to int, because the times come from a file.
static int whole_days(double seconds, int most) { return int(CLAMP(seconds / FarmBank::DAY, 0.0, double(most))); }

static int minutes_left(double seconds) { return MAX(1, int(std::ceil(seconds / 60))); }

// The areas that every farm starts with can't be pledged, so they can't be lost.
static bool can_be_pledged(const String &area) {
    return area != "eggs" && area != "service" && !FarmData::region(area).is_empty();
}

void FarmBank::_bind_methods() { ADD_SIGNAL(MethodInfo("changed")); }

// --- Offers

int64_t FarmBank::region_value(const String &area) const {
    int64_t value = 0;
    for (const Dictionary node : FarmData::nodes()) {
        if (!FarmData::on_region(node, area)) continue;
        const Array costs = node["costs"];
        const int64_t owned = MIN(int64_t(world->level_of(node["id"])), costs.size());
        for (int64_t level = 0; level < owned; level++) value += int64_t(costs[level]);
    }
    return value;
}

int64_t FarmBank::farm_value() const {
    int64_t value = 0;
    for (const Variant &area : world->open_regions.keys()) value += region_value(area);
    return MAX(value, int64_t(1));
}

static float rate_of(int64_t amount, int64_t farm_value) {
    const double share = CLAMP(double(amount) / double(farm_value), 0.0, 1.0);
    return float(Math::snapped(LOWEST_RATE + RISK_RATE * share, 0.001));
}

float FarmBank::rate_for(int64_t amount) const { return rate_of(amount, farm_value()); }

int64_t FarmBank::total_for(int64_t amount, float rate) {
    return std::llround((1 + INSTALLMENTS * double(rate)) * double(amount));
}

int64_t FarmBank::installment_for(int64_t amount, float rate) {
    return (total_for(amount, rate) + INSTALLMENTS - 1) / INSTALLMENTS;
}

Array FarmBank::options() const {
    const int64_t whole_farm = farm_value();
    Array offers;
    for (const Dictionary area : FarmData::REGIONS()) {
        const String id = area["id"];
        if (!can_be_pledged(id) || !world->open_regions.has(id)) continue;
        const int64_t amount = 100 * int64_t(double(region_value(id)) * LENT_SHARE / 100);
        if (amount < SMALLEST_LOAN) continue;
        offers.push_back(
            D({{"region", id}, {"title", area["title"]}, {"amount", amount}, {"rate", rate_of(amount, whole_farm)}}));
    }
    return offers;
}

// --- The state of the loan

double FarmBank::now() { return clocks::date_s(); }

float FarmBank::return_grace() { return MIN(GRACE_S, DAY * GRACE_DAYS); }

float FarmBank::take_after() { return MIN(LAST_CHANCE_S, DAY * LAST_CHANCE_DAYS); }

bool FarmBank::in_grace() const { return loan.grace > 0; }

int FarmBank::day() const { return active() ? 1 + whole_days(now() - loan.start, INT32_MAX - 1) : 0; }

double FarmBank::next_due_in() const {
    if (!active()) return 0;
    return MAX(0.0, loan.start + double(DAY) * double(loan.paid_n + loan.missed_n + 1) - now());
}

double FarmBank::last_chance_in() const {
    if (!active()) return 0;
    return std::max({0.0, loan.grace, loan.start + double(DAY) * (INSTALLMENTS + LATE_DAYS) - now()});
}

double FarmBank::taken_in() const { return active() ? last_chance_in() + take_after() - loan.take_play : 0; }

int64_t FarmBank::overdue() const { return loan.installment * loan.missed_n + loan.fees; }

int64_t FarmBank::spare() const { return MAX(int64_t(0), world->money - loan.installment - overdue()); }

int64_t FarmBank::remaining() const { return loan.installment * (INSTALLMENTS - loan.paid_n) + loan.fees; }

int64_t FarmBank::one_due() const {
    const int64_t late = loan.missed_n;
    return late < 1 ? 0 : loan.installment + (loan.fees + late - 1) / late;
}

String FarmBank::_title() const { return FarmData::region(loan.region).get("title", ""); }

// Installments that are due and neither paid nor booked as missed.
int FarmBank::_fallen_due() const {
    return whole_days(now() - loan.start, INSTALLMENTS) - int(loan.paid_n + loan.missed_n);
}

// --- What the player does

bool FarmBank::take(const String &area) {
    if (active()) return false;
    for (const Dictionary offer : options()) {
        if (String(offer["region"]) != area) continue;
        const int64_t amount = offer["amount"], installment = installment_for(amount, offer["rate"]);
        loan = {.region = area,
                .principal = amount,
                .total = total_for(amount, offer["rate"]),
                .installment = installment,
                .rate = offer["rate"],
                .start = now()};
        welcomed = warned = false; // an earlier loan's warnings don't count for this one
        world->gain(amount, above_player(world));
        Sfx::inst->play("money_in");
        world->hud->toast(vformat("LOAN $%s! PAY $%s A DAY", Hud::fmt(amount), Hud::fmt(installment)));
        _commit();
        return true;
    }
    return false;
}

bool FarmBank::pay_one() {
    const int64_t amount = one_due(), fee = amount - loan.installment;
    if (!_pay(amount)) return false;
    loan.paid_n++;
    loan.missed_n--;
    loan.fees -= fee;
    loan.fees_paid += fee;
    if (loan.missed_n == 0) {
        _clear_late();
        world->hud->toast("BANK PAID! FARM WORKS AGAIN", Hud::TOAST_SUCCESS);
    } else {
        world->hud->toast(vformat("PAID ONE DAY! %d MORE LATE", loan.missed_n), Hud::TOAST_WARNING);
    }
    _after_payment();
    return true;
}

bool FarmBank::pay_overdue() {
    if (!_pay(overdue())) return false;
    loan.paid_n += loan.missed_n;
    loan.missed_n = 0;
    _clear_late();
    world->hud->toast("BANK PAID! FARM WORKS AGAIN", Hud::TOAST_SUCCESS);
    _after_payment();
    return true;
}

bool FarmBank::pay_all() {
    if (!_pay(remaining())) return false;
    _set_frozen(false);
    _paid_off();
    _commit();
    return true;
}

bool FarmBank::_pay(int64_t amount) {
    if (amount < 1 || world->money < amount) return false;
    world->pay(amount, above_player(world));
    return true;
}

void FarmBank::_after_payment() {
    Sfx::inst->play("money_out");
    if (loan.paid_n >= INSTALLMENTS) _paid_off();
    _commit();
}

void FarmBank::_paid_off() {
    loan = {};
    world->hud->toast("LOAN PAID OFF!", Hud::TOAST_SUCCESS);
    world->mission_event("loan", "", 1);
    Sfx::inst->play("jingle_star");
}

void FarmBank::_commit() {
    world->save_now();
    emit_signal("changed");
}

void FarmBank::_clear_late() {
    loan.take_play = 0;
    loan.fees = loan.fees_paid = 0;
    loan.missed_at = -1;
    _set_frozen(false);
}

void FarmBank::_set_frozen(bool on) {
    if (!active()) return;
    loan.frozen = on;
    world->freeze_region(loan.region, on);
}

// --- What the bank does by itself

void FarmBank::_process(double delta) {
    if (world->visiting) return; // a friend's debts are settled on the friend's machine
    play_clock_s += delta;
    if (const String lost = std::exchange(taken, ""); !lost.is_empty())
        world->hud->toast(vformat("THE BANK TOOK %s!", FarmData::region(lost).get("title", "")), Hud::TOAST_REFUSAL);
    if (!is_attended()) return _take_what_is_due(); // no installment counts as missed while the farm is left alone
    if (const double away_s = now() - std::exchange(there_until, now()); away_s >= LEAST_AWAY_S) _end_absence(away_s);
    _take_what_is_due(); // in each frame: the money may go elsewhere in the next one
    if (!active()) return;
    if (in_grace()) loan.grace = MAX(0.0, loan.grace - delta);
    since_step_s += float(delta);
    if (since_step_s >= STEP_S) _step(std::exchange(since_step_s, 0.0f));
}

void FarmBank::_take_what_is_due() {
    while (pay_one()) {
    } // pays missed installments first, as long as the money lasts
    while (active() && _fallen_due() > 0 && _book_installment()) {
    }
}

void FarmBank::_step(float step_s) {
    if (loan.missed_n == 0) {
        if (!loan.frozen) return;
        _clear_late();
        emit_signal("changed");
        return;
    }
    _charge_fees(); // before the messages below, which name the sum
    if (in_grace()) {
        _welcome_back();
    } else if (!loan.frozen) {
        _freeze_for_debt();
        _commit();
    }
    _count_down(step_s);
}

// Pays the installment that is due, or books it as missed. Returns false if it does neither, because nobody is playing
// or the device's date may be wrong. Once an installment has been missed, those after it are missed too, however much
// money there is.
bool FarmBank::_book_installment() {
    const int64_t installment = loan.installment;
    if (loan.missed_n == 0 && _pay(installment)) {
        loan.paid_n++;
        world->hud->toast("BANK TOOK TODAY'S $" + Hud::fmt(installment));
        _after_payment();
        return true;
    }
    if (!is_attended() || !clocks::is_date_sure()) return false;
    loan.missed_n++;
    if (loan.missed_at < 0) {
        const double due_at = loan.start + double(DAY) * double(loan.paid_n + loan.missed_n);
        loan.missed_at = MAX(due_at, back_at); // no fees for days on which the player was away
    }
    if (!in_grace()) _freeze_for_debt();
    Sfx::inst->play("alert_loss");
    _commit();
    return true;
}

void FarmBank::_freeze_for_debt() {
    world->hud->toast(vformat("MISSED BANK PAYMENT! %s FROZEN", _title()), Hud::TOAST_REFUSAL);
    _set_frozen(true);
}

// The warnings wait until the player can read them, because they say how much time is left.
void FarmBank::_welcome_back() {
    if (welcomed || !world->hud->can_be_read()) return;
    welcomed = true;
    const String wanted = "WELCOME BACK! THE BANK WANTS $" + Hud::fmt(overdue());
    world->tips->alert(
        loan.frozen ? vformat("%s\n%s STAYS FROZEN UNTIL YOU PAY", wanted, _title())
                    : vformat("%s\nPAY WITHIN %d MIN OR %s FREEZES", wanted, minutes_left(loan.grace), _title()));
}

void FarmBank::_charge_fees() {
    const int days_begun = 1 + whole_days(now() - loan.missed_at, MOST_FEES - 1);
    const int64_t fee = std::llround(FEE_SHARE * double(loan.installment));
    const int64_t fees = MAX(int64_t(0), fee * days_begun - loan.fees_paid);
    if (fees == loan.fees) return;
    loan.fees = fees;
    emit_signal("changed");
}

void FarmBank::_count_down(float step_s) {
    if (last_chance_in() <= 0) {
        if (!warned && world->hud->can_be_read()) {
            warned = true;
            world->tips->alert(vformat("LAST CHANCE! THE BANK WANTS $%s\nPAY WITHIN %d MIN OR IT TAKES %s",
                                       Hud::fmt(overdue()), minutes_left(taken_in()), _title()));
        }
        if (warned) loan.take_play += step_s;
    }
    if (taken_in() <= 0) _foreclose();
}

// The world saves and rebuilds itself, and its new bank reports the loss. "changed" isn't emitted, because nobody is
// left to receive it.
void FarmBank::_foreclose() {
    taken = loan.region;
    _set_frozen(false);
    loan = {};
    Sfx::inst->play("alert_loss");
    world->foreclose(taken);
}

// --- The saved record

using Loan = FarmBank::Loan;

// clang-format off
static constexpr struct { const char *key; int64_t Loan::*member; } AMOUNTS[] = {
    { "principal",   &Loan::principal   }, { "total",    &Loan::total    }, { "paid_n", &Loan::paid_n },
    { "installment", &Loan::installment }, { "missed_n", &Loan::missed_n }, { "fees",   &Loan::fees   },
    { "fees_paid",   &Loan::fees_paid   },
};
static constexpr struct { const char *key; double Loan::*member; } TIMES[] = {
    { "start", &Loan::start }, { "missed_at", &Loan::missed_at },
    { "grace", &Loan::grace }, { "take_play", &Loan::take_play },
};
// clang-format on

Dictionary FarmBank::to_save() const {
    Dictionary debt;
    if (active()) {
        debt = D({{"region", loan.region}, {"rate", loan.rate}, {"frozen", loan.frozen}, {"real", true}});
        for (const auto &[key, member] : AMOUNTS) debt[key] = loan.*member;
        for (const auto &[key, member] : TIMES) debt[key] = loan.*member;
    }
    Dictionary saved = D({{"clock", play_clock_s}, {"there_until", there_until}, {"loan", debt}});
    if (!taken.is_empty()) saved["taken"] = taken;
    return saved;
}

static bool adds_up(const Loan &loan) {
    constexpr int64_t MOST_MONEY = 1'000'000'000'000'000;
    const auto within = [](int64_t value, int64_t least, int64_t most) { return value >= least && value <= most; };
    return can_be_pledged(loan.region) && within(loan.installment, 1, MOST_MONEY) && within(loan.fees, 0, MOST_MONEY) &&
           within(loan.fees_paid, 0, MOST_MONEY) && within(loan.paid_n, 0, FarmBank::INSTALLMENTS - 1) &&
           within(loan.missed_n, 0, FarmBank::INSTALLMENTS - loan.paid_n);
}

void FarmBank::load_from(const Dictionary &saved) {
    play_clock_s = record::number(saved, "clock");
    there_until = record::number(saved, "there_until", world->played_until);
    if (const String lost = record::text(saved, "taken"); can_be_pledged(lost)) taken = lost;
    back_at = now();
    const Dictionary debt = record::dictionary(saved, "loan");
    loan = {.region = record::text(debt, "region"),
            .rate = record::number(debt, "rate"),
            .start = now(),
            .frozen = record::flag(debt, "frozen")};
    for (const auto &[key, member] : AMOUNTS) loan.*member = record::whole(debt, key, 0, -record::MOST);
    for (const auto &[key, member] : TIMES) loan.*member = record::number(debt, key, loan.*member, -record::MOST);
    if (!debt.is_empty() && !adds_up(loan)) {
        UtilityFunctions::push_error("SOWBROOK bad bank loan: dropped");
        loan = {};
    }
    if (!active()) return;

    // Loans in old saves ran on play time, not on the wall clock. They start afresh, with the next installment due in a
    // day.
    if (!record::flag(debt, "real")) {
        loan.start = now() - double(DAY) * double(loan.paid_n);
        loan.missed_n = loan.fees = loan.fees_paid = 0;
        loan.missed_at = -1;
        loan.frozen = false;
    }
    if (loan.frozen) world->freeze_region(loan.region, true);
}

void FarmBank::_end_absence(double away_s) {
    if (!active()) return;
    back_at = now();
    if (loan.missed_at >= 0) loan.missed_at += away_s; // time away doesn't count as late

    const bool owes = loan.missed_n > 0 || _fallen_due() > 0;
    if (!owes || away_s < MIN(LONG_ABSENCE_S, DAY * LONG_ABSENCE_DAYS)) return;
    loan.grace = MAX(loan.grace, double(return_grace()));
    welcomed = false;
    UtilityFunctions::print(vformat("SOWBROOK bank back after %ds: grace %ds", int64_t(away_s), int(return_grace())));
}
