#pragma once

#include <engine/render/material_state.h>
#include <engine/render/world_3d.h>

#include <godot_cpp/variant/color.hpp>

namespace godot {
class Camera3D;
class Environment;
} // namespace godot

namespace engine {

// One view of a world, and the framebuffer to draw it into.
struct SceneView {
    const godot::Camera3D *camera = nullptr;
    godot::Environment *environment = nullptr;
    uint32_t framebuffer = 0;
    int width = 0, height = 0; // pixels
    uint8_t viewport_bit = 1;  // this viewport's bit in Instance::in_range
    bool transparent = false;  // alpha 0 where nothing is drawn
    double time = 0;
};

struct DrawStatistics {
    int64_t draw_calls = 0, objects = 0, primitives = 0;
};

// Draws a world: the sun's shadow map, opaque surfaces, the sky, then transparent surfaces.
class Renderer {
public:
    static Renderer &get();

    void draw(World3D &world, const SceneView &view);
    void release();

    int shadow_map_size = 4096;
    bool shadow_map_16_bits = true;
    bool soft_shadows = true;
    DrawStatistics statistics;

private:
    // A surface of one instance, waiting to be drawn.
    struct Item {
        Instance *instance;
        Geometry::Surface *surface;
        MaterialState *material;
        uint32_t lights;
    };
    struct Order {
        uint64_t key;
        uint32_t item;
        bool operator<(const Order &other) const { return key < other.key; }
    };
    // One draw call: many instances of the same surface.
    struct Command {
        Geometry::Surface *surface;
        MaterialState *material;
        InstanceBuffer *buffer; // null: the instances are in `stream`
        const Instance *instance;
        int first, count;
        uint32_t lights;
        bool mirrored;
    };
    struct List {
        std::vector<Item> items;
        std::vector<Order> order;
        std::vector<Command> commands;
        std::vector<godot::Plane> planes; // anything outside one of them isn't visible
        void clear() {
            items.clear();
            order.clear();
            commands.clear();
        }
    };
    struct Light {
        uint32_t cull_mask;
        godot::Vector3 place;
        float range; // metres; infinite for a sun
    };
    struct Shadow {
        bool is_cast = false; // whether a sun casts shadows; at most one does
        godot::Vector3 toward_sun;
        float range = 0; // how far from the camera shadows are drawn, in metres
    };
    // The box that the shadow map covers.
    struct SunView {
        godot::Basis axes;
        godot::Vector3 center;
        float radius = 0;
    };

    SceneBlock block;
    std::vector<Light> lights;
    Shadow shadow;
    godot::Plane frustum[6];
    std::vector<Instance *> seen;
    List opaque, transparent, casters;
    std::vector<InstanceData> stream; // transforms of single instances, rebuilt each frame
    const uint32_t stream_id = InstanceBuffer::next_id();
    uint32_t stream_buffer = 0, scene_buffer = 0;
    uint32_t shadow_map = 0, shadow_framebuffer = 0;
    int shadow_size = 0;
    bool shadow_16_bits = false;
    godot::Ref<godot::Material> default_material;
    // The shadow map is drawn with these in place of all materials that don't move vertices. One for each cull mode.
    std::unique_ptr<MaterialState> plain_depth_materials[3];
    uint32_t sky_program = 0, empty_vertex_array = 0;
    int sky_location = -1;

    // renderer.cpp: selecting what is visible, and the steps of drawing
    void set_up();
    void describe_view(const SceneView &view);
    void collect_lights(World3D &world, const SceneView &view);
    void add_sun(const godot::Light3D &light, const SceneView &view, SceneLight &entry);
    void add_lamp(const godot::Light3D &light, const SceneView &view, SceneLight &entry);
    void collect_items(World3D &world, const SceneView &view);
    bool in_range(const World3D &world, Instance &instance, const godot::Vector3 &eye, uint8_t bit) const;
    uint32_t lights_on(const World3D &world, const Instance &instance) const;
    SceneLighting lighting_for(uint32_t light_mask) const;
    MaterialState *material_of(const Instance &instance, const Geometry::Surface &surface) const;
    void send_block(const SceneBlock &content) const;
    void begin_passes() const;
    void draw_scene(const SceneView &view);

    // renderer_calls.cpp
    void make_commands(List &list);
    void draw_commands(const List &list, ScenePass pass);
    void draw_instances(const Command &command, SceneProgram &program);

    // renderer_shadows.cpp
    void prepare_shadow_map();
    SunView place_shadow_map(const SceneView &view) const;
    void collect_casters(World3D &world, const SceneView &view, const SunView &sun);
    SceneBlock describe_shadow_map(const SunView &sun);
    void draw_shadow_map(const SunView &sun);

    // renderer_sky.cpp
    void draw_sky(const SceneView &view);
};

} // namespace engine
