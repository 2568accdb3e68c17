#pragma once

#include "src/game/held.h"
#include "src/game/walker.h"

// Sitting at a table, for the staff and for the diner's guests. Source: staff_day/seats.cpp.
namespace sitting {

// Up to this far outside the view, the guests of the diner and the coffee house are posed.
inline constexpr float GUEST_VIEW_MARGIN_M = 6;

void take_seat(Walker *walker, const Vector3 &at, float yaw); // from now on the walking animation leaves the pose alone
void hold_pose(Walker *walker, float left_arm, float right_arm); // radians
void get_up(Walker *walker);

} // namespace sitting

// A seat of the canteen or the coffee house. It is free, then claimed for the walk, then sat on, then free again.
struct Seat {
    Held<Walker> guest;
    bool seated = false;

    bool is_free() const { return !guest && !guest.is_lost(); }
    void sit(Walker *walker, const Vector3 &at, float yaw); // the pose stays until leave()
    void lift_arm(float radians) const;                     // the right arm, from where it rests on the table
    void leave();
};

// The seats of one place; `S` is a Seat plus whatever that place puts on its tables. Seats are never removed.
template <typename S> struct Seats : std::vector<S> {
    bool has(int i) const { return i >= 0 && i < count(); }
    int count() const { return int(this->size()); }
    int free_count() const { return int(std::ranges::count_if(*this, &Seat::is_free)); }
    int guests() const { return int(std::ranges::count_if(*this, &Seat::seated)); }

    // Reserves the first free seat for the walker; -1: none is free.
    int claim(Walker *walker) {
        const auto seat = std::ranges::find_if(*this, &Seat::is_free);
        if (seat == this->end()) return -1;
        seat->guest = walker;
        return int(seat - this->begin());
    }
};
