#include "src/game/seats.h"

#include "src/game/posing.h"

using namespace posing;

static constexpr float SEATED_DROP_M = -0.3f, LEGS_RAD = 1.35f, ARMS_RAD = 0.6f;

static void pose(Walker *walker, float height, float legs, float arms) {
    ease_pitch(walker->model, 0); // he no longer leans into his walk
    ease_roll(walker->parts[Walker::BODY], 0);
    ease_height(walker->parts[Walker::BODY], height);
    for (int side : {0, 1}) {
        ease_pitch(walker->parts[Walker::LEG_L + side], legs);
        ease_pitch(walker->parts[Walker::ARM_L + side], arms);
    }
    walker->mark_pose();
}

void Seat::sit(Walker *walker, const Vector3 &at, float yaw) {
    guest = walker;
    seated = true;
    walker->set_position(at);
    walker->path.clear();
    walker->velocity = Vector3();
    walker->idle = true; // his own steps now leave the pose alone
    walker->idle_count = walker->stack->count();
    ease_yaw(walker->model, yaw);
    pose(walker, SEATED_DROP_M, LEGS_RAD, ARMS_RAD);
}

void Seat::lift_arm(float radians) const {
    ease_pitch(guest->parts[Walker::ARM_R], ARMS_RAD + std::max(0.0f, radians));
    guest->mark_pose();
}

void Seat::leave() {
    if (guest && seated) {
        pose(guest, 0, 0, 0);
        guest->idle = false;
    }
    guest = nullptr;
    seated = false;
}
