#include "src/farm_items.h"
#include "src/mowstead.h"

void StackCore::_bind_methods() {
    ClassDB::bind_method(D_METHOD("count"), &StackCore::count);
    ClassDB::bind_method(D_METHOD("total_cap"), &StackCore::total_cap);
    ClassDB::bind_method(D_METHOD("is_full"), &StackCore::is_full);
    ClassDB::bind_method(D_METHOD("space"), &StackCore::space);
    ClassDB::bind_method(D_METHOD("count_kind", "k"), &StackCore::count_kind);
    ClassDB::bind_method(D_METHOD("has_kind", "k"), &StackCore::has_kind);
    ClassDB::bind_method(D_METHOD("set_side", "x"), &StackCore::set_side);
    ClassDB::bind_method(D_METHOD("cols"), &StackCore::cols);
    ClassDB::bind_method(D_METHOD("goods_count"), &StackCore::goods_count);
    ClassDB::bind_method(D_METHOD("top_global"), &StackCore::top_global);
    ClassDB::bind_method(D_METHOD("top_height"), &StackCore::top_height);
    ClassDB::bind_method(D_METHOD("add", "it"), &StackCore::add);
    ClassDB::bind_method(D_METHOD("take", "k"), &StackCore::take, DEFVAL(""));
    BIND_FIELD(StackCore, Variant::ARRAY, items);
    BIND_FIELD(StackCore, Variant::INT, capacity);
    ClassDB::bind_method(D_METHOD("set_helper", "v"), &StackCore::set_helper);
    ClassDB::bind_method(D_METHOD("get_helper"), &StackCore::get_helper);
    ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "helper", PROPERTY_HINT_NODE_TYPE, "Node3D"), "set_helper",
                 "get_helper");
    ClassDB::bind_method(D_METHOD("set_cart", "v"), &StackCore::set_cart);
    ClassDB::bind_method(D_METHOD("get_cart"), &StackCore::get_cart);
    ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "cart", PROPERTY_HINT_NODE_TYPE, "Node3D"), "set_cart", "get_cart");
    BIND_FIELD(StackCore, Variant::INT, cart_cap);
    BIND_FIELD(StackCore, Variant::VECTOR2I, cart_grid);
    BIND_FIELD(StackCore, Variant::INT, max_cols);
    BIND_FIELD(StackCore, Variant::VECTOR3, base);
    ClassDB::bind_method(D_METHOD("get_sway"), &StackCore::get_sway);
    ADD_PROPERTY(PropertyInfo(Variant::VECTOR3, "sway"), "", "get_sway");
}

static const StringName &ropes_name() {
    static const StringName name("_ropes");
    return name;
}

int StackCore::total_cap() const {
    if (!helper_node()) return capacity;
    return 2 * capacity + (cart_node() ? cart_cap : 0);
}

int StackCore::count_kind(const String &k) const {
    int n = 0;
    for (int64_t i = 0; i < items.size(); i++) n += item_at(items, i)->kind == k;
    return n;
}

bool StackCore::has_kind(const String &k) const {
    for (int64_t i = 0; i < items.size(); i++)
        if (item_at(items, i)->kind == k) return true;
    return false;
}

void StackCore::set_side(float x) {
    if (Math::is_equal_approx(base.x, x)) return;
    base.x = x;
    layout_xf = Transform3D(); // the next frame sees a change
}

int StackCore::cols() const { return std::min(max_cols, capacity < 15 ? 1 : capacity < 27 ? 2 : 3); }

int StackCore::goods_count() const {
    int n = 0;
    for (int64_t i = 0; i < items.size(); i++) n += !item_at(items, i)->animal;
    return n;
}

void StackCore::goods(std::vector<ItemCore *> &list) const {
    for (int64_t i = 0; i < items.size(); i++)
        if (ItemCore *it = item_at(items, i); !it->animal) list.push_back(it);
}

float StackCore::top_height() const {
    if (max_cols <= 0) return 0;
    int columns = cols();
    int most = show_max > 0 ? std::min(capacity, show_max) : capacity;
    float heights[3] = {};
    int g = 0;
    for (int64_t i = 0; i < items.size() && g < most; i++)
        if (ItemCore *it = item_at(items, i); !it->animal) heights[g++ % columns] += it->height;
    return std::max(heights[0], std::max(heights[1], heights[2]));
}

Vector3 StackCore::top_global() const {
    return get_global_transform().xform(Vector3(base.x, base.y + top_height(), base.z));
}

void StackCore::add(ItemCore *it) {
    Vector3 origin = get_global_position();
    Vector2 ground(origin.x, origin.z);
    load_area = items.is_empty() ? Rect2(ground, Vector2()) : load_area.expand(ground);
    items.append(it);
    if (!is_processing()) {
        set_process(true);
        last_origin = origin; // no jump in speed after a rest
    }
    int n = goods_count();
    if (it->animal) {
        layout_count = -1;
        it->fly_to(herd_slot(count() - n - 1, herd_small()), 0.25f);
        return;
    }
    if (n > capacity && helper_node()) {
        place_overflow(it, n);
        return;
    }
    it->hide_on_rest = show_max > 0 && n > show_max; // lands on the last shown slot
    _count_sign();
    int slot = (show_max > 0 ? std::min(n, show_max) : n) - 1;
    int columns = cols(), column = slot % columns;
    float height = 0;
    int g = 0;
    for (int64_t i = 0; i < items.size() && g < slot; i++)
        if (ItemCore *below = item_at(items, i); !below->animal && g++ % columns == column) height += below->height;
    it->fly_to(get_global_transform().xform(
                   Vector3((float(column) - float(columns - 1) * 0.5f) * 0.62f + base.x, base.y + height, base.z)),
               0.25f);
}

ItemCore *StackCore::take(const String &k) {
    for (int64_t i = items.size() - 1; i >= 0; i--) {
        ItemCore *it = item_at(items, i);
        if (!k.is_empty() && it->kind != k) continue;
        items.remove_at(i);
        it->hide_on_rest = false;
        if (!it->is_visible()) {
            it->set_global_position(it->animal ? get_global_position() : top_global());
            it->set_visible(true);
        }
        _count_sign();
        return it;
    }
    return nullptr;
}

void StackCore::show_again(ItemCore *it) const {
    it->set_global_position(top_global());
    it->set_visible(true);
}

// Out of view a load stays behind. It jumps to its carrier before anybody sees it hang in the air.
void StackCore::fetch_load(const Vector3 &to) {
    for (int64_t i = 0; i < items.size(); i++) item_at(items, i)->place(to);
    call(ropes_name(), 0);
    load_area = Rect2(to.x, to.z, 0, 0);
}

void StackCore::_process(double delta) {
    float dt = float(delta);
    if (items.is_empty()) {
        call(ropes_name(), 0);
        sway = Vector3();
        smooth_vel = Vector3();
        set_process(false);
        return;
    }
    Transform3D xf = get_global_transform();
    if (!Mowstead::seen(xf.origin, 8)) {
        if (Mowstead::view.grow(8).intersects(load_area)) fetch_load(xf.origin);
        layout_xf = Transform3D(); // laid out in full when it comes back
        last_origin = xf.origin;
        return;
    }
    load_area = Rect2(xf.origin.x, xf.origin.z, 0, 0);
    if (dt > 0) smooth_vel += ((xf.origin - last_origin) / dt - smooth_vel) * (1 - std::exp(-8 * dt));
    last_origin = xf.origin;
    sway += (smooth_vel * -0.035f - sway) * (1 - std::exp(-6 * dt));

    int goods_n = goods_count();
    bool overflow = goods_n > capacity && helper_node();
    bool still = xf.is_equal_approx(layout_xf) && sway.length_squared() < 0.0001f;
    bool changed = !still || layout_count != count() || overflow;
    layout_xf = xf;
    layout_count = count();
    if (goods_n < count())
        lead_herd();
    else if (!changed && !item_at(items, items.size() - 1)->is_flying())
        return;
    layout(overflow);
}

void StackCore::layout(bool overflow) {
    const Transform3D &xf = layout_xf;
    float yaw = get_global_rotation().y;
    int columns = cols();
    float heights[3] = {};

    Transform3D far_xf; // of whoever carries the rest
    float far_yaw = 0;
    bool on_cart = false;
    int cells = 4, far_shown = 8;
    std::vector<float> far_heights;
    if (overflow) {
        Node3D *carrier = helper_node();
        if (Node3D *bed = cart_node()) {
            on_cart = true;
            carrier = bed;
            cells = cart_grid.x * cart_grid.y;
        }
        far_xf = carrier->get_global_transform();
        far_yaw = carrier->get_global_rotation().y;
        far_shown = extra_show();
        far_heights.assign(size_t(cells), 0);
    }

    int g = 0;
    for (int64_t i = 0; i < items.size(); i++) {
        ItemCore *it = item_at(items, i);
        if (it->animal) continue;
        bool far = overflow && g >= capacity;
        int place = far ? g - capacity : g;
        g++;
        if (show_max > 0) {
            if (place >= (far ? far_shown : show_max)) {
                if (it->is_visible() && !it->is_flying()) it->set_visible(false);
                continue;
            }
            if (!it->is_visible()) show_again(it);
        }
        if (far) {
            int cell = place % cells;
            float &height = far_heights[size_t(cell)];
            Vector3 local = on_cart ? cart_local(cell, height)
                                    : Vector3(cell % 2 ? 0.31f : -0.31f, height, cell < 2 ? -0.3f : 0.3f);
            height += it->height;
            it->set_target(far_xf.xform(local));
            it->set_target_yaw(far_yaw);
            it->follow_speed = 26;
            continue;
        }
        int column = place % columns, row = place / columns;
        float r = float(row) * 0.125f; // bends like a whip: the square of the height
        Vector3 slot((float(column) - float(columns - 1) * 0.5f) * 0.62f + base.x, base.y + heights[column], base.z);
        heights[column] += it->height;
        it->set_target(xf.xform(slot) + Vector3(sway.x, 0, sway.z) * (0.6f * r * r));
        it->set_target_yaw(yaw);
        it->follow_speed = 30 - std::min(0.8f * float(row), 18.0f);
    }
}
