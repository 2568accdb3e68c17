#include "src/farm_animals.h"
#include "src/water_tank.h"

// If the farm hand doesn't come for the catch, the yard delivers it by itself. Out of view the farm hand stands still,
// so the yard waits only as long as the farm hand's round would take. Otherwise it would be full, and therefore idle,
// more often than a yard in view.
constexpr float HAND_OVERDUE_S = 25, HAND_ROUND_S = 12;
constexpr float HAND_SEEN_M = 10; // up to this far outside the view, the hand does its rounds
static const Vector3 HAND_OUT_AT(1.4f, 0.6f, 2.4f);

constexpr float LONGEST_ANIMATION_STEP_S = 0.1f;
constexpr float ASK_INTERVAL_EVERY_S = 1, BUY_FEED_EVERY_S = 3;

// Hunger counts the seconds at an empty trough.
constexpr float HUNGER_SHOWS_S = 3, HUNGER_BUYS_FEED_S = 12, HUNGER_SICKENS_S = 75;
constexpr float HUNGER_SPARED_S = 55; // hunger goes back to this if no animal could fall sick
constexpr float HUNGER_FADES = 3;     // hunger fades this many times as fast as it grows

void ProducerCore::_bind_methods() {
    ClassDB::bind_method(D_METHOD("core_join", "tray", "full", "carried", "work"), &ProducerCore::core_join);
    ClassDB::bind_method(D_METHOD("set_regrows", "v"), &ProducerCore::set_regrows);
    ClassDB::bind_method(D_METHOD("set_hungry_label", "v"), &ProducerCore::set_hungry_label);
    BIND_FIELD(ProducerCore, Variant::OBJECT, trough);
    BIND_FIELD(ProducerCore, Variant::OBJECT, tray);
    BIND_FIELD_AS(ProducerCore, Variant::INT, fed, "_fed");
    BIND_FIELD(ProducerCore, Variant::INT, catch_pending);
    BIND_FIELD_AS(ProducerCore, Variant::FLOAT, catch_wait, "_catch_wait");
    BIND_FIELD(ProducerCore, Variant::FLOAT, hunger);
    BIND_FIELD_AS(ProducerCore, Variant::FLOAT, work_t, "_work_t");
}

void ProducerCore::core_join(PileCore *new_tray, Node3D *new_full, bool new_carried, float work) {
    tray = new_tray;
    full = new_full;
    carried = new_carried;
    work_t = work;
    set_process(true);
}

static void show_marker(Node3D *marker, bool on) {
    if (marker && marker->is_visible() != on) marker->set_visible(on);
}

void ProducerCore::_process(double delta) {
    if (!tray) return; // not joined yet
    Vector3 pos = get_global_position();
    float dt = float(delta);
    if (!turn_is_due(dt, idle_t, Mowstead::seen(pos, NEAR_VIEW_M))) return;
    anim_t += dt;
    if (Mowstead::seen(pos, ANIMALS_SEEN_M)) {
        animate(std::min(anim_t, LONGEST_ANIMATION_STEP_S));
        anim_t = 0;
    }
    if (regrows) regrow_tick(dt);
    turn(dt, pos);
}

void ProducerCore::turn(float dt, const Vector3 &pos) {
    static const StringName deliver_catch("deliver_catch"), interval("interval"), eat("_eat"), made("made");
    int lying = tray->count();
    bool room = lying + catch_pending < tray->max_items;
    show_marker(full, lying >= tray->max_items);

    if (carried && catch_pending > 0) {
        catch_wait += dt;
        const float patience = Mowstead::seen(pos, HAND_SEEN_M) ? HAND_OVERDUE_S : HAND_ROUND_S;
        if (catch_wait > patience) call(deliver_catch, pos + HAND_OUT_AT);
    }
    if (trough) feed(dt, room);

    if (!room || tank_is_dry(this)) return;
    interval_t -= dt;
    if (interval_t <= 0) {
        interval_t = ASK_INTERVAL_EVERY_S;
        interval_s = call(interval);
    }
    make_t += dt;
    // Out of view, a turn covers more time, so a big yard may make several products in a single turn.
    while (make_t >= interval_s && tray->count() + catch_pending < tray->max_items && bool(call(eat))) {
        make_t -= interval_s;
        call(made);
    }
    make_t = std::min(make_t, interval_s); // so that the next product comes as soon as there is feed and room
}

void ProducerCore::feed(float dt, bool room) {
    static const StringName bought_feed("_bought_feed"), buy_feed("_buy_feed"), feed_late("_feed_late");
    static const StringName services_ready("services_ready");
    if (buys_feed < 0) buys_feed = bool(call(bought_feed)) ? 1 : 0;
    if (buys_feed == 1 || hunger > HUNGER_BUYS_FEED_S) {
        feed_t -= dt;
        if (feed_t <= 0) {
            feed_t = BUY_FEED_EVERY_S;
            if (buys_feed == 1 || bool(call(feed_late))) call(buy_feed);
        }
    }
    if (!services_on && !bool(call(services_ready))) return;
    services_on = true;
    health(dt, trough->count() == 0 && fed == 0 && room);
}

void ProducerCore::health(float dt, bool hungry) {
    static const StringName sicken_hunger("sicken_hunger"), overwork("overwork");
    hunger = hungry ? hunger + dt : std::max(0.0f, hunger - HUNGER_FADES * dt);
    show_marker(hungry_label, hunger > HUNGER_SHOWS_S);
    if (hunger >= HUNGER_SICKENS_S) {
        hunger = bool(call(sicken_hunger)) ? 0 : HUNGER_SPARED_S;
        return;
    }
    work_t -= dt;
    if (work_t <= 0) work_t = call(overwork);
}
