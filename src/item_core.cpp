#include "src/farm_items.h"
#include "src/mowstead.h"

constexpr float WAY_SEEN_M = 3;               // up to this far outside the view, goods are shown flying
constexpr float ARC_M = 1, ARC_PER_M = 0.12f; // height of a flight, and how much each metre of distance adds
constexpr float TURN_EASE_PER_S = 12;
constexpr float RESTS_WITHIN_M = 0.005f, RESTS_WITHIN_RAD = 0.01f;

// How animals move.
constexpr float CATCH_UP_PER_S = 3; // an animal far behind covers this many times its remaining distance per second
constexpr float HEIGHT_EASE_PER_S = 10, LEG_EASE_PER_S = 14;
constexpr float TURN_WALKING_PER_S = 8, TURN_STANDING_PER_S = 5;
constexpr float LOOKS_AHEAD_FROM_M = 0.08f, LEGS_MOVE_FROM_M = 0.03f; // remaining distance
constexpr float STANDS_WITHIN_M = 0.002f, STANDS_WITHIN_RAD = 0.02f, ON_GROUND_M = 0.003f;

Goods goods_of(const TypedArray<ItemCore> &array) {
    Goods goods;
    for (const Variant &item : array) goods.push_back(Object::cast_to<ItemCore>(item));
    return goods;
}

TypedArray<ItemCore> array_of(const Goods &goods) {
    TypedArray<ItemCore> array;
    for (ItemCore *item : goods) array.append(item);
    return array;
}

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

void ItemCore::wake() {
    if (!is_awake()) {
        if (!is_inside_tree()) return;
        ItemBatchCore::remove(this);
        awake_index = int32_t(ItemBatchCore::awake.size());
        ItemBatchCore::awake.push_back(this);
    }
    ItemBatchCore::add_moving(this);
}

void ItemCore::sleep() {
    if (!is_awake()) return;
    ItemCore *last = ItemBatchCore::awake.back();
    ItemBatchCore::awake[size_t(awake_index)] = last;
    last->awake_index = awake_index;
    ItemBatchCore::awake.pop_back();
    awake_index = -1;
}

void ItemCore::set_target(const Vector3 &v) {
    if (!is_awake() && v.is_equal_approx(target)) return;
    target = v;
    wake();
}

void ItemCore::set_target_yaw(float v) {
    if (!is_awake() && Math::is_equal_approx(v, target_yaw)) return;
    target_yaw = v;
    wake();
}

void ItemCore::place(const Vector3 &pos) {
    set_global_position(pos);
    target = pos;
    fly_t = 1;
    wake();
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
    wake();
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

void ItemCore::rig_shown(bool on) {
    rig_on = on;
    if (on) ItemBatchCore::remove(this);
}

static const StringName &show_rig() {
    static const StringName name("_show_rig");
    return name;
}

void ItemCore::come_to_rest() {
    if (rig_on) call(show_rig(), false);
    if (hide_on_rest) {
        hide_on_rest = false;
        set_visible(false);
    } else {
        ItemBatchCore::add(this);
    }
    sleep();
}

void ItemCore::move(float dt) {
    Vector3 p = get_global_position();
    Vector3 rotation = get_rotation();

    if (!Mowstead::seen(target, WAY_SEEN_M) && !Mowstead::seen(p, WAY_SEEN_M)) {
        fly_t = 1;
        p = target;
        rotation.y = target_yaw;
    } else if (animal) {
        return walk(dt);
    } else if (fly_t < 1) {
        fly_t = fly_dur > 0 ? std::min(fly_t + dt / fly_dur, 1.0f) : 1;
        Vector3 way = target - fly_from;
        float arc = ARC_M + ARC_PER_M * way.length();
        p = fly_from + way * fly_t + Vector3(0, arc * std::sin(float(Math::PI) * fly_t), 0);
    } else {
        p += (target - p) * ease_share(follow_speed, dt);
    }
    rotation.y += shortest_turn(rotation.y, target_yaw) * ease_share(TURN_EASE_PER_S, dt);

    const bool rests = fly_t >= 1 && p.distance_squared_to(target) < RESTS_WITHIN_M * RESTS_WITHIN_M &&
                       std::fabs(shortest_turn(rotation.y, target_yaw)) < RESTS_WITHIN_RAD;
    set_global_position(rests ? target : p);
    set_rotation(rotation);
    if (rests) come_to_rest();
}

// Animals walk where other goods would fly.
void ItemCore::walk(float dt) {
    Vector3 p = get_global_position();
    Vector3 way = target - p;
    float dist = ground_length(way);
    if (dist > STANDS_WITHIN_M) {
        float step = std::min(dist, std::max(gait_speed, CATCH_UP_PER_S * dist) * dt);
        p.x += way.x / dist * step;
        p.z += way.z / dist * step;
    }
    p.y += (target.y - p.y) * ease_share(HEIGHT_EASE_PER_S, dt);
    if (std::fabs(p.y - target.y) < ON_GROUND_M) p.y = target.y;
    set_global_position(p);

    Vector3 rotation = get_rotation();
    bool on_the_way = dist > LOOKS_AHEAD_FROM_M;
    float wanted = on_the_way ? std::atan2(way.z, -way.x) : target_yaw; // the model faces -x
    rotation.y +=
        shortest_turn(rotation.y, wanted) * ease_share(on_the_way ? TURN_WALKING_PER_S : TURN_STANDING_PER_S, dt);
    set_rotation(rotation);

    bool walking = dist > LEGS_MOVE_FROM_M;
    if (walking && !rig_on) call(show_rig(), true);
    if (rig_on) swing_legs(dt, walking);

    if (dist < STANDS_WITHIN_M && p.y == target.y &&
        std::fabs(shortest_turn(target_yaw, rotation.y)) < STANDS_WITHIN_RAD) {
        set_global_position(target);
        rotation.y = target_yaw;
        set_rotation(rotation);
        come_to_rest();
    }
}

// Diagonally opposite legs swing together.
void ItemCore::swing_legs(float dt, bool walking) {
    if (walking) gait_phase += gait_rate * dt;
    const float swing = walking ? gait_swing * std::sin(gait_phase) : 0;
    const float share = ease_share(LEG_EASE_PER_S, dt);
    for (size_t i = 0; i < legs.size(); i++) {
        if (!legs[i]) continue;
        Vector3 leg = legs[i]->get_rotation();
        leg.x += ((i == 0 || i == 3 ? swing : -swing) - leg.x) * share;
        legs[i]->set_rotation(leg);
    }
}

void ItemCore::_notification(int what) {
    if (what == NOTIFICATION_VISIBILITY_CHANGED && is_inside_tree()) {
        ItemBatchCore::remove(this);
        if (is_visible_in_tree()) wake(); // settles into its batch in the next frame
    } else if (what == NOTIFICATION_EXIT_TREE) {
        ItemBatchCore::remove(this);
        sleep();
    }
}
