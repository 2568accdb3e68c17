#pragma once

#include "src/farm_items.h"

// The one node of a farm that draws all its goods. At the end of each frame it also updates the people's poses.
// Source: goods/item_batch.cpp.
class ItemBatch : public ItemBatchCore {
    GDCLASS(ItemBatch, ItemBatchCore)

public:
    static ItemBatch *inst;
    static Vector2i counts(); // items drawn, and batches that hold any

    void _enter_tree() override;
    void _exit_tree() override;
    void _process(double delta) override;

protected:
    static void _bind_methods() {}
};
