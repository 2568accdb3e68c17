#include "src/game/seats.h"

#include "src/game/posing.h"

using namespace posing;

static constexpr float SEATED_DROP_M = -0.3f, LEGS_RAD = 1.35f, ARMS_RAD = 0.6f;

static void pose(Walker *walker, float height, float legs, float left_arm, float right_arm) {
    ease_pitch(walker->model, 0); // upright again after walking
    ease_roll(walker->parts[Walker::BODY], 0);
    ease_height(walker->parts[Walker::BODY], height);
    ease_pitch(walker->parts[Walker::LEG_L], legs);
    ease_pitch(walker->parts[Walker::LEG_R], legs);
    ease_pitch(walker->parts[Walker::ARM_L], left_arm);
    ease_pitch(walker->parts[Walker::ARM_R], right_arm);
    walker->mark_pose();
}

void sitting::take_seat(Walker *walker, const Vector3 &at, float yaw) {
    walker->set_position(at);
    walker->path.clear();
    walker->velocity = Vector3();
    walker->idle = true;
    walker->idle_count = walker->stack->count();
    ease_yaw(walker->model, yaw);
}

void sitting::hold_pose(Walker *walker, float left_arm, float right_arm) {
    pose(walker, SEATED_DROP_M, LEGS_RAD, left_arm, right_arm);
}

void sitting::get_up(Walker *walker) {
    pose(walker, 0, 0, 0, 0);
    walker->idle = false;
}

void Seat::sit(Walker *walker, const Vector3 &at, float yaw) {
    guest = walker;
    seated = true;
    sitting::take_seat(walker, at, yaw);
    sitting::hold_pose(walker, ARMS_RAD, ARMS_RAD);
}

void Seat::lift_arm(float radians) const {
    ease_pitch(guest->parts[Walker::ARM_R], ARMS_RAD + std::max(0.0f, radians));
    guest->mark_pose();
}

void Seat::leave() {
    if (guest && seated) sitting::get_up(guest);
    guest = nullptr;
    seated = false;
}
