#pragma once

#include "tests/src/game/farm_fixture.h"

#include "src/game/callable_helpers.h"
#include "src/game/item.h"
#include "src/game/sky.h"
#include "src/game/staff_day/schedule/staff_day.h"
#include "src/game/water.h"

// Staff who only walk their path, and whose answers to the schedule are set by the test.
class Drudge : public Walker {
public:
    bool busy = false, needed = false;
    int times_left = 0;

    void _process(double delta) override {
        const float dt = lod(float(delta));
        if (!rest_tick(dt)) step_path(dt);
    }
    bool can_break() override { return !busy; }
    bool quiet() override { return !busy; }
    bool on_call() override { return needed; }
    void left_work() override { times_left++; }
    StaffDay &day() const { return *sched_state; }
    bool is(StaffDay::Trip trip) const { return sched_state && day().trip == trip; }
};

class StaffTest : public FarmTest {
protected:
    static constexpr float BEFORE_COFFEE = 0, LUNCH = 152, AFTER_LUNCH = 180, BEDTIME = 345;

    FarmSchedule *schedule = nullptr;

    // A new farm with these buildings, and none of the land and staff that they would need.
    void build_places(std::initializer_list<KV> levels) {
        Dictionary farm = farm_with();
        farm["levels"] = D(levels);
        schedule = build(farm)->schedule;
        for (const Variant &free : std::exchange(world->water->workers, Array())) memdelete(vcast<WaterWorker>(free));
        world->sky->t = BEFORE_COFFEE;
    }
    Drudge *hire(const String &staff_id, const Vector3 &at = Vector3(0, 0, -4)) {
        Drudge *drudge = memnew(Drudge);
        drudge->staff_id = staff_id;
        drudge->set_position(at);
        world->add_child(drudge);
        drudge->build(Dictionary());
        drudge->make_staff(3.3f, 5);
        drudge->set_process(true);
        return drudge;
    }
    void look_away() {
        world->_focus(Vector3(200, 0, 0), 1000);
        play(2);
    }
    void set_clock(float t) {
        play(.2); // the newly hired get their timetables
        world->sky->t = t;
    }
    bool reaches(const Drudge *drudge, StaffDay::Trip trip, double limit_s = 30) {
        return play_until([&] { return drudge->is(trip); }, limit_s);
    }
};
