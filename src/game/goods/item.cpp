#include "src/game/item.h"

#include "src/game/models.h"
#include "src/game/producer.h"
#include "src/game/world.h"

Node *Item::root = nullptr;

static constexpr float USUAL_HEIGHT_M = 0.3f;

static constexpr struct Gait {
    const char *kind;
    float rig_scale, speed_m_s, rate_rad_s, swing_rad;
} GAITS[] = {{"calf", 0.36f, 2.4f, 11, 0.45f}, {"hen", 0.58f, 2.2f, 18, 0.7f}};

static const Gait *gait_of(const String &kind) {
    for (const Gait &gait : GAITS)
        if (kind == gait.kind) return &gait;
    return nullptr;
}

void Item::_bind_methods() { ClassDB::bind_method(D_METHOD("_show_rig", "on"), &Item::_show_rig); }

const Dictionary &Item::ANIMALS() {
    static const Dictionary animals = [] {
        Dictionary rows;
        for (const Gait &gait : GAITS) rows[gait.kind] = Array::make(gait.rig_scale, gait.speed_m_s);
        return rows;
    }();
    return animals;
}

static bool is_money(const String &kind) { return Models::MONEY_HEIGHT().has(kind); }
static String model_key(const String &kind) { return (is_money(kind) ? "money_" : "item_") + kind; }

Item *Item::create(const String &kind) {
    Item *item = memnew(Item);
    item->kind = kind;
    const bool money = is_money(kind);
    item->height = (money ? Models::MONEY_HEIGHT() : Models::ITEM_HEIGHT()).get(kind, USUAL_HEIGHT_M);
    item->mesh = Models::baked_mesh(model_key(kind),
                                    Models::builder([=] { return money ? Models::money(kind) : Models::item(kind); }));
    item->set_as_top_level(true);
    if (const Gait *gait = gait_of(kind)) {
        item->animal = true;
        item->core_gait(gait->speed_m_s, gait->rate_rad_s, gait->swing_rad);
    }
    return item;
}

Item *Item::spawn(const String &kind, const Vector3 &pos) {
    Item *item = create(kind);
    if (!is_money(kind)) World::stat("made:" + kind, 1);
    ERR_FAIL_COND_V_MSG(!root, item, "Item::spawn with no World items root");
    root->add_child(item);
    item->place(pos);
    return item;
}

static Node3D *add_rig(Item *animal) {
    Node3D *holder = memnew(Node3D);
    Node3D *body = Models::rig_single("rig_" + animal->kind, Producer::animal_builder(animal->kind));
    holder->add_child(body);
    mdl::rdy(holder, 90); // face -x, like the model that shows this animal as an item
    holder->set_scale(Vector3(1, 1, 1) * gait_of(animal->kind)->rig_scale);
    animal->add_child(holder);

    Array legs;
    for (int i = 0; i < body->get_child_count(); i++)
        if (Node *part = body->get_child(i); String(part->get_name()).begins_with("Leg")) legs.append(part);
    animal->core_legs(legs);
    return holder;
}

void Item::_show_rig(bool on) {
    if (on && !rig) rig = add_rig(this);
    if (rig) rig->set_visible(on);
    rig_shown(on);
}

void Item::ride_on(Node3D *vehicle) {
    mesh_node = Models::baked(model_key(kind), Callable(), false);
    add_child(mesh_node);
    reparent(vehicle);
    set_as_top_level(false);
    sleep();
}
