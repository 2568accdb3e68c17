#include "src/core_math.h"
#include "src/farm_items.h"

constexpr float FOLLOW_PER_S = 25;

void PileCore::_bind_methods() {
    ClassDB::bind_method(D_METHOD("count"), &PileCore::count);
    ClassDB::bind_method(D_METHOD("is_full"), &PileCore::is_full);
    ClassDB::bind_method(D_METHOD("count_kind", "k"), &PileCore::count_kind);
    ClassDB::bind_method(D_METHOD("recount"), &PileCore::recount);
    ClassDB::bind_method(D_METHOD("slot_global", "i"), &PileCore::slot_global);
    ClassDB::bind_method(D_METHOD("add", "it", "dur"), &PileCore::add, DEFVAL(0.3f));
    ClassDB::bind_method(D_METHOD("take", "k"), &PileCore::take, DEFVAL(""));
    ClassDB::bind_method(D_METHOD("drop", "k", "n"), &PileCore::drop);
    ClassDB::bind_method(D_METHOD("_reflow"), &PileCore::reflow);
    BIND_FIELD(PileCore, Variant::ARRAY, items);
    BIND_FIELD(PileCore, Variant::INT, cols);
    BIND_FIELD(PileCore, Variant::INT, rows);
    BIND_FIELD(PileCore, Variant::VECTOR2, spacing);
    BIND_FIELD(PileCore, Variant::FLOAT, layer_h);
    BIND_FIELD(PileCore, Variant::INT, max_items);
    BIND_FIELD(PileCore, Variant::BOOL, flat);
}

int &PileCore::counter(const String &kind) {
    for (KindCount &count : counts)
        if (count.kind == kind) return count.n;
    counts.push_back({kind, 0});
    return counts.back().n;
}

int PileCore::count_kind(const String &k) const {
    for (const KindCount &count : counts)
        if (count.kind == k) return count.n;
    return 0;
}

void PileCore::recount() {
    counts.clear();
    for (const ItemCore *it : items) counter(it->kind)++;
}

Vector3 PileCore::slot(int i) const {
    if (show_max > 0 && i >= show_max) i = show_max - 1; // goods beyond `show_max` share the last visible slot
    int per = cols * rows;
    int layer = flat ? 0 : i / per;
    int r = i % per;
    return Vector3(from_middle(r % cols, cols) * spacing.x, float(layer) * layer_h,
                   from_middle(r / cols, rows) * spacing.y);
}

Vector3 PileCore::slot_global(int i) const { return get_global_transform().xform(slot(i)); }

void PileCore::add(ItemCore *it, float dur) {
    int n = count();
    items.push_back(it);
    counter(it->kind)++;
    it->set_target_yaw(get_global_rotation().y);
    it->fly_to(slot_global(n), dur);
    it->follow_speed = FOLLOW_PER_S;
    it->hide_on_rest = show_max > 0 && n >= show_max;
    _count_sign();
}

ItemCore *PileCore::take(const String &k) {
    for (size_t i = items.size(); i-- > 0;) {
        ItemCore *it = items[i];
        if (!k.is_empty() && it->kind != k) continue;
        items.erase(items.begin() + ptrdiff_t(i));
        counter(it->kind)--;
        it->home = this;
        it->hide_on_rest = false;
        if (!it->is_visible()) it->set_visible(true);
        reflow();
        return it;
    }
    return nullptr;
}

void PileCore::drop(const String &k, int n) {
    for (size_t i = items.size(); i-- > 0 && n > 0;) {
        ItemCore *it = items[i];
        if (it->kind != k) continue;
        it->queue_free();
        items.erase(items.begin() + ptrdiff_t(i));
        counter(k)--;
        n--;
    }
    reflow();
}

// Goods that already rest in their slot are not woken.
void PileCore::reflow() {
    int shown = show_max > 0 ? std::min(count(), show_max) : count();
    const Transform3D xf = get_global_transform();
    for (int i = 0; i < shown; i++) {
        ItemCore *it = items[size_t(i)];
        it->hide_on_rest = false;
        if (!it->is_visible()) it->set_visible(true);
        it->set_target(xf.xform(slot(i)));
    }
    _count_sign();
}

std::vector<UnderWay> Carrier::taken(const Goods &goods) {
    std::vector<UnderWay> loads;
    for (const ItemCore *it : goods) {
        if (!loads.empty() && loads.back().home == it->home && loads.back().kind == it->kind)
            loads.back().n++;
        else
            loads.push_back({it->home, it->kind, 1});
    }
    return loads;
}
