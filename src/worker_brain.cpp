#include "src/farm_shop.h"

// The circle on the ground that a worker's hands reach: how far ahead its centre is, and its radius.
constexpr float REACH_AHEAD_M = 0.4f, REACH_RADIUS_M = 0.55f;
constexpr int MOST_CELLS_A_STEP = 3;
constexpr float NEXT_PLANT_WITHIN_M = 2.5f;
constexpr float BESIDE_FIELD_M = 0.6f;
constexpr float DROP_EVERY_S = 0.09f, DROP_FLIGHT_S = 0.3f;

void WorkerBrain::_bind_methods() {
    ClassDB::bind_method(D_METHOD("setup", "field", "pallet", "spot", "cells", "puff", "sfx"), &WorkerBrain::setup);
    ClassDB::bind_method(D_METHOD("can_break"), &WorkerBrain::can_break);
    BIND_FIELD(WorkerBrain, Variant::INT, state);
}

void WorkerBrain::setup(FieldCore *new_field, PileCore *new_pallet, const Vector3 &new_spot, int new_cells,
                        CPUParticles3D *new_puff, Object *new_sfx) {
    field = new_field;
    pallet = new_pallet;
    spot = new_spot;
    cells = new_cells;
    puff = new_puff;
    sfx = new_sfx;
}

static void set_puff(CPUParticles3D *puff, bool on) {
    if (puff->is_emitting() != on) puff->set_emitting(on);
}

float WorkerBrain::edge_z() const { return field->rect.position.y + field->rect.size.y + BESIDE_FIELD_M; }

void WorkerBrain::pick() {
    static const StringName new_item("new_item");
    StackCore *stack = owner->stack_core;
    const Vector3 p = owner->get_position();
    const Vector3 ahead = p - owner->model->get_global_basis().get_column(2) * REACH_AHEAD_M;
    if (!pallet->is_full()) picked += field->collect_at(ahead, REACH_RADIUS_M, MOST_CELLS_A_STEP);
    for (; picked >= cells && !stack->is_full(); picked -= cells)
        stack->add(Object::cast_to<ItemCore>(owner->call(new_item).operator Object *()));
    if (stack->is_full() || pallet->is_full()) {
        state = TO_PALLET;
        set_puff(puff, false);
        owner->walk_to({Vector3(p.x, 0, edge_z()), spot});
    } else if (owner->arrived()) {
        owner->walk_to({field->random_alive(p, NEXT_PLANT_WITHIN_M)});
    }
}

void WorkerBrain::unload(float dt) {
    static const StringName work_done("work_done"), play_at("play_at");
    StackCore *stack = owner->stack_core;
    drop_time += dt;
    while (drop_time > DROP_EVERY_S) {
        drop_time -= DROP_EVERY_S;
        if (pallet->is_full()) { // waits for room on the pallet
            drop_time = 0;
            return;
        }
        ItemCore *it = stack->take();
        if (!it) {
            state = TO_FIELD;
            const Vector3 plant = field->random_alive();
            owner->walk_to({Vector3(plant.x, 0, edge_z()), plant});
            return;
        }
        pallet->add(it, DROP_FLIGHT_S);
        owner->call(work_done);
        if (sfx) sfx->call(play_at, "worker_drop", owner->get_global_position(), owner->get_instance_id());
    }
}

void WorkerBrain::step(float dt) {
    dt = owner->lod(dt);
    if (dt == 0) return;
    if (owner->rest_step(dt)) return set_puff(puff, false);
    switch (state) {
    case TO_FIELD:
        if (!owner->arrived()) break;
        state = PICK;
        set_puff(puff, true);
        break;
    case PICK:
        set_puff(puff, true); // a break may have switched it off
        pick();
        break;
    case TO_PALLET:
        if (owner->arrived()) state = UNLOAD;
        break;
    case UNLOAD: unload(dt); break;
    }
    if (owner->core_step(dt)) owner->core_animate(dt, false);
}
