#include "src/farm_items.h"

void CashCore::_bind_methods() {
    ClassDB::bind_static_method("CashCore", D_METHOD("near", "tiles", "p", "reach"), &CashCore::near);
    BIND_FIELD(CashCore, Variant::ARRAY, bills);
}

Array CashCore::near(const Array &tiles, const Vector3 &p, float reach) {
    Array found;
    for (const Variant &entry : tiles) {
        CashCore *tile = Object::cast_to<CashCore>(entry);
        if (!tile || tile->bills.is_empty()) continue;
        Vector3 way = p - tile->get_global_position();
        if (std::sqrt(way.x * way.x + way.z * way.z) <= reach) found.append(entry);
    }
    return found;
}

void MoneyCore::_bind_methods() {
    BIND_FIELD(MoneyCore, Variant::ARRAY, items);
    BIND_FIELD(MoneyCore, Variant::VECTOR3, base);
    BIND_FIELD(MoneyCore, Variant::FLOAT, tier_h);
}

// Two items wide; the higher, the more it trails behind its carrier.
void MoneyCore::_process(double delta) {
    float dt = float(delta);
    Transform3D xf = get_global_transform();
    if (dt > 0) vel += ((xf.origin - last) / dt - vel) * (1 - std::exp(-8 * dt));
    last = xf.origin;
    sway += (vel * -0.03f - sway) * (1 - std::exp(-6 * dt));
    if (items.is_empty()) return;
    float yaw = get_global_rotation().y + 1.5707964f;
    for (int i = 0, n = int(items.size()); i < n; i++) {
        ItemCore *it = item_at(items, i);
        int row = i / 2, column = i % 2;
        float h = float(row) / 20;
        it->set_target(xf.xform(Vector3(base.x - 0.17f + 0.34f * float(column), base.y + tier_h * float(row), base.z)) +
                       Vector3(sway.x, 0, sway.z) * (0.6f * h * h));
        it->target_yaw = yaw;
        it->follow_speed = 30 - std::min(0.5f * float(i), 18.0f);
    }
}
