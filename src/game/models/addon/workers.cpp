#include "src/game/addon_models.h"
#include "src/game/models/kit/parts.h"
#include "src/game/models/kit/viewer_table.h"

// The farm hands with everything they wear and carry, for the model viewer.

static void hang(Node3D *worker, const char *joint, const Vector3 &at, Node3D *thing) {
    thing->set_position(at);
    worker->get_node<Node3D>(joint)->add_child(thing);
}

static Node3D *equipped(Node3D *worker, Node3D *load, Node3D *tool) {
    hang(worker, ".", Vector3(0, .95f, .27f), load); // on the back
    if (tool) hang(worker, "Body/ArmR", Vector3(0, -.42f, 0), tool);
    return worker;
}

static Node3D *beekeeper(Node3D *worker) {
    hang(worker, "Body/Head", Vector3(0, .27f, 0), AddonModels::veil_hat());
    return equipped(worker, AddonModels::honey_frame(), AddonModels::smoker());
}

static const ViewerRow rows[] = {
    {"worker_beekeeper", [] { return beekeeper(Models::person(AddonModels::beekeeper_look())); }, nullptr,
     [] { return beekeeper(Models::person_baked(AddonModels::beekeeper_look())); }},
    {"worker_picker",
     [] { return equipped(Models::person(AddonModels::picker_look()), AddonModels::fruit_basket("apple"), nullptr); },
     nullptr,
     [] {
         return equipped(Models::person_baked(AddonModels::picker_look()), AddonModels::fruit_basket("apple"), nullptr);
     }},
    {"worker_shearer",
     [] {
         return equipped(Models::person(AddonModels::shearer_look()), AddonModels::wool_sack(), AddonModels::shears());
     },
     nullptr,
     [] {
         return equipped(Models::person_baked(AddonModels::shearer_look()), AddonModels::wool_sack(),
                         AddonModels::shears());
     }},
    {"worker_pharmacist", [] { return Models::person(AddonModels::pharmacist_look()); }, nullptr,
     [] { return Models::person_baked(AddonModels::pharmacist_look()); }},
};
static ViewerTable viewer(rows);
