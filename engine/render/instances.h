#pragma once

#include <engine/render/mesh_buffers.h>

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/variant/plane.hpp>

namespace godot {
class Viewport;
}

// The contract between drawn nodes and the renderer. Each VisualInstance3D owns one Instance and writes to it only when
// something changes; nothing touches an instance at rest.
//
//   MeshInstance3D        instance.draw(&mesh->geometry)
//   MultiMeshInstance3D   instance.draw(&multimesh->instances)
//   Label3D               instance.draw(&geometry)      textured quads for the glyphs and their outlines
//   CPUParticles3D        instance.draw(&instances), instance.set_in_world_space(!local_coords)
//
// Entering and leaving the tree, visibility and movement are VisualInstance3D's work, the same for all of them.

namespace engine {

class World3D; // all that is drawn together: instances, lights, environment (world_3d.h)

class Instance final : private ShapeUser {
public:
    // The node whose global transform positions the instance. Null: set_transform() positions it.
    explicit Instance(godot::Node3D *node = nullptr) : node(node) {}
    ~Instance() override { set_world(nullptr); }

    void set_world(World3D *world); // null: outside the tree
    World3D *get_world() const { return world; }

    // The only visibility flag. Both the node ("visible in tree") and RenderingServer::instance_set_visible write it;
    // the last one wins.
    void set_visible(bool visible);
    bool is_visible() const { return visible; }

    // The node's global transform may have changed. It is read once, before the next drawing.
    void mark_moved();
    void set_transform(const godot::Transform3D &transform); // for instances without a node
    // The shape is in world coordinates, whatever the node's transform. For particles that stay where they were born.
    void set_in_world_space(bool on);

    // Sets what the instance draws. The shape belongs to the caller and may be shared; null draws nothing.
    void draw(Geometry *geometry);
    void draw(InstanceBuffer *instances);
    void draw(std::nullptr_t) { draw(static_cast<Geometry *>(nullptr)); }

    void set_material_override(const godot::Ref<godot::Material> &material);
    const godot::Ref<godot::Material> &get_material_override() const { return material_override; }
    void set_layers(uint32_t mask) { layers = mask; }
    uint32_t get_layers() const { return layers; }
    void set_casts_shadow(bool on) { casts_shadow = on; }
    bool get_casts_shadow() const { return casts_shadow; }

    // Bounding box of what the instance draws, in the node's coordinates, without margin; always up to date.
    godot::AABB get_box() const;
    // For culling only: a box in place of the computed one (size 0: none), and a margin around either, in metres.
    void set_custom_box(const godot::AABB &box);
    void set_margin(float metres);
    float get_margin() const { return margin; }
    // How far from the camera the instance is drawn, in metres, measured to the centre of its world box. It appears at
    // `end` - `hysteresis` and disappears at `end` + `hysteresis`, so that it doesn't flicker. `end` 0: no limit.
    void set_range(float end, float hysteresis);

private:
    friend class World3D;
    friend class Renderer;

    godot::Node3D *node;
    World3D *world = nullptr;
    int32_t slot = -1;       // index in the world's dense arrays, which hold only visible instances with a shape
    int32_t home_slot = -1;  // index among all instances of the world
    int32_t moved_slot = -1; // index among the instances that moved since the last drawing
    bool visible = true;
    bool in_world_space = false;
    bool casts_shadow = true;
    bool mirrored = false;
    bool is_guessed = false; // its world box is an estimate: the shape isn't built yet, only its reach is known
    uint8_t in_range = 0xFF; // a bit for each viewport of the world: was the instance within its range there last time?
    uint32_t layers = 1;
    float range_end = 0, range_margin = 0;
    float margin = 0;
    Geometry *geometry = nullptr;
    InstanceBuffer *instances = nullptr;
    godot::Ref<godot::Material> material_override;
    godot::Transform3D transform; // the transform as last drawn
    godot::AABB custom_box;

    void shape_changed() override;
    void update_membership();
    bool faces_camera() const;
    godot::AABB world_box() const;
    // Returns the index of the first copy to draw and the number of copies. Leaves out blocks of copies at either end
    // that lie outside these planes (see World3D::cull()).
    std::pair<int, int> find_seen_copies(const std::vector<godot::Plane> &planes) const;
};

// The world that nodes below this viewport belong to.
World3D *get_world_3d(godot::Viewport *viewport);

} // namespace engine
