// The sun's shadows: a single shadow map, which covers what the camera sees.

#include <engine/render/renderer.h>

#include <engine/render/gl_context.h>
#include <engine/render/shader_numbers.h>

#include <epoxy/gl.h>

#include <godot_cpp/classes/camera3d.hpp>

#include <algorithm>
#include <cmath>

using namespace godot;

namespace engine {

static constexpr float FADES_FROM = 0.85f;        // share of the shadows' range at which they begin to fade
static constexpr float OUT_OF_FACE_TEXELS = 1.2f; // a surface looks up its shadow this far in front of itself
static constexpr float SOFT_TEXELS = 0.9f;        // distance from the centre of a soft lookup to its samples

void Renderer::prepare_shadow_map() {
    if (shadow_map && shadow_size == shadow_map_size && shadow_16_bits == shadow_map_16_bits) return;
    if (!shadow_map) {
        glGenTextures(1, &shadow_map);
        glGenFramebuffers(1, &shadow_framebuffer);
    }
    shadow_size = shadow_map_size;
    shadow_16_bits = shadow_map_16_bits;
    int size = std::max(shadow_size, 1);
    glBindTexture(GL_TEXTURE_2D, shadow_map);
    glTexImage2D(GL_TEXTURE_2D, 0, shadow_16_bits ? GL_DEPTH_COMPONENT16 : GL_DEPTH_COMPONENT24, size, size, 0,
                 GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR); // compares four neighbours and blends the results
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_FUNC,
                    get_context_features().reversed_depth ? GL_GEQUAL : GL_LEQUAL);
    glBindFramebuffer(GL_FRAMEBUFFER, shadow_framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, shadow_map, 0);
    glDrawBuffer(GL_NONE);
    glReadBuffer(GL_NONE);
}

// Looks from the sun at a sphere around everything that the camera sees within the range.
Renderer::SunView Renderer::place_shadow_map(const SceneView &view) const {
    const Camera3D &camera = *view.camera;
    const float range = shadow.range;
    bool flat = camera.get_projection() == Camera3D::PROJECTION_ORTHOGONAL;
    Vector2 half = camera._get_half_extents(float(view.width) / float(view.height));
    float near = std::min(camera.get_near(), range), width = half.length();
    // The sphere's centre lies on the line of sight, where the near and the far corners are equally far away.
    float middle = flat ? (near + range) / 2 : std::min(range, (near + range) / 2 * (1 + width * width));
    float radius = std::hypot(range - middle, flat ? width : range * width);
    Vector3 center = camera.get_camera_transform().xform(Vector3(0, 0, -middle));

    const Vector3 &sun = shadow.toward_sun;
    Vector3 up = std::fabs(sun.y) > 0.99f ? Vector3(0, 0, 1) : Vector3(0, 1, 0);
    Basis axes = Basis::looking_at(-sun, up);
    // Moves in steps of whole texels, so that shadow edges stand still while the camera moves.
    float texel = 2 * radius / float(shadow_size);
    Vector3 local = axes.xform_inv(center);
    local.x = std::floor(local.x / texel) * texel;
    local.y = std::floor(local.y / texel) * texel;
    return {axes, axes.xform(local), radius};
}

void Renderer::collect_casters(World3D &world, const SceneView &view, const SunView &sun) {
    const Vector3 right = sun.axes.get_column(0), top = sun.axes.get_column(1);
    Plane planes[World3D::MOST_PLANES];
    int count = 0;
    for (const Vector3 &side : {right, -right, top, -top, -shadow.toward_sun})
        planes[count++] = Plane(side, sun.center + side * sun.radius);
    // Where a side of the view faces away from the sun, casters outside it can be left out: their shadows fall even
    // farther outside.
    for (const Plane &side : frustum)
        if (side.normal.dot(shadow.toward_sun) <= 0) planes[count++] = side;
    seen.clear();
    world.cull(planes, count, seen);
    casters.planes.assign(planes, planes + count);

    const Vector3 eye = view.camera->get_global_position();
    for (Instance *instance : seen) {
        if (!instance->casts_shadow || !in_range(world, *instance, eye, view.viewport_bit)) continue;
        Geometry *geometry = instance->geometry ? instance->geometry : instance->instances->get_geometry();
        if (!geometry) continue;
        for (Geometry::Surface &surface : geometry->get_surfaces()) {
            MaterialState *state = material_of(*instance, surface);
            if (!state || state->shader->transparent) continue;
            if (!state->shader->moves_vertices) state = plain_depth_materials[state->shader->cull].get();
            uint64_t key = uint64_t(state->shader->id & 0xFFFF) << 48 | uint64_t(state->id & 0xFFFFFF) << 24 |
                           (surface.id & 0x7FFFFF) << 1 | instance->mirrored;
            casters.order.push_back({key, uint32_t(casters.items.size())});
            casters.items.push_back({instance, &surface, state, 0});
        }
    }
}

// Tells the shaders where the shadow map lies, and returns the scene block for drawing from the sun's point of view.
SceneBlock Renderer::describe_shadow_map(const SunView &sun) {
    const Transform3D light(sun.axes, sun.center + shadow.toward_sun * sun.radius);
    const float radius = sun.radius;
    SceneBlock light_block = block;
    write_matrix(light_block.view, light.inverse());
    write_matrix(light_block.inv_view, light);
    write_projection(light_block.projection, light_block.inv_projection, Vector2(radius, radius), 0, 2 * radius, true);
    light_block.orthogonal = 1;

    // Leads from the camera's view space to the shadow map: first to the sun's clip space, then to the range 0 … 1.
    float from_view[16], in_clip[16];
    multiply(from_view, light_block.view, block.inv_view);
    multiply(in_clip, light_block.projection, from_view);
    bool reversed = get_context_features().reversed_depth;
    float to_map[16] = {
        0.5f, 0, 0, 0, 0, 0.5f, 0, 0, 0, 0, reversed ? 1.0f : 0.5f, 0, 0.5f, 0.5f, reversed ? 0.0f : 0.5f, 1};
    multiply(block.shadow, to_map, in_clip);
    block.shadow_values[0] = OUT_OF_FACE_TEXELS * 2 * radius / float(shadow_size);
    block.shadow_values[1] = shadow.range * FADES_FROM;
    block.shadow_values[2] = shadow.range;
    block.shadow_values[3] = SOFT_TEXELS / float(shadow_size);
    return light_block;
}

void Renderer::draw_shadow_map(const SunView &sun) {
    glBindFramebuffer(GL_FRAMEBUFFER, shadow_framebuffer);
    glViewport(0, 0, shadow_size, shadow_size);
    glClear(GL_DEPTH_BUFFER_BIT);
    send_block(describe_shadow_map(sun));
    // The polygon offset keeps surfaces from shadowing themselves. The depth clamp keeps casters that lie between the
    // sun and the map's box.
    const bool reversed = get_context_features().reversed_depth;
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(reversed ? -1.5f : 1.5f, reversed ? -2 : 2);
    glEnable(GL_DEPTH_CLAMP);
    draw_commands(casters, ScenePass::DEPTH);
    glDisable(GL_DEPTH_CLAMP);
    glDisable(GL_POLYGON_OFFSET_FILL);
}

} // namespace engine
