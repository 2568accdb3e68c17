#include "src/game/people/sitting.h"

#include "src/game/posing.h"
#include "src/game/walker.h"

using namespace posing;

static constexpr float HIP_HEIGHT_M = 0.72f;

void sit(Walker &sitter, float seat_y, float share) {
    ease_height(sitter.model, seat_y - HIP_HEIGHT_M, share);
    Node3D *body = sitter.parts[Walker::BODY];
    ease_height(body, 0, share);
    body->set_rotation(body->get_rotation() * (1 - share));
    for (int side : {0, 1}) {
        ease_pitch(sitter.parts[Walker::LEG_L + side], 1.5f, share);
        ease_pitch(sitter.knees[side], -1.5f, share);
        ease_pitch(sitter.parts[Walker::ARM_L + side], 0.55f, share);
        ease_pitch(sitter.elbows[side], 0.7f, share);
    }
    sitter.mark_pose();
}
