// What a carrier takes along outside its own columns: goods on a helper's back or a cart, and animals on ropes.

#include "src/core_math.h"
#include "src/farm_items.h"

constexpr int HELPER_CELLS = 4, MOST_SHOWN_ON_HELPER = 8, MOST_SHOWN_ON_CART = 12;
constexpr float HELPER_HALF_WIDTH_M = 0.31f, HELPER_HALF_LENGTH_M = 0.3f, CART_CELL_M = 0.46f;
constexpr float OVERFLOW_FLIGHT_S = 0.3f, OVERFLOW_FOLLOW_PER_S = 80;

// A herd walks in rows behind its leader, every second one a little to the side.
struct HerdRows {
    int abreast;
    float first_m, row_gap_m, column_gap_m;
};
constexpr HerdRows SMALL_ANIMALS = {4, 0.7f, 0.38f, 0.34f}, CALVES = {3, 0.95f, 0.78f, 0.62f};
constexpr float ROW_SHIFT = 0.3f; // how far every second row is shifted, as a share of `column_gap_m`
static const Vector3 ROPE_HAND(0.28f, 0.85f, 0.1f), ROPE_NECK(-0.3f, 0.36f, 0);

Node3D *StackCore::helper_node() const {
    return helper ? Object::cast_to<Node3D>(ObjectDB::get_instance(helper)) : nullptr;
}

Node3D *StackCore::cart_node() const { return cart ? Object::cast_to<Node3D>(ObjectDB::get_instance(cart)) : nullptr; }

int StackCore::overflow_cells(bool on_cart) const { return on_cart ? cart_grid.x * cart_grid.y : HELPER_CELLS; }

int StackCore::extra_show() const {
    return cart_node() ? std::min(overflow_cells(true), MOST_SHOWN_ON_CART) : MOST_SHOWN_ON_HELPER;
}

Vector3 StackCore::overflow_slot(bool on_cart, int cell, float height) const {
    if (on_cart)
        return Vector3(from_middle(cell % cart_grid.x, cart_grid.x) * CART_CELL_M, height,
                       from_middle(cell / cart_grid.x, cart_grid.y) * CART_CELL_M);
    return Vector3(cell % 2 ? HELPER_HALF_WIDTH_M : -HELPER_HALF_WIDTH_M, height,
                   cell < 2 ? -HELPER_HALF_LENGTH_M : HELPER_HALF_LENGTH_M);
}

Vector3 StackCore::helper_slot(const Goods &goods, int j) const {
    Node3D *bed = cart_node();
    const int cells = overflow_cells(bed), cell = j % cells;
    float height = 0;
    for (int k = cell; k < j; k += cells) height += goods[size_t(capacity + k)]->height;
    return (bed ? bed : helper_node())->get_global_transform().xform(overflow_slot(bed, cell, height));
}

void StackCore::layout_overflow() {
    Node3D *bed = cart_node(), *carrier = bed ? bed : helper_node();
    const Transform3D xf = carrier->get_global_transform();
    const float yaw = carrier->get_global_rotation().y;
    const int cells = overflow_cells(bed), shown = extra_show();
    std::vector<float> heights(size_t(cells), 0);
    int next = -capacity; // the first `capacity` goods are in the carrier's own columns
    for (ItemCore *it : items) {
        if (it->animal) continue;
        const int place = next++;
        if (place < 0 || !show_if_within(it, place, shown)) continue;
        float &height = heights[size_t(place % cells)];
        it->set_target(xf.xform(overflow_slot(bed, place % cells, height)));
        it->set_target_yaw(yaw);
        it->follow_speed = OVERFLOW_FOLLOW_PER_S;
        height += it->height;
    }
}

void StackCore::place_overflow(ItemCore *it, int n) {
    int j = n - capacity - 1;
    it->hide_on_rest = false;
    if (show_max > 0) {
        int shown = extra_show();
        it->hide_on_rest = j >= shown;
        j = std::min(j, shown - 1);
    }
    Goods list;
    goods(list);
    it->fly_to(helper_slot(list, j), OVERFLOW_FLIGHT_S);
}

bool StackCore::herd_small() const { return !has_kind("calf"); }

Vector3 StackCore::herd_slot(int i, bool small) const {
    const HerdRows &rows = small ? SMALL_ANIMALS : CALVES;
    const int row = i / rows.abreast, column = i % rows.abreast;
    const float back = float(row) * rows.row_gap_m + rows.first_m;
    const float side = (from_middle(column, rows.abreast) + (row % 2 ? ROW_SHIFT : 0)) * rows.column_gap_m;
    Transform3D xf = get_global_transform();
    Vector3 x = xf.basis.get_column(0), z = xf.basis.get_column(2);
    return xf.origin + Vector3(x.x, 0, x.z).normalized() * side + Vector3(z.x, 0, z.z).normalized() * back;
}

void StackCore::lead_herd() {
    static const StringName rope("_rope"), ropes("_ropes");
    bool small = herd_small();
    float yaw = get_global_rotation().y - float(Math::PI / 2);
    Vector3 hand = get_global_transform().xform(ROPE_HAND);
    int animals = 0, roped = 0;
    for (ItemCore *it : items) {
        if (!it->animal) continue;
        if (animals < herd_max) {
            Vector3 p = herd_slot(animals, small);
            if (!it->is_visible()) {
                it->set_global_position(p);
                it->set_visible(true);
            }
            it->set_target(p);
            it->set_target_yaw(yaw);
            if (it->kind == "calf") call(rope, roped++, hand, it->get_global_transform().xform(ROPE_NECK));
        } else if (it->is_visible()) {
            it->set_visible(false);
        }
        animals++;
    }
    _herd_sign(animals);
    call(ropes, roped);
}
