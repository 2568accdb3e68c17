// Loops over large arrays, for the ground and the models.

#include "src/mowstead.h"

#include <godot_cpp/classes/image.hpp>

int Mowstead::square_at(const PackedVector3Array &squares, const Vector3 &p) {
    const Vector3 *square = squares.ptr(); // (centre x, half side, centre z)
    for (int i = 0, n = int(squares.size()); i < n; i++)
        if (std::fabs(p.x - square[i].x) < square[i].y && std::fabs(p.z - square[i].z) < square[i].y) return i;
    return -1;
}

namespace {

constexpr int TILE = 128, GROUND = 1024; // length of a side: bytes of noise, pixels of ground

// A tile of noise, smoothly repeated `frequency` times across the ground's pixels, so that the edges join.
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
    NoiseLayer layer2(tile.data(), 2, 17.0f / TILE, 3.0f / TILE); // shifted, or both channels would look alike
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

constexpr uint64_t SCATTER = 0x9E3779B97F4A7C15ull; // spreads neighbouring keys over all bits

// A hash table that numbers the different keys 0, 1, 2, ... in the order in which they first appear.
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
        uint64_t mixed = (key ^ key >> 32) * SCATTER;
        size_t i = size_t(mixed >> 20) & mask;
        while (numbers[i] >= 0 && keys[i] != key) i = (i + 1) & mask;
        if (numbers[i] < 0) {
            keys[i] = key;
            numbers[i] = count++;
        }
        return numbers[i];
    }
};

constexpr float SMALLEST_CELL_M = 0.0001f;
constexpr uint32_t ROUGH_COLOR = 0xF0F0F0F0u;

// The sums over the vertices that are merged into one.
struct Cluster {
    Vector3 position, normal;
    Color color = Color(0, 0, 0, 0);
    int count = 0;
};
struct Clustering {
    std::vector<Cluster> clusters;
    std::vector<int32_t> of_vertex;
};

uint64_t normal_class(float component) { return uint64_t(int(std::round(component * 1.4f)) + 2); }

uint64_t cluster_key(const Vector3 &from_corner, float cell, const Vector3 &normal, const Color &color) {
    const uint64_t key = uint64_t(from_corner.x / cell) | uint64_t(from_corner.y / cell) << 12 |
                         uint64_t(from_corner.z / cell) << 24 | normal_class(normal.x) << 36 |
                         normal_class(normal.y) << 39 | normal_class(normal.z) << 42;
    return key ^ uint64_t(color.to_rgba32() & ROUGH_COLOR) * SCATTER;
}

Clustering cluster_vertices(const PackedVector3Array &vertices, const PackedVector3Array &normals,
                            const PackedColorArray &colors, int cells) {
    const size_t n = size_t(vertices.size());
    const Vector3 *p = vertices.ptr(), *normal = normals.ptr();
    const Color *color = colors.ptr();
    Vector3 low = p[0], high = p[0];
    for (size_t i = 1; i < n; i++) {
        low = low.min(p[i]);
        high = high.max(p[i]);
    }
    const Vector3 size = high - low;
    const float cell = std::max(std::max({size.x, size.y, size.z}) / float(cells), SMALLEST_CELL_M);

    Clustering found;
    found.of_vertex.resize(n);
    KeyNumbers numbers(n);
    for (size_t i = 0; i < n; i++) {
        const int32_t number = found.of_vertex[i] = numbers.of(cluster_key(p[i] - low, cell, normal[i], color[i]));
        if (size_t(number) == found.clusters.size()) found.clusters.emplace_back();
        Cluster &cluster = found.clusters[size_t(number)];
        cluster.position += p[i];
        cluster.normal += normal[i];
        cluster.color = cluster.color + color[i];
        cluster.count++;
    }
    return found;
}

// Keeps the triangles whose corners still lie in three different clusters.
PackedInt32Array surviving_triangles(const PackedInt32Array &indices, const std::vector<int32_t> &cluster_of) {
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
    return kept;
}

void write_means(Array &arrays, const std::vector<Cluster> &clusters) {
    const int64_t count = int64_t(clusters.size());
    PackedVector3Array vertices, normals;
    PackedColorArray colors;
    vertices.resize(count);
    normals.resize(count);
    colors.resize(count);
    Vector3 *vertex = vertices.ptrw(), *normal = normals.ptrw();
    Color *color = colors.ptrw();
    for (const Cluster &cluster : clusters) {
        *vertex++ = cluster.position / float(cluster.count);
        *normal++ = cluster.normal.normalized();
        *color++ = cluster.color / float(cluster.count);
    }
    arrays[Mesh::ARRAY_VERTEX] = vertices;
    arrays[Mesh::ARRAY_NORMAL] = normals;
    arrays[Mesh::ARRAY_COLOR] = colors;
}

} // namespace

// Merges the vertices that share a cell of a grid, a rough direction and a rough colour.
void Mowstead::simplify(Array arrays, int cells) {
    const PackedVector3Array vertices = arrays[Mesh::ARRAY_VERTEX];
    if (cells <= 0 || vertices.is_empty()) return;
    const Clustering found = cluster_vertices(vertices, arrays[Mesh::ARRAY_NORMAL], arrays[Mesh::ARRAY_COLOR], cells);
    arrays[Mesh::ARRAY_INDEX] = surviving_triangles(arrays[Mesh::ARRAY_INDEX], found.of_vertex);
    write_means(arrays, found.clusters);
}
