#pragma once

#include "src/game/seats.h"
#include "src/game/zone.h"

namespace godot {
class CPUParticles3D;
}

class World;

// The staff's coffee house: tables for two, a kiosk and a shelf for coffee packs. The schedule sends the guests and a
// Qahwagi serves them. A drink is "coffee", "tea" or, without a waiter, "self". Source: staff_day/ahwa.cpp.
class Ahwa : public Node3D {
    GDCLASS(Ahwa, Node3D)

public:
    struct Place : Seat {
        String served;        // "": nothing yet
        float drink = 0;      // seconds left
        float wait = 0;       // seconds that the guest has waited to be served
        bool claimed = false; // a waiter is making or bringing the guest's drink
        Node3D *cup = nullptr, *glass = nullptr;
    };

    static const Vector3 &AT();

    World *world = nullptr; // set by the builder before `add_child`
    Array waiters;          // the builder appends them
    int level = 1;
    int cups = 0; // cups left in the open coffee pack; saved
    Ref<Zone> stock;
    Dictionary broken;  // trade -> true, for each trade that has something to repair here
    Seats<Place> seats; // the left and the right seat of table 0, then those of table 1 …

    void _ready() override;
    void _process(double delta) override;
    void set_level(int to);
    int stock_cap() const;
    int table_count() const;

    // For the schedule.
    Vector3 seat_pos(int i) const;
    int guests() const { return seats.guests(); }
    int claim_seat(Walker *walker);
    void sit(Walker *walker, int i);
    void leave_seat(int i);
    bool seat_done(int i) const;
    float bonus_for(int i) const;

    // For the waiters.
    Array waiting() const; // seats whose guests no waiter is serving yet, the longest wait first
    bool has_coffee() const;
    String brew();
    void serve(int i, const String &drink);
    float drink_time(const String &drink) const;

    // FarmServices calls these by name.
    Array svc_trades() const;
    void set_broken(const String &trade, bool on);
    Vector3 svc_anchor() const;
    Vector3 svc_spot() const;
    Vector3 svc_damage_pos(const String &trade) const; // relative to the house

protected:
    static void _bind_methods();

private:
    std::vector<CPUParticles3D *> smoke; // of the water pipes on tables 0, 2, 4 …
    float refresh = 0;                   // seconds until the smoke is updated

    void _add_stock();
    void _add_table(int table);
    void _attend(int i, float dt);
};
