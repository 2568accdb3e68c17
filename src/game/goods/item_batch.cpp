#include "src/game/item_batch.h"

#include "src/game/models.h"
#include "src/game/pile.h"

ItemBatch *ItemBatch::inst = nullptr;

static constexpr float FARM_BACK_Z = -31, FARM_FRONT_Z = 5.2f;

Vector2i ItemBatch::counts() { return inst ? inst->stats() : Vector2i(); }

void ItemBatch::_enter_tree() {
    inst = this;
    mat = Models::vc_mat(false);
    configure(FARM_BACK_Z, FARM_FRONT_Z);
}

void ItemBatch::_exit_tree() {
    if (inst == this) inst = nullptr;
}

void ItemBatch::_process(double delta) {
    ItemBatchCore::_process(delta);
    Pile::follow_view();
    Models::sync_poses();
}
