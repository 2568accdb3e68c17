#include "src/farm_shop.h"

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

void WorkerBrain::step(float dt) {
    static const StringName new_item("new_item"), work_done("work_done"), play_at("play_at");
    dt = owner->lod(dt);
    if (dt == 0) return;
    if (owner->rest_step(dt)) {
        set_puff(puff, false);
        return;
    }
    if (state == PICK) set_puff(puff, true);

    StackCore *stack = owner->stack_core;
    float edge_z = field->rect.position.y + field->rect.size.y + 0.6f; // the row beside the field
    switch (state) {
    case TO_FIELD:
        if (owner->arrived()) {
            state = PICK;
            set_puff(puff, true);
        }
        break;
    case PICK: {
        Vector3 p = owner->get_position();
        Vector3 ahead = p - owner->model->get_global_basis().get_column(2) * 0.4f;
        picked += field->collect_at(ahead, 0.55f, 3);
        for (; picked >= cells && !stack->is_full(); picked -= cells)
            stack->add(Object::cast_to<ItemCore>(owner->call(new_item).operator Object *()));
        if (stack->is_full()) {
            state = TO_PALLET;
            set_puff(puff, false);
            owner->walk_to({Vector3(p.x, 0, edge_z), spot});
        } else if (owner->arrived()) {
            owner->walk_to({field->random_alive(p, 2.5f)});
        }
        break;
    }
    case TO_PALLET:
        if (owner->arrived()) state = UNLOAD;
        break;
    case UNLOAD:
        drop_time += dt;
        while (drop_time > 0.09f) {
            drop_time -= 0.09f;
            if (pallet->is_full() && stack->count() > 0) { // waits with its load
                drop_time = 0;
                break;
            }
            ItemCore *it = stack->take();
            if (!it) {
                state = TO_FIELD;
                Vector3 t = field->random_alive();
                owner->walk_to({Vector3(t.x, 0, edge_z), t});
                break;
            }
            pallet->add(it, 0.3f);
            owner->call(work_done);
            if (sfx) sfx->call(play_at, "worker_drop", owner->get_global_position(), owner->get_instance_id());
        }
        break;
    }
    if (owner->core_step(dt)) owner->core_animate(dt, false);
}
