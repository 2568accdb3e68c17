#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/variant/aabb.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/transform3d.hpp>

#include <vector>

// Shapes that can be drawn, and their copies on the graphics card. A Mesh owns one Geometry, which all users of the
// mesh draw; a change to it reaches them in the next frame. Everything here also works without an OpenGL context
// (headless): a shape is copied to the card only when it is drawn for the first time.

namespace engine {

class Shape;

// Anything that draws a shape, or builds on it. Detaches itself when it is destroyed; the shape may be destroyed first.
class ShapeUser {
    friend class Shape;
    Shape *shape = nullptr;
    ShapeUser *previous = nullptr, *next = nullptr;

protected:
    void use_shape(Shape *shape);
    Shape *used_shape() const { return shape; }
    virtual void shape_changed() = 0; // called when the shape has a new box or new surfaces, or is destroyed

public:
    ShapeUser() = default;
    ShapeUser(const ShapeUser &) = delete;
    ShapeUser &operator=(const ShapeUser &) = delete;
    virtual ~ShapeUser() { use_shape(nullptr); }
};

class Shape {
    friend class ShapeUser;
    ShapeUser *users = nullptr;

protected:
    void tell_users();

public:
    Shape() = default;
    Shape(const Shape &) = delete;
    Shape &operator=(const Shape &) = delete;
    virtual ~Shape();
};

// Triangles with materials: a mesh, or the laid-out text of a label.
class Geometry final : public Shape {
public:
    struct Surface {
        godot::Array arrays; // the 13 slots of Mesh::surface_get_arrays; clockwise triangles face the viewer
        godot::Ref<godot::Material> material; // may be null: white and lit
        godot::AABB box;
        int vertex_count = 0;
        int index_count = 0; // 0: no indices, every three vertices in a row are a triangle

        // Made by the renderer
        uint32_t id = 0; // for sorting draw calls; never reused
        uint32_t vertex_array = 0, vertex_buffer = 0, index_buffer = 0;
        // The id of the InstanceBuffer that the vertex array reads, and the offset. OpenGL's name for the buffer won't
        // do: the driver reuses the names of deleted buffers, while a vertex array holds on to the old buffer.
        uint32_t instance_source = 0;
        uint32_t instance_offset = 0;
    };

    ~Geometry() override;

    // Returns false and changes nothing if the arrays don't fit together (no vertices, different lengths, an index out
    // of range).
    bool add_surface(const godot::Array &arrays, const godot::Ref<godot::Material> &material = nullptr);
    // Replaces everything at once, so that users are notified only once.
    void set_surfaces(const std::vector<std::pair<godot::Array, godot::Ref<godot::Material>>> &surfaces);
    void set_surface_material(int surface, const godot::Ref<godot::Material> &material);
    void clear();

    // For owners whose settings change many times before the shape is needed: users are notified now, and `make(owner)`
    // sets the surfaces when they are next needed. If the owner promises that they will lie within `reach` metres of
    // the origin, they aren't needed until that part of the world is in view.
    using Make = void (*)(void *owner);
    void make_later(Make new_make, void *new_owner, float new_reach = 0) {
        bool known = make && new_reach <= reach; // users were notified, and haven't needed the surfaces since
        reach = new_reach;
        make = new_make;
        owner = new_owner;
        if (!known) tell_users();
    }
    bool is_unmade() const { return make; }
    float get_promised_reach() const { return make ? reach : 0; }

    std::vector<Surface> &get_surfaces() {
        make_now();
        return surfaces;
    }
    const std::vector<Surface> &get_surfaces() const {
        make_now();
        return surfaces;
    }
    const godot::AABB &get_box() const { // always up to date
        make_now();
        return box;
    }

private:
    std::vector<Surface> surfaces;
    godot::AABB box;
    mutable Make make = nullptr; // null: the surfaces are up to date
    void *owner = nullptr;
    float reach = 0;
    mutable bool making = false;

    void make_now() const {
        if (!make) return;
        Make maker = make;
        make = nullptr;
        making = true; // users have been notified already
        maker(owner);
        making = false;
    }
    void tell_users() {
        if (!making) Shape::tell_users();
    }

    bool append(const godot::Array &arrays, const godot::Ref<godot::Material> &material);
    void release();
};

// One instance as the shaders read it.
struct InstanceData {
    float rows[12] = {};  // rows of the transform; all zero: not drawn
    float color[4] = {};  // multiplies the vertex colour
    float custom[4] = {}; // INSTANCE_CUSTOM in the shaders

    void set_transform(const godot::Transform3D &transform);
    godot::Transform3D get_transform() const;
};

// A geometry drawn many times in one call: a MultiMesh, or the particles of an emitter.
class InstanceBuffer final : public Shape, private ShapeUser {
public:
    ~InstanceBuffer() override;

    void set_geometry(Geometry *geometry); // owned by the caller
    Geometry *get_geometry() const { return geometry; }

    void resize(int count); // zeroes all instances
    int size() const { return int(data.size()); }
    void set_drawn_count(int count); // draws only the first `count` instances; -1: all
    int get_drawn_count() const {
        if (write_all) write_all(owner);
        return drawn < 0 || drawn > size() ? size() : drawn;
    }

    const InstanceData &read(int i) const { return data[size_t(i)]; }
    // For single changes: the next upload sends only the blocks that were written to.
    InstanceData &write(int i) {
        mark(i);
        return data[size_t(i)];
    }
    // For emitters, which rewrite all instances each frame: sets their number, and the caller must write them all.
    InstanceData *rewrite(int count);

    // Bounding box of all drawn instances, in their common coordinates; always up to date. Instances with an all-zero
    // transform don't count.
    const godot::AABB &get_box() const;

    // Index of the first instance to draw and number of instances, without the blocks at both ends for which
    // `is_seen(box)` is false
    template <typename Seen> std::pair<int, int> find_seen(Seen &&is_seen) const {
        const int count = get_drawn_count();
        int first = 0, end = (count + BLOCK - 1) / BLOCK;
        const auto is_unseen = [&](const Block &b) { return !b.unmeasured && (b.empty || !is_seen(b.box)); };
        if (end > 1) { // a single block has the same box as the whole, which was tested before
            while (first < end && is_unseen(blocks[size_t(first)])) first++;
            while (first < end && is_unseen(blocks[size_t(end - 1)])) end--;
        }
        return {first * BLOCK, std::max(0, std::min(count, end * BLOCK) - first * BLOCK)};
    }

    // For owners who write their instances only when they are about to be drawn: `write(owner)` is called by each
    // get_drawn_count().
    using Write = void (*)(void *owner);
    void write_when_drawn(Write new_write, void *new_owner) {
        write_all = new_write;
        owner = new_owner;
    }

    // For the renderer: sends all changes to the OpenGL buffer and returns it.
    uint32_t upload();
    const uint32_t id = next_id(); // never reused, and never 0
    static uint32_t next_id();

private:
    static constexpr int BLOCK = 16; // instances that are uploaded, measured and culled together

    struct Block {
        godot::AABB box; // valid only if !empty
        bool empty = true;
        bool unmeasured = true, unsent = true;
    };
    Geometry *geometry = nullptr;
    std::vector<InstanceData> data;
    mutable std::vector<Block> blocks;
    mutable godot::AABB box;
    mutable bool box_changed = true;
    bool anything_unsent = true;
    int drawn = -1;
    uint32_t buffer = 0;
    int buffer_size = 0; // size of `buffer`, in instances
    Write write_all = nullptr;
    void *owner = nullptr;

    void mark(int i) {
        Block &block = blocks[size_t(i) / BLOCK];
        block.unmeasured = block.unsent = true;
        if (!box_changed || !anything_unsent) changed();
    }
    void changed();
    void shape_changed() override; // called when the geometry changes
};

} // namespace engine
