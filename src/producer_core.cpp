#include "src/farm_animals.h"
#include "src/water_tank.h"

// When the farm hand does not come for the catch, the yard hands it over itself. Out of view he stands still; then it
// waits only as long as his round would take, or the yard would be full, and idle, more than a watched one.
static constexpr float HAND_OVERDUE_S = 25, HAND_ROUND_S = 12;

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
    float t = float(delta) + idle_t;
    if (!Mowstead::seen(pos, 8) && t < 0.25f) {
        idle_t = t;
        return;
    }
    idle_t = 0;
    anim_t += t;
    if (Mowstead::seen(pos, 9)) {
        animate(std::min(anim_t, 0.1f));
        anim_t = 0;
    }
    if (regrows) regrow_tick(t);
    turn(t, pos);
}

void ProducerCore::turn(float t, const Vector3 &pos) {
    static const StringName deliver_catch("deliver_catch"), interval("interval"), eat("_eat"), made("made");
    int lying = tray->count();
    bool room = lying + catch_pending < tray->max_items;
    show_marker(full, lying >= tray->max_items);

    if (carried && catch_pending > 0) {
        catch_wait += t;
        const float patience = Mowstead::seen(pos, 10) ? HAND_OVERDUE_S : HAND_ROUND_S;
        if (catch_wait > patience) call(deliver_catch, pos + Vector3(1.4f, 0.6f, 2.4f));
    }
    if (trough) feed(t, room);

    if (!room || tank_is_dry(this)) return;
    interval_t -= t;
    if (interval_t <= 0) {
        interval_t = 1;
        interval_s = call(interval);
    }
    make_t += t;
    // A big yard makes several in one of the long turns that it has out of view.
    while (make_t >= interval_s && tray->count() + catch_pending < tray->max_items && bool(call(eat))) {
        make_t -= interval_s;
        call(made);
    }
    make_t = std::min(make_t, interval_s); // one comes as soon as there is feed and room
}

void ProducerCore::feed(float t, bool room) {
    static const StringName bought_feed("_bought_feed"), buy_feed("_buy_feed"), feed_late("_feed_late");
    static const StringName services_ready("services_ready");
    if (buys_feed < 0) buys_feed = bool(call(bought_feed)) ? 1 : 0;
    if (buys_feed == 1 || hunger > 12) {
        feed_t -= t;
        if (feed_t <= 0) {
            feed_t = 3;
            if (buys_feed == 1 || bool(call(feed_late))) call(buy_feed);
        }
    }
    if (!services_on && !bool(call(services_ready))) return;
    services_on = true;
    health(t, trough->count() == 0 && fed == 0 && room);
}

void ProducerCore::health(float dt, bool hungry) {
    static const StringName sicken_hunger("sicken_hunger"), overwork("overwork");
    hunger = hungry ? hunger + dt : std::max(0.0f, hunger - 3 * dt);
    show_marker(hungry_label, hunger > 3);
    if (hunger >= 75) {
        hunger = bool(call(sicken_hunger)) ? 0 : 55;
        return;
    }
    work_t -= dt;
    if (work_t <= 0) work_t = call(overwork);
}
