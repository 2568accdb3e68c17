#pragma once

#include <engine/render/instances.h>

#include <godot_cpp/variant/plane.hpp>

#include <memory>
#include <vector>

namespace godot {
class Light3D;
}

namespace engine {

// The instances and lights that are drawn together. The instances' bounding boxes are stored in blocks of 64, so that
// culling can accept or skip a whole block at once.
class World3D {
public:
    World3D() = default;
    World3D(const World3D &) = delete;
    World3D &operator=(const World3D &) = delete;
    ~World3D();

    std::vector<godot::Light3D *> lights;

    // Reads the transforms of all instances that have moved. Call it once a frame, before the first cull().
    void update();
    static constexpr int MOST_PLANES = 11;
    // Adds to `found` all instances that lie at least partly inside all planes, whose normals point outward.
    void cull(const godot::Plane *planes, int count, std::vector<Instance *> &found);

    godot::Vector3 get_center(int slot) const { return read(blocks[size_t(slot / BLOCK)]->center, slot); }
    godot::Vector3 get_half(int slot) const { return read(blocks[size_t(slot / BLOCK)]->half, slot); }

private:
    friend class Instance;

    static constexpr int BLOCK = 64;
    struct alignas(16) Block {
        float center[3][BLOCK];
        float half[3][BLOCK];
        float low[3], high[3]; // corners of a box around all boxes of the block
        bool measured = false;
    };
    std::vector<std::unique_ptr<Block>> blocks;
    std::vector<Instance *> members;
    std::vector<Instance *> moved;
    std::vector<Instance *> inhabitants; // all instances in the tree, drawn or not

    static godot::Vector3 read(const float (&from)[3][BLOCK], int slot) {
        return {from[0][slot % BLOCK], from[1][slot % BLOCK], from[2][slot % BLOCK]};
    }
    void add(Instance *instance);
    void remove(Instance *instance);
    void add_moved(Instance *instance);
    void remove_moved(Instance *instance);
    void cull_boxes(const godot::Plane *planes, int count, std::vector<Instance *> &found) const;
    void write_box(int slot, const godot::AABB &box);
};

} // namespace engine
