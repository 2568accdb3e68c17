#include "src/mowstead.h"

#include <godot_cpp/classes/image.hpp>

Rect2 Mowstead::view = Rect2(-1000000, -1000000, 2000000, 2000000); // until a camera looks, everything counts as seen
std::vector<Mowstead::Slow> Mowstead::slow;
uint32_t Mowstead::slow_i = 0;
double Mowstead::slow_clock = 0;

void Mowstead::_bind_methods() {
    ClassDB::bind_static_method("Mowstead", D_METHOD("slow_add", "n"), &Mowstead::slow_add);
    ClassDB::bind_static_method("Mowstead", D_METHOD("square_at", "squares", "p"), &Mowstead::square_at);
    ClassDB::bind_static_method("Mowstead", D_METHOD("ground_tables", "noise"), &Mowstead::ground_tables);
    ClassDB::bind_static_method("Mowstead", D_METHOD("simplify", "arrays", "cells"), &Mowstead::simplify);
    ClassDB::bind_static_method("Mowstead", D_METHOD("slow_tick", "dt"), &Mowstead::slow_tick);
    ClassDB::bind_static_method("Mowstead", D_METHOD("set_view", "r"), &Mowstead::set_view);
    ClassDB::bind_static_method("Mowstead", D_METHOD("pose_add", "root", "body", "limbs", "mm"), &Mowstead::pose_add);
    ClassDB::bind_static_method("Mowstead", D_METHOD("sync_poses"), &Mowstead::sync_poses);
    ClassDB::bind_static_method("Mowstead", D_METHOD("animate_parts", "parts", "phase", "moving", "carrying"),
                                &Mowstead::animate_parts);
    ClassDB::bind_static_method("Mowstead", D_METHOD("push_moving", "mm", "owners"), &Mowstead::push_moving);
}

// ---- the slow list

void Mowstead::slow_add(Node *n) { slow_add_native(n, nullptr); }

void Mowstead::slow_add_native(Node *node, SlowTick tick) {
    node->set_process(false);
    slow.push_back({node->get_instance_id(), node, slow_clock, tick});
}

void Mowstead::slow_tick(float dt) {
    slow_clock += dt;
    for (size_t budget = (slow.size() + 3) / 4; budget > 0 && !slow.empty(); budget--) {
        if (slow_i >= slow.size()) slow_i = 0;
        if (!ObjectDB::get_instance(slow[slow_i].id)) {
            slow.erase(slow.begin() + slow_i);
            continue;
        }
        Slow record = slow[slow_i]; // a turn may register more nodes and move the list
        slow[slow_i++].last = slow_clock;
        double elapsed = slow_clock - record.last;
        if (elapsed <= 0 || !record.node->is_inside_tree() || !record.node->can_process()) continue;
        if (record.tick)
            record.tick(record.node, elapsed);
        else
            record.node->_process(elapsed);
    }
}

// ---- ground and meshes

int Mowstead::square_at(const PackedVector3Array &squares, const Vector3 &p) {
    const Vector3 *square = squares.ptr(); // (centre x, half side, centre z)
    for (int i = 0, n = int(squares.size()); i < n; i++)
        if (std::fabs(p.x - square[i].x) < square[i].y && std::fabs(p.z - square[i].z) < square[i].y) return i;
    return -1;
}

namespace {

constexpr int TILE = 128, GROUND = 1024; // bytes of noise and pixels a side

// A tile of noise, sampled smoothly `frequency` times across the ground's pixels, so that the edges join.
class NoiseLayer {
    struct Step {
        int near, far;
        float weight;
    };
    const float *noise;
    float frequency, offset_y;
    Step columns[GROUND];

    Step step(int pixel, float offset) const {
        float t = frequency * float(pixel) / GROUND + offset;
        float u = (t - std::floor(t)) * TILE - 0.5f;
        int i = int(std::floor(u));
        return {i & (TILE - 1), (i + 1) & (TILE - 1), u - float(i)};
    }

public:
    NoiseLayer(const float *noise, float frequency, float offset_x = 0, float offset_y = 0)
        : noise(noise), frequency(frequency), offset_y(offset_y) {
        for (int x = 0; x < GROUND; x++) columns[x] = step(x, offset_x);
    }
    void row(int y, float *out) const {
        Step v = step(y, offset_y);
        const float *top = noise + v.near * TILE, *bottom = noise + v.far * TILE;
        for (const Step &u : columns) {
            float upper = top[u.near] + (top[u.far] - top[u.near]) * u.weight;
            float lower = bottom[u.near] + (bottom[u.far] - bottom[u.near]) * u.weight;
            *out++ = upper + (lower - upper) * v.weight;
        }
    }
};

} // namespace

Array Mowstead::ground_tables(const PackedByteArray &noise) {
    ERR_FAIL_COND_V(noise.size() < TILE * TILE, Array());
    std::vector<float> tile(noise.ptr(), noise.ptr() + TILE * TILE);
    for (float &value : tile) value /= 255.0f;
    NoiseLayer layer3(tile.data(), 3), layer7(tile.data(), 7), layer9(tile.data(), 9);
    NoiseLayer layer2(tile.data(), 2, 17.0f / TILE, 3.0f / TILE); // moved, or both channels would look alike
    PackedByteArray broad, fine;
    broad.resize(GROUND * GROUND * 2);
    fine.resize(GROUND * GROUND);
    uint8_t *two = broad.ptrw(), *one = fine.ptrw();
    float s2[GROUND], s3[GROUND], s7[GROUND], s9[GROUND];
    for (int y = 0; y < GROUND; y++) {
        layer2.row(y, s2);
        layer3.row(y, s3);
        layer7.row(y, s7);
        layer9.row(y, s9);
        for (int x = 0; x < GROUND; x++) {
            *two++ = uint8_t(255.0f * (0.65f * s3[x] + 0.35f * s9[x]));
            *two++ = uint8_t(255.0f * s2[x]);
            *one++ = uint8_t(255.0f * (0.6f * s3[x] + 0.4f * s7[x]));
        }
    }
    return {Image::create_from_data(GROUND, GROUND, false, Image::FORMAT_RG8, broad),
            Image::create_from_data(GROUND, GROUND, false, Image::FORMAT_R8, fine)};
}

namespace {

// Numbers keys in order of first appearance.
class KeyNumbers {
    std::vector<uint64_t> keys;
    std::vector<int32_t> numbers; // -1: free
    size_t mask;
    int32_t count = 0;

public:
    explicit KeyNumbers(size_t most) {
        size_t size = 16;
        while (size < most * 2) size *= 2;
        keys.resize(size);
        numbers.assign(size, -1);
        mask = size - 1;
    }
    int32_t of(uint64_t key) {
        uint64_t mixed = (key ^ key >> 32) * 0x9E3779B97F4A7C15ull;
        size_t i = size_t(mixed >> 20) & mask;
        while (numbers[i] >= 0 && keys[i] != key) i = (i + 1) & mask;
        if (numbers[i] < 0) {
            keys[i] = key;
            numbers[i] = count++;
        }
        return numbers[i];
    }
};

uint64_t normal_class(float component) { return uint64_t(int(std::round(component * 1.4f)) + 2); }

} // namespace

// Merges the vertices that share a cell of a grid, a rough direction and a rough colour.
void Mowstead::simplify(Array arrays, int cells) {
    PackedVector3Array vertices = arrays[Mesh::ARRAY_VERTEX];
    if (cells <= 0 || vertices.is_empty()) return;
    PackedVector3Array normals = arrays[Mesh::ARRAY_NORMAL];
    PackedColorArray colors = arrays[Mesh::ARRAY_COLOR];
    PackedInt32Array indices = arrays[Mesh::ARRAY_INDEX];
    size_t n = size_t(vertices.size());
    const Vector3 *p = vertices.ptr(), *normal = normals.ptr();
    const Color *color = colors.ptr();

    Vector3 low = p[0], high = p[0];
    for (size_t i = 1; i < n; i++) {
        low = low.min(p[i]);
        high = high.max(p[i]);
    }
    Vector3 size = high - low;
    float cell = std::max(std::max(size.x, std::max(size.y, size.z)) / float(cells), 0.0001f);

    struct Cluster {
        Vector3 position, normal;
        Color color = Color(0, 0, 0, 0);
        int count = 0;
    };
    std::vector<Cluster> clusters;
    std::vector<int32_t> cluster_of(n);
    KeyNumbers numbers(n);
    for (size_t i = 0; i < n; i++) {
        uint64_t key = uint64_t((p[i].x - low.x) / cell) | uint64_t((p[i].y - low.y) / cell) << 12 |
                       uint64_t((p[i].z - low.z) / cell) << 24 | normal_class(normal[i].x) << 36 |
                       normal_class(normal[i].y) << 39 | normal_class(normal[i].z) << 42;
        key ^= uint64_t(color[i].to_rgba32() & 0xF0F0F0F0u) * 0x9E3779B97F4A7C15ull;
        int32_t number = cluster_of[i] = numbers.of(key);
        if (size_t(number) == clusters.size()) clusters.emplace_back();
        Cluster &cluster = clusters[size_t(number)];
        cluster.position += p[i];
        cluster.normal += normal[i];
        cluster.color = cluster.color + color[i];
        cluster.count++;
    }

    PackedInt32Array kept;
    kept.resize(indices.size());
    int32_t *out = kept.ptrw();
    int64_t kept_n = 0;
    const int32_t *index = indices.ptr();
    for (int64_t i = 0; i + 2 < indices.size(); i += 3) {
        int32_t a = cluster_of[size_t(index[i])], b = cluster_of[size_t(index[i + 1])];
        int32_t c = cluster_of[size_t(index[i + 2])];
        if (a == b || b == c || a == c) continue;
        out[kept_n++] = a;
        out[kept_n++] = b;
        out[kept_n++] = c;
    }
    kept.resize(kept_n);

    int64_t count = int64_t(clusters.size());
    PackedVector3Array new_vertices, new_normals;
    PackedColorArray new_colors;
    new_vertices.resize(count);
    new_normals.resize(count);
    new_colors.resize(count);
    Vector3 *vertex_out = new_vertices.ptrw(), *normal_out = new_normals.ptrw();
    Color *color_out = new_colors.ptrw();
    for (const Cluster &cluster : clusters) {
        float k = float(cluster.count);
        *vertex_out++ = cluster.position / k;
        *normal_out++ = cluster.normal.normalized();
        *color_out++ = cluster.color / k;
    }
    arrays[Mesh::ARRAY_VERTEX] = new_vertices;
    arrays[Mesh::ARRAY_NORMAL] = new_normals;
    arrays[Mesh::ARRAY_COLOR] = new_colors;
    arrays[Mesh::ARRAY_INDEX] = kept;
}
