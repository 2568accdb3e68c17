#include "src/game/stack_carrier.h"

#include "src/game/models.h"
#include "src/game/posing.h"

#include <godot_cpp/classes/label3d.hpp>

static constexpr float SIGN_ABOVE_LOAD_M = 0.35f, SIGN_ABOVE_HERD_M = 1.3f, ROPE_RADIUS_M = 0.012f;

void StackCarrier::_bind_methods() {
    ClassDB::bind_method(D_METHOD("_rope", "i", "a", "b"), &StackCarrier::_rope);
    ClassDB::bind_method(D_METHOD("_ropes", "n"), &StackCarrier::_ropes);
}

bool StackCarrier::follow(float dt) { return stowed || StackCore::follow(dt); }

void StackCarrier::stow(bool away) {
    if (away == stowed) return;
    stowed = away;
    set_visible(!away);
    // Goods beyond the visible maximum are hidden again by the next layout.
    for (ItemCore *item : items) item->set_visible(!away);
    if (!away) catch_up();
}

void StackCarrier::catch_up() {
    const Transform3D here = get_global_transform();
    for (ItemCore *item : items) item->place(item->animal ? here.origin : here.xform(base));
    _ropes(0);
    trail.last = here.origin;
    load_area = Rect2(here.origin.x, here.origin.z, 0, 0);
    layout_count = -1;
}

static Label3D *add_sign(Node3D *parent) { return Models::label("", 40, Color(1, 1, 1), Vector3(), parent, true, 10); }

void StackCarrier::_count_sign() {
    const int goods = goods_count();
    if (sign_off || show_max < 1 || goods <= show_max) {
        if (sign) sign->set_visible(false);
        return;
    }
    if (!sign) sign = add_sign(this);
    sign->set_visible(true);
    sign->set_position(base + Vector3(0, top_height() + SIGN_ABOVE_LOAD_M, sign_aside_m));
    sign->set_text(String::num_int64(goods));
}

void StackCarrier::_herd_sign(int n) {
    if (n > herd_max) {
        if (!herd_sign) herd_sign = add_sign(this);
        herd_sign->set_global_position(herd_slot(1, herd_small()) + Vector3(0, SIGN_ABOVE_HERD_M, 0));
        if (n != herd_shown) herd_sign->set_text(String::num_int64(n));
    }
    if (!herd_sign) return;
    herd_shown = n;
    herd_sign->set_visible(n > herd_max);
}

void StackCarrier::_rope(int i, const Vector3 &a, const Vector3 &b) {
    while (int(ropes.size()) <= i) ropes.push_back(posing::make_cord(this, ROPE_RADIUS_M, Color("b08850")));
    posing::stretch(ropes[i], a, b);
}

void StackCarrier::_ropes(int n) {
    for (size_t i = n; i < ropes.size(); i++) ropes[i]->set_visible(false);
}
