#pragma once

#include "src/game/seats.h"

namespace godot {
class CPUParticles3D;
}

class World;

// The staff's lunch hall: tables of six and a cook. The schedule sends the guests. Source: staff_day/canteen.cpp.
class Canteen : public Node3D {
    GDCLASS(Canteen, Node3D)

public:
    struct Place : Seat {
        Node3D *tray = nullptr;
    };

    static const Vector3 &AT();
    static const Array &LANE();

    // Set by the builder before `add_child`.
    World *world = nullptr;
    Vector3 at = AT();
    float scale = 1;
    Array lane = LANE().duplicate(); // from the road to the door; empty for an additional canteen

    int level = 1;
    int unseated = 0; // staff who eat without a seat, out of sight in the hall; counted by the schedule
    Seats<Place> seats;

    void _ready() override;
    void _process(double delta) override;
    void set_level(int to);
    float meal_time() const; // seconds
    float bonus() const;     // how much faster a meal makes the staff, as a share
    Vector3 door() const;
    Array way_in() const; // from the road, by the lane if it has one, and through the door

    Vector3 seat_pos(int i) const;
    int free_seats() const { return seats.free_count(); }
    int guests() const { return seats.guests(); }
    int claim_seat(Walker *walker) { return seats.claim(walker); }
    void sit(Walker *walker, int i);
    void leave_seat(int i);

protected:
    static void _bind_methods() {}

private:
    Node3D *hall = nullptr;
    Node3D *cook_arm = nullptr;
    std::vector<CPUParticles3D *> steam;
    Label3D *count_label = nullptr;
    float refresh = 0; // seconds until steam and sign are updated

    void _add_cook();
    void _add_seat();
};
