#include "src/farm_items.h"
#include "src/mowstead.h"

ItemBatchCore *ItemBatchCore::inst = nullptr;
std::vector<ItemCore *> ItemBatchCore::awake;
float ItemBatchCore::z_min = 0;
float ItemBatchCore::z_max = 0;

constexpr int BAND = 12;          // width of a band along x, in metres
constexpr float FARTHEST = 2000;  // metres from the farm's origin: beyond every shared map
constexpr int BANDS_A_ROW = 1000; // more bands than fit between -FARTHEST and FARTHEST
constexpr int FIRST_ROOM = 32;    // instances of a new batch; it doubles when full
constexpr int AFTER_CARRIERS = 1; // process priority: goods reach their new place in the same frame as their carrier

void ItemBatchCore::_bind_methods() {
    ClassDB::bind_static_method("ItemBatchCore", D_METHOD("add_self", "it"), &ItemBatchCore::add);
    ClassDB::bind_static_method("ItemBatchCore", D_METHOD("configure", "zmin", "zmax"), &ItemBatchCore::configure);
    ClassDB::bind_method(D_METHOD("push"), &ItemBatchCore::push);
    ClassDB::bind_method(D_METHOD("stats"), &ItemBatchCore::stats);
    ClassDB::bind_method(D_METHOD("set_mat", "m"), &ItemBatchCore::set_mat);
    ClassDB::bind_method(D_METHOD("get_mat"), &ItemBatchCore::get_mat);
    ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "mat", PROPERTY_HINT_RESOURCE_TYPE, "Material"), "set_mat", "get_mat");
}

template <class F> static void for_each_batch(const ItemBatchCore &batches, const F &f) {
    for (auto &mesh : batches.resting)
        for (auto &band : mesh.second) f(band.second);
    for (auto &mesh : batches.moving) f(mesh.second);
}

ItemBatchCore::~ItemBatchCore() {
    Mowstead::release_poses(); // the posed people belong to this world, which is being freed
    for_each_batch(*this, [](Batch *batch) {
        for (ItemCore *item : batch->items) item->batch = nullptr;
        delete batch;
    });
}

void ItemBatchCore::_notification(int what) {
    if (what == NOTIFICATION_ENTER_TREE) {
        inst = this;
        set_process_priority(AFTER_CARRIERS);
    } else if (what == NOTIFICATION_EXIT_TREE && inst == this) {
        inst = nullptr;
    }
}

static float row_start() { return ItemBatchCore::z_min - 6; }
static float row_depth() { return ItemBatchCore::z_max - ItemBatchCore::z_min + 26; }

void ItemBatchCore::configure(float zmin, float zmax) {
    z_min = zmin;
    z_max = zmax;
}

ItemBatchCore::Batch *ItemBatchCore::make(const Ref<Mesh> &mesh, const AABB &bounds) {
    Batch *batch = new Batch;
    batch->mm.instantiate();
    batch->mm->set_transform_format(MultiMesh::TRANSFORM_3D);
    batch->mm->set_mesh(mesh);
    batch->mm->set_instance_count(FIRST_ROOM);
    batch->mm->set_visible_instance_count(0);
    batch->node = memnew(MultiMeshInstance3D);
    batch->node->set_multimesh(batch->mm);
    batch->node->set_material_override(mat);
    batch->node->set_cast_shadows_setting(GeometryInstance3D::SHADOW_CASTING_SETTING_OFF);
    batch->node->set_custom_aabb(bounds);
    batch->node->set_visible(false);
    add_child(batch->node);
    return batch;
}

static void draw_in_place(ItemBatchCore::Batch &batch, size_t index) {
    batch.mm->set_instance_transform(int(index), batch.items[index]->get_global_transform());
}

static void append(ItemBatchCore::Batch &batch, ItemCore *item) {
    const size_t count = batch.items.size();
    const bool full = int(count) >= batch.mm->get_instance_count();
    // Changing the count clears all instances, so all items are then drawn again.
    if (full) batch.mm->set_instance_count(batch.mm->get_instance_count() * 2);
    item->batch = &batch;
    item->batch_index = int32_t(count);
    batch.items.push_back(item);
    for (size_t i = full ? 0 : count; i <= count; i++) draw_in_place(batch, i);
    batch.mm->set_visible_instance_count(int(count) + 1);
    if (count == 0) batch.node->set_visible(true);
}

// Both boxes are generous, so that a batch never has to be measured again: resting goods get their band and a margin,
// moving ones the whole ground. A farm lies in one row of bands; only a shared map has rows in front of and behind it.
static AABB band_bounds(int32_t band, int32_t row) {
    return AABB(Vector3(float(BAND * band) - 3, -1, row_start() + float(row) * row_depth()),
                Vector3(BAND + 6, 24, row_depth()));
}

static AABB ground_bounds() { return AABB(Vector3(-FARTHEST, -5, -FARTHEST), Vector3(2 * FARTHEST, 60, 2 * FARTHEST)); }

static bool is_drawn_by_batches(const ItemCore *item) {
    return ItemBatchCore::inst && !item->rig_on && !item->mesh_node && item->is_inside_tree() &&
           item->is_visible_in_tree();
}

void ItemBatchCore::add(ItemCore *item) {
    if (item->is_batched() || !is_drawn_by_batches(item)) return;
    remove(item);
    const Vector3 at = item->get_global_position();
    const int32_t band = int32_t(std::floor(at.x / BAND)),
                  row = int32_t(std::floor((at.z - row_start()) / row_depth()));
    Batch *&batch = inst->resting[item->mesh->get_instance_id()][row * BANDS_A_ROW + band];
    if (!batch) batch = inst->make(item->mesh, band_bounds(band, row));
    append(*batch, item);
}

void ItemBatchCore::add_moving(ItemCore *item) {
    if (item->batch || !is_drawn_by_batches(item)) return;
    Batch *&batch = inst->moving[item->mesh->get_instance_id()];
    if (!batch) batch = inst->make(item->mesh, ground_bounds());
    append(*batch, item);
}

void ItemBatchCore::remove(ItemCore *item) {
    if (!item->batch) return;
    Batch &batch = *std::exchange(item->batch, nullptr);
    // The last item fills the gap. It is drawn in its new place at once, as this frame's push() may already be over.
    ItemCore *last = batch.items.back();
    batch.items.pop_back();
    if (last != item) {
        batch.items[size_t(item->batch_index)] = last;
        last->batch_index = item->batch_index;
        draw_in_place(batch, size_t(item->batch_index));
    }
    batch.mm->set_visible_instance_count(int(batch.items.size()));
    if (batch.items.empty()) batch.node->set_visible(false);
}

void ItemBatchCore::_process(double delta) {
    StackCore::follow_carriers(float(delta));
    for (size_t i = awake.size(); i-- > 0;) awake[i]->move(float(delta)); // one that comes to rest leaves the list
    push();
}

void ItemBatchCore::push() {
    for (auto &entry : moving) {
        Batch &batch = *entry.second;
        for (size_t i = 0; i < batch.items.size(); i++) draw_in_place(batch, i);
    }
}

Vector2i ItemBatchCore::stats() const {
    Vector2i sum; // goods, batches in use
    for_each_batch(
        *this, [&sum](const Batch *batch) { sum += Vector2i(int(batch->items.size()), batch->items.empty() ? 0 : 1); });
    return sum;
}
