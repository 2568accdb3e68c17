#include "src/farm_shop.h"

float CustomerBrain::patience = 1.0f;

constexpr float HAPPY_FOR_S = 30, NEUTRAL_UNTIL_S = 60; // waits after which the mood drops, at a patience of 1

void CustomerBrain::_bind_methods() {
    ClassDB::bind_method(D_METHOD("reset"), &CustomerBrain::reset);
    ClassDB::bind_method(D_METHOD("show_bubble", "on"), &CustomerBrain::show_bubble);
    ClassDB::bind_method(D_METHOD("mood_mult"), &CustomerBrain::mood_mult);
    ClassDB::bind_method(D_METHOD("set_bubble", "b"), &CustomerBrain::set_bubble);
    ClassDB::bind_static_method("CustomerBrain", D_METHOD("set_patience", "v"), &CustomerBrain::set_patience);
    ClassDB::bind_static_method("CustomerBrain", D_METHOD("get_patience"), &CustomerBrain::get_patience);
    BIND_FIELD(CustomerBrain, Variant::INT, want);
    BIND_FIELD(CustomerBrain, Variant::INT, got);
    BIND_FIELD(CustomerBrain, Variant::BOOL, leaving);
    BIND_FIELD(CustomerBrain, Variant::BOOL, vip);
    BIND_FIELD(CustomerBrain, Variant::FLOAT, wait);
    BIND_FIELD(CustomerBrain, Variant::STRING, kind);
}

float CustomerBrain::mood_of(float t) {
    return t <= HAPPY_FOR_S * patience ? HAPPY : t <= NEUTRAL_UNTIL_S * patience ? NEUTRAL : UNHAPPY;
}

// Prepares a pooled customer for another visit; the counter then sets the new order.
void CustomerBrain::reset() {
    got = 0;
    leaving = false;
    wait = 0;
    shown_mood = -1;
    face_lifted = false;
}

void CustomerBrain::show_bubble(bool on) {
    bool visible = on && !leaving;
    if (bubble->is_visible() != visible) bubble->set_visible(visible);
}

void CustomerBrain::step(float dt) {
    static const StringName mood_changed("mood_changed"), lift_face("lift_face"), gone("gone");
    dt = owner->lod(dt);
    if (dt == 0) return;
    if (!leaving) {
        wait += dt;
        float mood = mood_of(wait);
        if (mood != shown_mood) {
            shown_mood = mood;
            owner->call(mood_changed, mood);
        }
        bool lifted = bubble->is_visible();
        if (lifted != face_lifted) {
            face_lifted = lifted;
            owner->call(lift_face, lifted);
        }
    }
    if (owner->core_step(dt)) owner->core_animate(dt, owner->stack_core && owner->stack_core->goods_count() > 0);
    if (leaving && owner->path.is_empty()) owner->call(gone);
}
