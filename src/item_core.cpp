#include "src/farm_items.h"
#include "src/mowstead.h"

void ItemCore::_bind_methods() {
    ClassDB::bind_method(D_METHOD("wake"), &ItemCore::wake);
    ClassDB::bind_method(D_METHOD("place", "pos"), &ItemCore::place);
    ClassDB::bind_method(D_METHOD("fly_to", "pos", "dur"), &ItemCore::fly_to, DEFVAL(0.3f));
    ClassDB::bind_method(D_METHOD("is_flying"), &ItemCore::is_flying);
    ClassDB::bind_method(D_METHOD("is_batched"), &ItemCore::is_batched);
    ClassDB::bind_method(D_METHOD("core_gait", "speed", "rate", "swing"), &ItemCore::core_gait);
    ClassDB::bind_method(D_METHOD("core_legs", "legs"), &ItemCore::core_legs);
    ClassDB::bind_method(D_METHOD("rig_shown", "on"), &ItemCore::rig_shown);
    BIND_FIELD(ItemCore, Variant::STRING, kind);
    BIND_FIELD(ItemCore, Variant::INT, value);
    BIND_FIELD(ItemCore, Variant::FLOAT, height);
    BIND_FIELD(ItemCore, Variant::VECTOR3, target);
    BIND_FIELD(ItemCore, Variant::FLOAT, target_yaw);
    BIND_FIELD(ItemCore, Variant::FLOAT, follow_speed);
    BIND_FIELD(ItemCore, Variant::BOOL, animal);
    ClassDB::bind_method(D_METHOD("set_mesh_node", "v"), &ItemCore::set_mesh_node);
    ClassDB::bind_method(D_METHOD("get_mesh_node"), &ItemCore::get_mesh_node);
    ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "mesh_node", PROPERTY_HINT_NODE_TYPE, "MeshInstance3D"), "set_mesh_node",
                 "get_mesh_node");
}

void ItemCore::start_moving() {
    if (batch) ItemBatchCore::remove(this);
    set_process(true);
}

void ItemCore::wake() { start_moving(); }

void ItemCore::set_target(const Vector3 &v) {
    if (!is_processing() && v.is_equal_approx(target)) return;
    target = v;
    start_moving();
}

void ItemCore::set_target_yaw(float v) {
    if (!is_processing() && Math::is_equal_approx(v, target_yaw)) return;
    target_yaw = v;
    start_moving();
}

void ItemCore::place(const Vector3 &pos) {
    start_moving();
    set_global_position(pos);
    target = pos;
    fly_t = 1;
}

void ItemCore::fly_to(const Vector3 &pos, float dur) {
    if (animal) { // walks there
        set_target(pos);
        fly_t = 1;
    } else {
        fly_from = get_global_position();
        set_target(pos);
        fly_dur = dur;
        fly_t = 0;
    }
    start_moving();
}

void ItemCore::core_gait(float speed, float rate, float swing) {
    gait_speed = speed;
    gait_rate = rate;
    gait_swing = swing;
}

void ItemCore::core_legs(const Array &new_legs) {
    legs.clear();
    for (const Variant &leg : new_legs) legs.push_back(Object::cast_to<Node3D>(leg));
}

void ItemCore::come_to_rest(bool visible) {
    set_process(false);
    if (hide_on_rest) {
        hide_on_rest = false;
        ItemBatchCore::remove_moving(this);
        set_visible(false);
    } else if (visible) {
        ItemBatchCore::add(this);
    }
}

void ItemCore::_process(double delta) {
    float dt = float(delta);
    if (animal) {
        walk(dt);
        return;
    }
    bool visible = is_visible_in_tree();
    Vector3 p = get_global_position();
    Vector3 rotation = get_rotation();

    if (!Mowstead::seen(target, 3) && !Mowstead::seen(p, 3)) { // nobody sees the way
        set_global_position(target);
        rotation.y = target_yaw;
        set_rotation(rotation);
        fly_t = 1;
        ItemBatchCore::remove_moving(this);
        come_to_rest(visible);
        return;
    }
    if (visible && !moving) ItemBatchCore::add_moving(this);

    if (fly_t < 1) {
        fly_t = fly_dur > 0 ? std::min(fly_t + dt / fly_dur, 1.0f) : 1;
        Vector3 way = target - fly_from;
        float arc = 1.0f + 0.12f * way.length();
        p = fly_from + way * fly_t + Vector3(0, arc * std::sin(float(Math::PI) * fly_t), 0);
    } else {
        p += (target - p) * (1 - std::exp(-follow_speed * dt));
    }
    rotation.y += shortest_turn(rotation.y, target_yaw) * (1 - std::exp(-12 * dt));

    if (fly_t >= 1 && p.distance_squared_to(target) < 0.000025f &&
        std::fabs(shortest_turn(rotation.y, target_yaw)) < 0.01f) {
        set_global_position(target);
        set_rotation(rotation);
        come_to_rest(visible);
        return;
    }
    set_global_position(p);
    set_rotation(rotation);
}

// An animal walks on its legs to where other goods would fly.
void ItemCore::walk(float dt) {
    Vector3 p = get_global_position();
    Vector3 way = target - p;
    float dist = std::sqrt(way.x * way.x + way.z * way.z);
    if (dist > 0.002f) {
        float step = std::min(dist, std::max(gait_speed, 3 * dist) * dt);
        p.x += way.x / dist * step;
        p.z += way.z / dist * step;
    }
    p.y += (target.y - p.y) * (1 - std::exp(-10 * dt));
    if (std::fabs(p.y - target.y) < 0.003f) p.y = target.y;
    set_global_position(p);

    Vector3 rotation = get_rotation();
    bool on_the_way = dist > 0.08f;
    float wanted = on_the_way ? std::atan2(way.z, -way.x) : target_yaw; // the model looks along -x
    rotation.y += shortest_turn(rotation.y, wanted) * (1 - std::exp((on_the_way ? -8.0f : -5.0f) * dt));
    set_rotation(rotation);

    bool walking = dist > 0.03f;
    static const StringName show_rig("_show_rig");
    if (walking && !rig_on) call(show_rig, true);
    if (rig_on) {
        if (walking) gait_phase += gait_rate * dt;
        float swing = walking ? gait_swing * std::sin(gait_phase) : 0;
        float weight = 1 - std::exp(-14 * dt);
        for (size_t i = 0; i < legs.size(); i++) {
            if (!legs[i]) continue;
            Vector3 leg = legs[i]->get_rotation();
            leg.x += ((i == 0 || i == 3 ? swing : -swing) - leg.x) * weight;
            legs[i]->set_rotation(leg);
        }
    }

    if (dist < 0.002f && p.y == target.y && std::fabs(shortest_turn(target_yaw, rotation.y)) < 0.02f) {
        set_global_position(target);
        rotation.y = target_yaw;
        set_rotation(rotation);
        call(show_rig, false);
        come_to_rest(is_visible_in_tree());
    }
}

void ItemCore::_notification(int what) {
    if (what == NOTIFICATION_VISIBILITY_CHANGED && is_inside_tree()) {
        if (batch) ItemBatchCore::remove(this);
        if (is_visible_in_tree())
            set_process(true); // settles into its batch in the next frame
        else
            ItemBatchCore::remove_moving(this);
    } else if (what == NOTIFICATION_EXIT_TREE) {
        if (batch) ItemBatchCore::remove(this);
        ItemBatchCore::remove_moving(this);
    }
}
