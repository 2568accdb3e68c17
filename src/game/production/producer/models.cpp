#include "src/game/producer.h"

#include "src/game/addon_models.h"
#include "src/game/coffee_models.h"
#include "src/game/models.h"

struct YardModels {
    const char *kind;
    Node3D *(*house)();
    Node3D *(*animal)();
};

static Node3D *egg_house() { return Models::coop(Color("a8321e")); }
static Node3D *egg_animal() { return Models::chicken(false); }

// clang-format off
static constexpr YardModels YARDS[] = {
    {"milk",   [] { return Models::barn(Color("c62828"), Color("8bc34a"), Color("4f5b62")); }, [] { return Models::cow(Color("f7f4ee"), Color("2d2d2d")); }},
    {"fish",   Models::pond,                                      [] { return Models::fish_animal(Color("ff8a65")); }},
    {"calf",   Models::calf_barn,                                 Models::calf},
    {"hen",    [] { return Models::coop(Color("1565c0")); },          [] { return Models::chicken(true); }},
    {"honey",  AddonModels::apiary,                               AddonModels::bee},
    {"apple",  [] { return AddonModels::orchard("apple"); },      [] { return Models::item("apple"); }}, // orchards have no animals
    {"orange", [] { return AddonModels::orchard("orange"); },     [] { return Models::item("orange"); }},
    {"wool",   AddonModels::sheep_shed,                           [] { return AddonModels::sheep(false); }},
    {"bean",   CoffeeModels::coffee_farm,                         [] { return Models::item("bean"); }},
    {"egg",    egg_house,                                         egg_animal}, // also for unknown kinds
};
// clang-format on

static const YardModels &models_of(const String &kind) {
    for (const YardModels &yard : YARDS)
        if (kind == yard.kind) return yard;
    return YARDS[std::size(YARDS) - 1];
}

Callable Producer::_house_builder(const String &kind) { return Models::fn_node(models_of(kind).house); }
Callable Producer::animal_builder(const String &kind) { return Models::fn_node(models_of(kind).animal); }

float Producer::yard_k(const String &kind) { return kind == "wool" || kind == "bean" ? .75f : .88f; }

Callable Producer::house_builder(const String &kind) {
    return Models::builder([full = _house_builder(kind), k = yard_k(kind)] { return _narrow(full, k); });
}

Node3D *Producer::_narrow(const Callable &builder, float k) {
    Node3D *root = memnew(Node3D);
    Node3D *model = Models::build(builder);
    ERR_FAIL_COND_V(!model, root);
    const Vector3 scale = model->get_scale();
    model->set_scale(Vector3(k, scale.y, scale.z));
    root->add_child(model);
    return root;
}

MeshInstance3D *Producer::pond_fish(int index) {
    const int which = index % int(Models::FISH_KINDS().size());
    const Color color = Models::FISH_KINDS()[which];
    return Models::baked("animal_fish" + itos(which), Models::builder([color] { return Models::fish_animal(color); }));
}
