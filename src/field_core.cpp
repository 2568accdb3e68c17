#include "src/farm_fields.h"
#include "src/mowstead.h"
#include "src/water_tank.h"

#include <godot_cpp/variant/utility_functions.hpp>

float FieldCore::weather_mult = 1;

constexpr double STRAY_M = 0.07, MOST_TILT = 0.15, SMALLEST = 0.88, LARGEST = 1.12; // random shift, tilt and size
constexpr double REGROW_LEAST_S = 9, REGROW_MOST_S = 15;
constexpr float GROW_IN_PER_S = 3, GROW_IN_OVERSHOOT = 0.25f;
constexpr float UNSEEN_SIZE = 0.001f; // scale of a harvested plant
constexpr int SEARCH_TRIES = 24;
constexpr double WANDER_M = 2; // if no try finds a plant, random_alive() picks a random point up to this far away

void FieldCore::_bind_methods() {
    ClassDB::bind_method(D_METHOD("core_build", "mm", "r", "tilt", "y_off"), &FieldCore::core_build);
    ClassDB::bind_method(D_METHOD("regrowing"), &FieldCore::regrowing);
    ClassDB::bind_method(D_METHOD("alive_ratio"), &FieldCore::alive_ratio);
    ClassDB::bind_method(D_METHOD("contains", "p", "margin"), &FieldCore::contains, DEFVAL(0.0f));
    ClassDB::bind_method(D_METHOD("collect_at", "p", "radius", "max_cells"), &FieldCore::collect_at, DEFVAL(9999));
    ClassDB::bind_method(D_METHOD("random_alive", "near", "within"), &FieldCore::random_alive,
                         DEFVAL(Vector3(INFINITY, INFINITY, INFINITY)), DEFVAL(3.0f));
    ClassDB::bind_static_method("FieldCore", D_METHOD("set_weather_mult", "v"), &FieldCore::set_weather_mult);
    ClassDB::bind_static_method("FieldCore", D_METHOD("get_weather_mult"), &FieldCore::get_weather_mult);
    ClassDB::bind_method(D_METHOD("get_rect"), &FieldCore::get_rect);
    ClassDB::bind_method(D_METHOD("get_nx"), &FieldCore::get_nx);
    ClassDB::bind_method(D_METHOD("get_nz"), &FieldCore::get_nz);
    ADD_PROPERTY(PropertyInfo(Variant::RECT2, "rect"), "", "get_rect");
    ADD_PROPERTY(PropertyInfo(Variant::INT, "nx"), "", "get_nx");
    ADD_PROPERTY(PropertyInfo(Variant::INT, "nz"), "", "get_nz");
    BIND_FIELD(FieldCore, Variant::FLOAT, grow_mult);
}

static float draw(double from, double to) { return float(UtilityFunctions::randf_range(from, to)); }

void FieldCore::core_build(const Ref<MultiMesh> &mm, const Rect2 &r, bool tilt, float y_off) {
    multimesh = mm;
    rect = r;
    nx = std::max(0, int(r.size.x / CELL));
    nz = std::max(0, int(r.size.y / CELL));
    size_t n = size_t(nx) * size_t(nz);
    mm->set_instance_count(int(n));
    cell_xf.clear();
    cell_xf.reserve(n);
    float x0 = r.position.x + (r.size.x - float(nx - 1) * CELL) / 2;
    float z0 = r.position.y + (r.size.y - float(nz - 1) * CELL) / 2;
    for (int j = 0; j < nz; j++) {
        for (int i = 0; i < nx; i++) {
            float dx = draw(-STRAY_M, STRAY_M);
            float dz = draw(-STRAY_M, STRAY_M);
            Basis basis(Vector3(0, 1, 0), draw(0, Math::TAU));
            if (tilt) basis = basis * Basis(Vector3(1, 0, 0), draw(-MOST_TILT, MOST_TILT));
            float s = draw(SMALLEST, LARGEST);
            Vector3 origin(x0 + CELL * float(i) + dx, y_off, z0 + CELL * float(j) + dz);
            cell_xf.emplace_back(basis.scaled(Vector3(s, s, s)), origin);
            mm->set_instance_transform(int(cell_xf.size()) - 1, cell_xf.back());
        }
    }
    alive.assign(n, 1);
    regrow_t.assign(n, 0);
    grow_k.assign(n, 1);
    growing.clear();
    alive_n = int(n);
    Mowstead::slow_add_native(this,
                              [](Node *node, double elapsed) { static_cast<FieldCore *>(node)->tick(float(elapsed)); });
}

float FieldCore::alive_ratio() const { return float(alive_n) / float(std::max(1, nx * nz)); }

bool FieldCore::contains(const Vector3 &p, float margin) const {
    return p.x >= rect.position.x - margin && p.x <= rect.position.x + rect.size.x + margin &&
           p.z >= rect.position.y - margin && p.z <= rect.position.y + rect.size.y + margin;
}

void FieldCore::tick(float dt) {
    if (tank_is_dry(this)) return;
    int n = nx * nz;
    // Each call lets only a quarter of the cells grow, but for four times as long.
    quarter = (quarter + 1) % 4;
    int share = std::max(1, (n + 3) / 4);
    float growth = 4 * dt * grow_mult * weather_mult;
    for (int i = quarter * share, end = std::min(n, i + share); i < end; i++) {
        size_t cell = size_t(i);
        if (alive[cell]) continue;
        regrow_t[cell] -= growth;
        if (regrow_t[cell] > 0) continue;
        alive[cell] = 1;
        alive_n++;
        grow_k[cell] = 0;
        growing.push_back(i);
    }

    size_t kept = 0;
    for (int i : growing) {
        size_t cell = size_t(i);
        if (!alive[cell]) continue; // harvested meanwhile
        float k = grow_k[cell] = std::min(1.0f, grow_k[cell] + GROW_IN_PER_S * dt);
        float size = k < 1 ? k * (1 + GROW_IN_OVERSHOOT * std::sin(float(Math::PI) * k)) : 1;
        size = std::max(UNSEEN_SIZE, size);
        const Transform3D &full = cell_xf[cell];
        multimesh->set_instance_transform(i, Transform3D(full.basis * size, full.origin));
        if (k < 1) growing[kept++] = i;
    }
    growing.resize(kept);
}

int FieldCore::collect_at(const Vector3 &p, float radius, int max_cells) {
    if (cell_xf.empty() || !contains(p, radius)) return 0;
    Vector3 first = cell_xf[0].origin;
    auto lower = [&](float offset, int n) { return Math::clamp(int((offset - radius) / CELL), 0, n - 1); };
    auto upper = [&](float offset, int n) { return Math::clamp(int((offset + radius) / CELL) + 1, 0, n - 1); };
    int i0 = lower(p.x - first.x, nx), i1 = upper(p.x - first.x, nx);
    int j0 = lower(p.z - first.z, nz), j1 = upper(p.z - first.z, nz);
    int taken = 0;
    for (int j = j0; j <= j1; j++) {
        for (int i = i0; i <= i1; i++) {
            if (taken >= max_cells) return taken;
            size_t cell = size_t(j * nx + i);
            const Vector3 &origin = cell_xf[cell].origin;
            if (!alive[cell] || ground_length(origin - p) > radius) continue;
            alive[cell] = 0;
            alive_n--;
            regrow_t[cell] = draw(REGROW_LEAST_S, REGROW_MOST_S);
            multimesh->set_instance_transform(int(cell), Transform3D(Basis() * UNSEEN_SIZE, origin));
            taken++;
        }
    }
    return taken;
}

Vector3 FieldCore::random_alive(const Vector3 &near, float within) const {
    bool any = std::isinf(near.x);
    for (int attempt = 0; attempt < SEARCH_TRIES && !cell_xf.empty(); attempt++) {
        size_t cell = size_t(UtilityFunctions::randi_range(0, int64_t(cell_xf.size()) - 1));
        if (!alive[cell]) continue;
        const Vector3 &origin = cell_xf[cell].origin;
        if (any || ground_length(origin - near) < within) return Vector3(origin.x, 0, origin.z);
    }
    if (any) return Vector3(rect.get_center().x, 0, rect.get_center().y);
    float dx = draw(-WANDER_M, WANDER_M);
    float dz = draw(-WANDER_M, WANDER_M);
    return Vector3(Math::clamp(near.x + dx, rect.position.x, rect.position.x + rect.size.x), 0,
                   Math::clamp(near.z + dz, rect.position.y, rect.position.y + rect.size.y));
}
