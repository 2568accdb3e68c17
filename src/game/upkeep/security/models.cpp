#include "src/game/security.h"

#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"

#include <godot_cpp/classes/cpu_particles3d.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/omni_light3d.hpp>
#include <godot_cpp/classes/sphere_mesh.hpp>

using namespace parts;

static constexpr Paint NAVY = "1f3a68", WHITE = "fafafa", PLASTER = "eceff1", GLASS = "90caf9";

Dictionary FarmSecurity::LOOK() {
    return person_look({{"skin", "c68e65"},
                        {"shirt", "1f3a68"},
                        {"pants", "26324a"},
                        {"hair", "2d1e17"},
                        {"shoes", "1b1b1b"},
                        {"style", "cap"},
                        {"cap", "1f3a68"},
                        {"beard", true}});
}

Dictionary FarmSecurity::THIEF_LOOK() {
    return person_look({{"skin", "d7a07a"},
                        {"shirt", "2b2b2b"},
                        {"pants", "3a3a3a"},
                        {"hair", "1b1b1b"},
                        {"shoes", "111111"},
                        {"style", "cap"},
                        {"cap", "111111"}});
}

static Node3D *office_parts() {
    Node3D *office = model({
        {BOX, {4.2, .2, 3.4}, "9e9e9e", {0, .1, 0}},        // slab
        {BOX, {3.6, 2.4, 2.8}, PLASTER, {0, 1.4, 0}},       // walls
        {BOX, {4, .3, 3.2}, NAVY, {0, 2.75, 0}},            // roof
        {BOX, {3.62, .35, 2.82}, NAVY, {0, .45, 0}},        // band
        {BOX, {.9, 1.7, .08}, "37474f", {-.9, 1.05, 1.42}}, // door
        {BOX, {1.3, .8, .08}, GLASS, {.8, 1.6, 1.42}},      // window
        {BOX, {2.6, .55, .1}, "ffd54f", {0, 3.2, 1.2}},     // sign board
        {BOX, {.3, 1, .3}, PLASTER, {2.2, .5, 1.6}},        // barrier post
    });
    for (int i = 0; i < 4; i++) // barrier arm
        add(office, {{BOX, {.5, .14, .14}, i % 2 ? WHITE : Paint("e53935"), {2.65f + .5f * float(i), .95f, 1.6f}}});
    return office;
}

static Node3D *box_parts() {
    return model({
        {BOX, {1.5, .12, 1.5}, "8d6e63", {0, .06, 0}},  // floor
        {BOX, {1.3, 2.1, 1.3}, "a1683a", {0, 1.15, 0}}, // cabin
        {BOX, {.7, 1.5, .06}, "4e2f16", {0, .9, .66}},  // doorway
        {BOX, {.9, .35, .06}, GLASS, {0, 1.85, .66}},   // window
        {BOX, {1.7, .12, 1.7}, NAVY, {0, 2.3, 0}},      // roof
        {BOX, {1.7, .12, 1.4}, WHITE, {0, 2.42, 0}},
        {BOX, {1.7, .12, 1.1}, NAVY, {0, 2.54, 0}},
        {BALL, .1, "ffeb3b", {.55, 2, .72}, 6}, // lamp
    });
}

static Node3D *hearth_parts() {
    Node3D *hearth = memnew(Node3D);
    ring(7, [&](int, float angle) { add(hearth, {{BALL, .13, "78909c", around(.45f, angle, .08f), 6, {1, .7, 1}}}); });
    for (const float s : SIDES) add(hearth, {{CYL, {.07, .07, .8}, "5d4037", {0, .1, 0}, 6, {QUARTER, s * .4f, 0}}});
    return hearth;
}

static CPUParticles3D *make_flame() {
    Ref<SphereMesh> tongue;
    tongue.instantiate();
    tongue->set_radial_segments(6);
    tongue->set_rings(3);
    tongue->set_radius(.11f);
    tongue->set_height(.22f);

    CPUParticles3D *flame = memnew(CPUParticles3D);
    flame->set_name("Flame");
    flame->set_emitting(false);
    flame->set_amount(18);
    flame->set_lifetime(.7);
    flame->set_direction(Vector3(0, 1, 0));
    flame->set_spread(12);
    flame->set_gravity(Vector3(0, 1.5f, 0));
    for (const auto parameter : {CPUParticles3D::PARAM_INITIAL_LINEAR_VELOCITY, CPUParticles3D::PARAM_SCALE}) {
        flame->set_param_max(parameter, 1.2f);
        flame->set_param_min(parameter, .6f);
    }
    flame->set_mesh(tongue);
    flame->set_material_override(Models::mat(Color("ff9800"), .5f, true));
    flame->set_position(Vector3(0, .2f, 0));
    return flame;
}

static OmniLight3D *make_glow() {
    OmniLight3D *glow = memnew(OmniLight3D);
    glow->set_name("Glow");
    glow->set_color(Color("ffa040"));
    glow->set_param(Light3D::PARAM_ENERGY, 2.2f);
    glow->set_param(Light3D::PARAM_RANGE, 6);
    glow->set_position(Vector3(0, .8f, 0));
    glow->hide();
    return glow;
}

Node3D *FarmSecurity::_office() {
    Node3D *office = Models::baked("security_office", Models::fn_node(office_parts));
    Label3D *sign = Models::label("SECURITY", 44, NAVY, Vector3(0, 3.2f, 1.27f), office, false, 0);
    sign->set_rotation(Vector3()); // upright, on its board
    return office;
}

Node3D *FarmSecurity::_sentry_box() { return Models::baked("sentry_box", Models::fn_node(box_parts)); }

Node3D *FarmSecurity::_campfire() {
    Node3D *fire = Models::baked("campfire", Models::fn_node(hearth_parts));
    fire->add_child(make_flame());
    fire->add_child(make_glow());
    return fire;
}

static const ViewerRow rows[] = {
    {"security_office", FarmSecurity::_office},
    {"sentry_box", box_parts},
    {"campfire", hearth_parts},
};
static ViewerTable viewer(rows);
