// Poses people by moving their joints. Easing starts from the current pose and keeps no state of its own.

#include "src/game/clocks.h"
#include "src/game/models.h"
#include "src/mowstead.h"

static double eased(double from, double to, double share) { return from + (to - from) * share; }

static void ease_axis(Node3D *node, int axis, double to, double share) {
    if (!node) return;
    Vector3 rotation = node->get_rotation();
    rotation[axis] = float(eased(rotation[axis], to, share));
    node->set_rotation(rotation);
}

static Node3D *joint(const Array &joints, int i) {
    return i < int(joints.size()) ? Object::cast_to<Node3D>(joints[i]) : nullptr;
}

void Models::animate_hd(const Array &parts, const Array &knees, const Array &elbows, float phase, float amount,
                        bool carrying, float dt) {
    const double k = 1 - std::exp(-18.0 * dt), clock = clocks::uptime_s();
    const double still = 1.0 - amount, step[2] = {phase, phase + Math::PI};
    const double lift = amount < 0.05f ? 0.04 : 0;

    for (int i : {0, 1}) {
        const double s = std::sin(step[i]), c = std::cos(step[i]);
        ease_axis(joint(parts, 1 + i), 0, 0.62 * s * amount + lift, k);
        ease_axis(joint(knees, i), 0, -0.03 - (1.15 * MAX(c, 0.0) + 0.15 * MAX(-s, 0.0)) * amount, k);
    }

    if (carrying) { // the arms hold the load in front; they ease by the same fraction in every frame, long or short
        for (int i : {0, 1}) ease_axis(joint(parts, 3 + i), 0, 1.05, 0.3);
        for (int i : {0, 1}) ease_axis(joint(elbows, i), 0, 0.55, 0.3);
    } else {
        const double roll = 0.06 + 0.04 * amount, sway = 0.03 * std::sin(1.8 * clock) * still;
        for (int i : {0, 1}) {
            const double swing = -0.55 * std::sin(step[i]) * amount + sway;
            ease_axis(joint(parts, 3 + i), 0, swing, k);
            ease_axis(joint(parts, 3 + i), 2, i ? -roll : roll, k);
            ease_axis(joint(elbows, i), 0, 0.18 + 0.8 * MAX(swing, 0.0), k);
        }
    }

    Node3D *body = joint(parts, 0);
    if (!body) return;
    const double s = std::sin(double(phase));
    Vector3 at = body->get_position();
    at.y = float(eased(
        at.y, (std::fabs(std::cos(double(phase))) - 0.4) * 0.06 * amount + 0.004 * std::sin(1.8 * clock) * still, k));
    body->set_position(at);
    ease_axis(body, 2, 0.04 * s * amount + 0.012 * std::sin(0.6 * clock) * still, k);
    ease_axis(body, 1, 0.07 * s * amount, k);
    ease_axis(body->get_parent_node_3d(), 0, -0.1 * amount * (carrying ? 0.6 : 1), 0.15); // leans into the walk
}

void Models::animate_parts(const Array &parts, float phase, float amount, bool carrying) {
    Mowstead::animate_parts(parts, phase, amount, carrying);
}

void Models::mark_pose(Node3D *body) { Mowstead::pose_mark(body->get_instance_id()); }
