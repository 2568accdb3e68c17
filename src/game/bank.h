#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>

using namespace godot;

class World;

// The bank lends money against one area of the farm, to be paid back in three daily installments (economy/bank.cpp).
// Installments follow the wall clock, and a farm left open pays them as long as it has the money. But time away costs
// no fees, whether the farm was closed or left open. The grace period after a return and the last chance count play
// time only. A missed installment freezes the area, and in the end the bank takes it. Signal "changed": the loan record
// has changed.
class FarmBank : public Node {
    GDCLASS(FarmBank, Node)

public:
    static constexpr int INSTALLMENTS = 3;
    static constexpr int LATE_DAYS = 3; // bank days from the last installment to the last-chance warning
    static float DAY;                   // length of a bank day in seconds, above 0

    World *world = nullptr;
    struct Loan {
        String region;                                     // the area that secures the loan; "": there is no loan
        int64_t principal = 0, total = 0, installment = 0; // dollars
        int64_t paid_n = 0, missed_n = 0, fees = 0, fees_paid = 0;
        double rate = 0;                  // per day
        double start = 0, missed_at = -1; // unix time; -1: nothing is late
        // Seconds of play: what is left of the grace period, and what has passed since the last-chance warning.
        double grace = 0, take_play = 0;
        bool frozen = false;
    } loan;
    double there_until = 0; // unix time when the player was last at the farm

    // What the bank offers.
    int64_t region_value(const String &area) const; // what its owned levels have cost
    int64_t farm_value() const;                     // at least 1, as loans are divided by it
    Array options() const;                          // of {"region", "title", "amount", "rate"}
    float rate_for(int64_t amount) const;
    static int64_t total_for(int64_t amount, float rate);
    static int64_t installment_for(int64_t amount, float rate); // in whole dollars, rounded up

    // The player's actions. They return false, without a message, if there is nothing to do or too little money.
    bool take(const String &area);
    bool pay_one(); // one missed installment, with its share of the fees
    bool pay_overdue();
    bool pay_all();

    // The state of the loan; 0 or false without a loan.
    bool active() const { return !loan.region.is_empty(); }
    bool in_grace() const;
    int day() const;               // day of the loan, from 1
    double next_due_in() const;    // seconds
    double last_chance_in() const; // seconds until the last warning
    double taken_in() const;       // seconds until the bank takes the area
    int64_t overdue() const;
    int64_t spare() const; // the player's money less the next installment and what is overdue
    int64_t remaining() const;
    int64_t one_due() const;
    static double now();         // unix time
    static float return_grace(); // seconds of play in which to pay after a return
    static float take_after();   // seconds of play from the last-chance warning until the bank takes the area

    Dictionary to_save() const;
    void load_from(const Dictionary &saved);

    void _process(double delta) override;

protected:
    static void _bind_methods();

private:
    double play_clock_s = 0;
    float since_step_s = 0;
    double back_at = 0; // unix time: the end of the last absence
    bool welcomed = false, warned = false;
    String taken; // the area that the bank has just taken; the farm reports it once it is rebuilt

    String _title() const;
    int _fallen_due() const;

    void _end_absence(double away_s); // no fees for an absence, and a grace period after a long one
    void _take_what_is_due();         // pays as much of it as the player has money for
    void _step(float step_s);
    bool _book_installment();
    void _welcome_back();
    void _freeze_for_debt();
    void _charge_fees();
    void _count_down(float step_s);
    void _foreclose();

    bool _pay(int64_t amount);
    void _after_payment();
    void _paid_off();
    void _commit();
    void _clear_late();
    void _set_frozen(bool on);
};
