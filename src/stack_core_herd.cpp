// What a carrier has besides its own columns: a helper's back, a cart, animals on ropes.

#include "src/farm_items.h"

Node3D *StackCore::helper_node() const {
    return helper ? Object::cast_to<Node3D>(ObjectDB::get_instance(helper)) : nullptr;
}

Node3D *StackCore::cart_node() const { return cart ? Object::cast_to<Node3D>(ObjectDB::get_instance(cart)) : nullptr; }

int StackCore::extra_show() const { return cart_node() ? std::min(cart_grid.x * cart_grid.y, 12) : 8; }

Vector3 StackCore::cart_local(int i, float h) const {
    return Vector3((float(i % cart_grid.x) - float(cart_grid.x - 1) * 0.5f) * 0.46f, h,
                   (float(i / cart_grid.x) - float(cart_grid.y - 1) * 0.5f) * 0.46f);
}

Vector3 StackCore::helper_slot(const std::vector<ItemCore *> &goods, int j) const {
    Node3D *bed = cart_node();
    int per = bed ? cart_grid.x * cart_grid.y : 4;
    int slot = j % per;
    float height = 0;
    for (int k = slot; k < j; k += per) height += goods[size_t(capacity + k)]->height;
    if (bed) return bed->get_global_transform().xform(cart_local(slot, height));
    return helper_node()->get_global_transform().xform(
        Vector3(slot % 2 ? 0.31f : -0.31f, height, slot < 2 ? -0.3f : 0.3f));
}

void StackCore::place_overflow(ItemCore *it, int n) {
    int j = n - capacity - 1;
    it->hide_on_rest = false;
    if (show_max > 0) {
        int shown = extra_show();
        it->hide_on_rest = j >= shown;
        j = std::min(j, shown - 1);
    }
    std::vector<ItemCore *> list;
    goods(list);
    it->fly_to(helper_slot(list, j), 0.3f);
    _count_sign();
}

bool StackCore::herd_small() const { return !has_kind("calf"); }

Vector3 StackCore::herd_slot(int i, bool small) const {
    int per = small ? 4 : 3;
    int row = i / per, column = i % per;
    float row_gap = small ? 0.38f : 0.78f, column_gap = small ? 0.34f : 0.62f, first = small ? 0.7f : 0.95f;
    float back = float(row) * row_gap + first;
    float side = (float(column) - float(per - 1) * 0.5f) * column_gap + (row % 2 ? 0.3f * column_gap : 0);
    Transform3D xf = get_global_transform();
    Vector3 x = xf.basis.get_column(0), z = xf.basis.get_column(2);
    return xf.origin + Vector3(x.x, 0, x.z).normalized() * side + Vector3(z.x, 0, z.z).normalized() * back;
}

void StackCore::lead_herd() {
    static const StringName rope("_rope"), ropes("_ropes");
    bool small = herd_small();
    float yaw = get_global_rotation().y - float(Math::PI / 2);
    Vector3 hand = get_global_transform().xform(Vector3(0.28f, 0.85f, 0.1f));
    int animals = 0, roped = 0;
    for (int64_t i = 0; i < items.size(); i++) {
        ItemCore *it = item_at(items, i);
        if (!it->animal) continue;
        if (animals < herd_max) {
            Vector3 p = herd_slot(animals, small);
            if (!it->is_visible()) {
                it->set_global_position(p);
                it->set_visible(true);
            }
            it->set_target(p);
            it->set_target_yaw(yaw);
            if (it->kind == "calf")
                call(rope, roped++, hand, it->get_global_transform().xform(Vector3(-0.3f, 0.36f, 0)));
        } else if (it->is_visible()) {
            it->set_visible(false);
        }
        animals++;
    }
    _herd_sign(animals);
    call(ropes, roped);
}
