#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>

class World;

using namespace godot;

// Reasons to come back each day: a calendar of seven rewards, one a day, and three daily tasks with a chest for
// completing them all. Dates are local ones, "2026-03-09". (rewards/daily.cpp)
class FarmDaily : public Node {
    GDCLASS(FarmDaily, Node)

public:
    World *world = nullptr;
    int i = 0;          // the calendar's next day, 0 to 6; a day without a claim doesn't change it
    String last;        // date of the last claim
    int streak = 0;     // claims on consecutive days
    int weeks = 0;      // completed rounds of the calendar
    String tday;        // date of the tasks
    Array tasks;        // of {type, kind, goal, have, done, reward}
    bool chest = false; // the chest for these tasks has been given

    static const Array &CALENDAR(); // of {cash, boost, gold, box, star}
    static String today();
    static int days_between(const String &a, const String &b); // 999 if either is not a date
    static String day_text(int index);
    static String task_text(const Dictionary &task);

    bool active() const; // on the player's own farm, once it has a few levels
    bool can_claim() const;
    String claim(); // returns the rewards as text, except a gift box, which has its own message
    int done_count() const;
    void event(const String &type, const String &kind, int64_t n);
    void replace_lost(); // replaces tasks that the farm can't finish any more

    void _ready() override;
    Dictionary to_save() const;
    void load_from(const Dictionary &saved);

protected:
    static void _bind_methods() {}

private:
    float check_timer = 2; // real seconds
    String offered_on;     // date on which the calendar last opened by itself

    void _tick(double delta);
    void _offer_calendar();
    PackedStringArray _pay_day(int index);
    Array _candidates(int levels) const;
    Dictionary _new_task() const; // of a type that isn't among today's tasks
    void _new_tasks();
    void _pay_task(const Dictionary &task);
};
