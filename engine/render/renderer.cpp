#include <engine/render/renderer.h>

#include <engine/render/gl_context.h>

#include <epoxy/gl.h>

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/directional_light3d.hpp>
#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/omni_light3d.hpp>
#include <godot_cpp/classes/procedural_sky_material.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>

#include <algorithm>
#include <cmath>
#include <cstring>

using namespace godot;

namespace engine {

void upload_surface(Geometry::Surface &surface); // mesh_buffers.cpp

// Multimeshes of up to so many instances travel with the single ones, so that people in the same dress are one call.
static constexpr int FEW = 4;
// What is larger than this is drawn after the rest: it mostly lies behind it.
static constexpr float GROUND_SIZE = 60;

Renderer &Renderer::get() {
    static Renderer &renderer = *new Renderer;
    return renderer;
}

// --- matrices: column-major, as OpenGL wants them

static void write_matrix(float (&out)[16], const Transform3D &t) {
    for (int column = 0; column < 4; column++) {
        Vector3 v = column < 3 ? t.basis.get_column(column) : t.origin;
        out[column * 4] = v.x;
        out[column * 4 + 1] = v.y;
        out[column * 4 + 2] = v.z;
        out[column * 4 + 3] = column == 3 ? 1.0f : 0.0f;
    }
}

static void multiply(float (&out)[16], const float (&a)[16], const float (&b)[16]) {
    for (int column = 0; column < 4; column++)
        for (int row = 0; row < 4; row++) {
            float sum = 0;
            for (int i = 0; i < 4; i++) sum += a[i * 4 + row] * b[column * 4 + i];
            out[column * 4 + row] = sum;
        }
}

// Upside down, so that the first row of the picture is the top one. Depth runs from 1 near to 0 far, where the driver
// can.
static void write_projection(float (&out)[16], float (&inverse)[16], Vector2 half, float near, float far, bool flat) {
    bool reversed = get_context_features().reversed_depth;
    float depth = far - near, a, b; // clip z = a * z + b
    if (flat) {
        a = reversed ? 1 / depth : -2 / depth;
        b = reversed ? far / depth : -(far + near) / depth;
    } else {
        a = reversed ? near / depth : -(far + near) / depth;
        b = reversed ? near * far / depth : -2 * far * near / depth;
    }
    std::memset(out, 0, sizeof(out));
    std::memset(inverse, 0, sizeof(inverse));
    out[0] = 1 / half.x;
    out[5] = -1 / half.y;
    out[10] = a;
    out[14] = b;
    out[flat ? 15 : 11] = flat ? 1.0f : -1.0f;
    inverse[0] = half.x;
    inverse[5] = -half.y;
    if (flat) {
        inverse[10] = 1 / a;
        inverse[14] = -b / a;
        inverse[15] = 1;
    } else {
        inverse[14] = -1;
        inverse[11] = 1 / b;
        inverse[15] = a / b;
    }
}

static void write_color(float *out, const Color &color, float factor) {
    Color linear = color.srgb_to_linear();
    for (int i = 0; i < 3; i++) out[i] = linear[i] * factor;
}

// --- what is seen

void Renderer::collect_lights(World3D &world, const SceneView &view, Vector3 &sun, bool &has_shadow,
                              float &shadow_range) {
    lights.clear();
    has_shadow = false;
    Transform3D to_view = view.camera->get_camera_transform().inverse();
    // Suns first: shaders may take the first light for the main one.
    for (bool suns : {true, false})
        for (Light3D *light : world.lights) {
            auto *omni = Object::cast_to<OmniLight3D>(light);
            float energy = light->get_param(Light3D::PARAM_ENERGY);
            if (bool(omni) == suns || !light->_get_instance().is_visible() || energy <= 0) continue;
            if (lights.size() == MOST_LIGHTS) return;
            SceneLight &entry = block.lights[lights.size()];
            entry = {};
            write_color(entry.color, light->get_color(), energy * float(Math::PI));
            Transform3D place = light->get_global_transform();
            if (omni) {
                Vector3 at = to_view.xform(place.origin);
                float range = light->get_param(Light3D::PARAM_RANGE);
                if (range <= 0 || at.z > range) continue; // behind the camera
                std::copy_n(&at.x, 3, entry.place);
                entry.place[3] = 1;
                entry.color[3] = light->get_param(Light3D::PARAM_ATTENUATION);
                entry.more[0] = 1 / range;
            } else {
                Vector3 toward = place.basis.get_column(2).normalized();
                Vector3 in_view = to_view.basis.xform(toward);
                std::copy_n(&in_view.x, 3, entry.place);
                if (light->has_shadow() && !has_shadow && shadow_map_size > 0) {
                    has_shadow = true;
                    sun = toward;
                    shadow_range =
                        std::min(light->get_param(Light3D::PARAM_SHADOW_MAX_DISTANCE), view.camera->get_far());
                    entry.more[1] = light->get_param(Light3D::PARAM_SHADOW_OPACITY);
                }
            }
            lights.push_back({light->get_cull_mask()});
        }
}

bool Renderer::in_range(const World3D &world, Instance &instance, const Vector3 &eye, uint8_t bit) const {
    if (instance.range_end <= 0) return true;
    float end = instance.range_end + (instance.in_range & bit ? instance.range_margin : -instance.range_margin);
    bool inside = world.get_center(instance.slot).distance_squared_to(eye) <= end * end;
    instance.in_range = uint8_t(inside ? instance.in_range | bit : instance.in_range & ~bit);
    return inside;
}

void Renderer::collect_items(World3D &world, const SceneView &view) {
    Plane planes[6];
    view.camera->_get_frustum_planes(planes, float(view.width) / float(view.height));
    seen.clear();
    world.cull(planes, 6, seen);

    Vector3 eye = view.camera->get_global_position(), ahead = -planes[0].normal;
    opaque.clear();
    transparent.clear();
    for (Instance *instance : seen) {
        if (!in_range(world, *instance, eye, view.viewport_bit)) continue;
        Geometry *geometry = instance->geometry ? instance->geometry : instance->instances->get_geometry();
        if (!geometry) continue;
        uint32_t mask = 0;
        for (size_t i = 0; i < lights.size(); i++) mask |= uint32_t((lights[i].cull_mask & instance->layers) != 0) << i;
        for (Geometry::Surface &surface : geometry->get_surfaces()) {
            Material *material = instance->material_override.ptr();
            if (!material) material = surface.material.ptr();
            if (!material) material = default_material.ptr();
            MaterialState *state = material->_get_state();
            if (!state) continue;
            uint64_t key;
            if (state->shader->transparent) {
                // By priority, then from the far end, then in the order of the surfaces.
                float away = std::max(0.0f, ahead.dot(world.get_center(instance->slot) - eye) + 10000);
                uint32_t bits;
                std::memcpy(&bits, &away, 4);
                key = uint64_t(state->priority + 128) << 56 | uint64_t(~bits) << 24 |
                      (transparent.items.size() & 0xFFFFFF);
                transparent.order.push_back({key, uint32_t(transparent.items.size())});
                transparent.items.push_back({instance, &surface, state, mask});
            } else {
                bool ground = world.get_half(instance->slot).x > GROUND_SIZE / 2;
                key = uint64_t(ground) << 63 | uint64_t(state->shader->id & 0x3FFF) << 49 |
                      uint64_t(state->id & 0x3FFFFF) << 27 | uint64_t(surface.id & 0x3FFFFF) << 5 |
                      uint64_t(instance->mirrored) << 4 | (mask & 15);
                opaque.order.push_back({key, uint32_t(opaque.items.size())});
                opaque.items.push_back({instance, &surface, state, mask});
            }
        }
    }
}

// --- from items to calls

static void place(InstanceData &out, const Transform3D &t) {
    out.set_transform(t);
    for (int i = 0; i < 4; i++) out.color[i] = 1;
    std::memset(out.custom, 0, sizeof(out.custom));
}

static void place(InstanceData &out, const Transform3D &t, const InstanceData &in) {
    for (int row = 0; row < 3; row++) {
        const Vector3 &m = t.basis.rows[row];
        for (int column = 0; column < 4; column++)
            out.rows[row * 4 + column] = m.x * in.rows[column] + m.y * in.rows[4 + column] + m.z * in.rows[8 + column];
        out.rows[row * 4 + 3] += t.origin[row];
    }
    std::memcpy(out.color, in.color, sizeof(in.color) + sizeof(in.custom));
}

void Renderer::make_commands(List &list, bool depth_only) {
    std::sort(list.order.begin(), list.order.end());
    for (const Order &order : list.order) {
        const Item &item = list.items[order.item];
        Instance *instance = item.instance;
        InstanceBuffer *buffer = instance->instances;
        int count = buffer ? buffer->get_drawn_count() : 1;
        if (!count) continue;
        bool streamed = !buffer || count <= FEW;
        int first = int(stream.size());
        if (streamed) {
            stream.resize(stream.size() + size_t(count));
            if (buffer)
                for (int i = 0; i < count; i++) place(stream[size_t(first + i)], instance->transform, buffer->read(i));
            else
                place(stream[size_t(first)], instance->transform);
            Command *last = list.commands.empty() ? nullptr : &list.commands.back();
            if (last && !last->buffer && last->surface == item.surface && last->material == item.material &&
                last->mirrored == instance->mirrored && (depth_only || last->lights == item.lights)) {
                last->count += count;
                continue;
            }
        }
        list.commands.push_back({item.surface, item.material, streamed ? nullptr : buffer, instance,
                                 streamed ? first : 0, count, item.lights, instance->mirrored});
    }
}

static void read_instances_from(Geometry::Surface &surface, uint32_t source, uint32_t buffer, uint32_t offset) {
    if (surface.instance_source == source && surface.instance_offset == offset) return;
    surface.instance_source = source;
    surface.instance_offset = offset;
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    for (uint32_t i = 0; i < 5; i++) // three rows, colour, custom data
        glVertexAttribPointer(INSTANCE_ROWS + i, 4, GL_FLOAT, GL_FALSE, sizeof(InstanceData),
                              reinterpret_cast<void *>(size_t(offset) + i * 16));
}

void Renderer::draw_commands(const List &list, ScenePass pass) {
    const bool depth_only = pass == ScenePass::DEPTH;
    bool base_instance = get_context_features().base_instance;
    const SceneProgram *program = nullptr;
    SceneProgram *bound = nullptr;
    const MaterialState *material = nullptr;
    uint32_t vertex_array = 0;
    int cull = -1, front = -1, depth = -1, add = -1;

    for (const Command &command : list.commands) {
        SceneShader &shader = *command.material->shader;
        if (command.material != material) {
            material = command.material;
            bound = shader.get_program(pass);
            if (bound && bound != program) {
                program = bound;
                glUseProgram(bound->program);
            }
            if (bound) command.material->block.bind(FIRST_MATERIAL_UNIT);
            if (int wanted = shader.cull; wanted != cull) {
                cull = wanted;
                if (cull == SceneShader::CULL_NONE) {
                    glDisable(GL_CULL_FACE);
                } else {
                    glEnable(GL_CULL_FACE);
                    glCullFace(cull == SceneShader::CULL_FRONT ? GL_FRONT : GL_BACK);
                }
            }
            if (int wanted = shader.depth_test * 2 + shader.depth_write; wanted != depth && !depth_only) {
                depth = wanted;
                // Without the test nothing may be written either, and the test is what switches writing on.
                shader.depth_test ? glEnable(GL_DEPTH_TEST) : glDisable(GL_DEPTH_TEST);
                glDepthMask(shader.depth_write);
            }
            if (int wanted = shader.add; wanted != add && shader.transparent) {
                add = wanted;
                if (add)
                    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE, GL_ZERO, GL_ONE);
                else
                    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
            }
        }
        if (!bound) continue;
        if (int(command.mirrored) != front) {
            front = command.mirrored;
            glFrontFace(front ? GL_CW : GL_CCW); // the picture stands upside down, which turns all triangles round
        }
        Geometry::Surface &surface = *command.surface;
        if (!surface.vertex_array) {
            upload_surface(surface);
            vertex_array = surface.vertex_array;
        } else if (surface.vertex_array != vertex_array) {
            vertex_array = surface.vertex_array;
            glBindVertexArray(vertex_array);
        }
        if (command.buffer) {
            float node[16];
            write_matrix(node, command.instance->transform);
            bound->bind(node, command.lights);
            read_instances_from(surface, command.buffer->id, command.buffer->upload(), 0);
        } else {
            bound->bind(nullptr, command.lights);
            read_instances_from(surface, stream_id, stream_buffer,
                                base_instance ? 0 : uint32_t(size_t(command.first) * sizeof(InstanceData)));
        }

        int vertices = surface.index_count ? surface.index_count : surface.vertex_count;
        uint32_t first = base_instance ? uint32_t(command.first) : 0;
        GLenum type = surface.vertex_count <= 65536 ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT;
        if (surface.index_count && first)
            glDrawElementsInstancedBaseInstance(GL_TRIANGLES, vertices, type, nullptr, command.count, first);
        else if (surface.index_count)
            glDrawElementsInstanced(GL_TRIANGLES, vertices, type, nullptr, command.count);
        else if (first)
            glDrawArraysInstancedBaseInstance(GL_TRIANGLES, 0, vertices, command.count, first);
        else
            glDrawArraysInstanced(GL_TRIANGLES, 0, vertices, command.count);
        statistics.draw_calls++;
        statistics.objects += command.count;
        statistics.primitives += int64_t(command.count) * vertices / 3;
    }
}

// --- shadows of the sun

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
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR); // compares four neighbours and blends the answers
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

// Looks from the sun at a ball round all that is seen within the range, and collects what throws shadows there.
bool Renderer::place_shadow_map(World3D &world, const SceneView &view, const Vector3 &sun, float range,
                                SceneBlock &light_block) {
    const Camera3D &camera = *view.camera;
    Transform3D eye = camera.get_camera_transform();
    bool flat = camera.get_projection() == Camera3D::PROJECTION_ORTHOGONAL;
    Vector2 half = camera._get_half_extents(float(view.width) / float(view.height));
    float near = std::min(camera.get_near(), range), width = half.length();
    // The ball's centre lies on the line of sight, where the near and the far corners are equally far away.
    float middle = flat ? (near + range) / 2 : std::min(range, (near + range) / 2 * (1 + width * width));
    float radius = std::hypot(range - middle, flat ? width : range * width);
    Vector3 center = eye.xform(Vector3(0, 0, -middle));

    Vector3 up = std::fabs(sun.y) > 0.99f ? Vector3(0, 0, 1) : Vector3(0, 1, 0);
    Basis axes = Basis::looking_at(-sun, up);
    // In steps of whole texels, so that edges stand still while the camera moves.
    float texel = 2 * radius / float(shadow_size);
    Vector3 local = axes.xform_inv(center);
    local.x = std::floor(local.x / texel) * texel;
    local.y = std::floor(local.y / texel) * texel;
    center = axes.xform(local);
    Transform3D light(axes, center + sun * radius);
    Vector3 right = axes.get_column(0), top = axes.get_column(1);
    const Plane planes[5] = {Plane(right, center + right * radius), Plane(-right, center - right * radius),
                             Plane(top, center + top * radius), Plane(-top, center - top * radius),
                             Plane(-sun, center - sun * radius)};

    seen.clear();
    world.cull(planes, 5, seen);
    casters.clear();
    Vector3 at = camera.get_global_position();
    for (Instance *instance : seen) {
        if (!instance->casts_shadow || !in_range(world, *instance, at, view.viewport_bit)) continue;
        Geometry *geometry = instance->geometry ? instance->geometry : instance->instances->get_geometry();
        if (!geometry) continue;
        for (Geometry::Surface &surface : geometry->get_surfaces()) {
            Material *material = instance->material_override.ptr();
            if (!material) material = surface.material.ptr();
            if (!material) material = default_material.ptr();
            MaterialState *state = material->_get_state();
            if (!state || state->shader->transparent) continue;
            if (!state->shader->moves_vertices) state = plain_depth_materials[state->shader->cull].get();
            uint64_t key = uint64_t(state->shader->id & 0xFFFF) << 48 | uint64_t(state->id & 0xFFFFFF) << 24 |
                           (surface.id & 0x7FFFFF) << 1 | instance->mirrored;
            casters.order.push_back({key, uint32_t(casters.items.size())});
            casters.items.push_back({instance, &surface, state, 0});
        }
    }

    light_block = block;
    write_matrix(light_block.view, light.inverse());
    write_matrix(light_block.inv_view, light);
    write_projection(light_block.projection, light_block.inv_projection, Vector2(radius, radius), 0, 2 * radius, true);
    light_block.orthogonal = 1;

    // From the camera's view to the map: its clip space, moved to 0 … 1.
    float from_view[16], in_clip[16];
    multiply(from_view, light_block.view, block.inv_view);
    multiply(in_clip, light_block.projection, from_view);
    bool reversed = get_context_features().reversed_depth;
    float to_map[16] = {
        0.5f, 0, 0, 0, 0, 0.5f, 0, 0, 0, 0, reversed ? 1.0f : 0.5f, 0, 0.5f, 0.5f, reversed ? 0.0f : 0.5f, 1};
    multiply(block.shadow, to_map, in_clip);
    block.shadow_values[0] = texel * 1.2f;
    block.shadow_values[1] = range * 0.85f;
    block.shadow_values[2] = range;
    block.shadow_values[3] = 0.9f / float(shadow_size);
    return !casters.items.empty();
}

// --- background

static const char *const SKY_VERTEX = R"(
uniform float far;
out vec2 at;
void main() {
	at = vec2(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0);
	gl_Position = vec4(at, far, 1.0);
}
)";

static const char *const SKY_FRAGMENT = R"(
layout(std140) uniform Scene { mat4 view; mat4 inv_view; mat4 projection; mat4 inv_projection; };
uniform vec4 colors[6]; // top, horizon, ground at the horizon, ground below, toward the sun and reach of its glow, its colour
in vec2 at;
out vec4 color;
void main() {
	vec4 point = inv_projection * vec4(at, 0.5, 1.0);
	vec3 way = normalize(mat3(inv_view) * (point.xyz / point.w));
	float height = asin(clamp(way.y, -1.0, 1.0)) / 1.5707963;
	// Both colours change mostly near the horizon.
	color = height > 0.0 ? mix(colors[1], colors[0], 1.0 - pow(1.0 - height, 6.7))
			: mix(colors[2], colors[3], 1.0 - pow(1.0 + height, 50.0));
	float off_sun = acos(clamp(dot(way, colors[4].xyz), -1.0, 1.0)) / max(colors[4].w, 0.001);
	if (colors[4].w > 0.0 && off_sun < 1.0 && height > 0.0) color = mix(color, colors[5], pow(1.0 - off_sun, 6.7));
	color.a = 1.0;
}
)";

void Renderer::draw_sky(const SceneView &view) {
    Ref<Sky> sky = view.environment->get_sky();
    Ref<ProceduralSkyMaterial> look = sky.is_valid() ? sky->get_material() : nullptr;
    if (look.is_null()) return;
    if (!sky_program) {
        std::string error;
        sky_program = link_program(TranslatedShader(), SKY_VERTEX, SKY_FRAGMENT, error);
        if (!sky_program) ERR_PRINT(String("Shader error: ") + error.c_str());
        sky_location = glGetUniformLocation(sky_program, "colors");
        glGenVertexArrays(1, &empty_vertex_array);
    }
    float colors[6][4] = {};
    write_color(colors[0], look->get_sky_top_color(), 1);
    write_color(colors[1], look->get_sky_horizon_color(), 1);
    write_color(colors[2], look->get_ground_horizon_color(), 1);
    write_color(colors[3], look->get_ground_bottom_color(), 1);
    if (!lights.empty() && block.lights[0].place[3] == 0) {
        const float *place = block.lights[0].place;
        Vector3 toward = view.camera->get_camera_transform().basis.xform(Vector3(place[0], place[1], place[2]));
        std::copy_n(&toward.x, 3, colors[4]);
        colors[4][3] = float(Math::deg_to_rad(look->get_sun_angle_max()));
        for (int i = 0; i < 3; i++) colors[5][i] = block.lights[0].color[i] / float(Math::PI);
    }
    glUseProgram(sky_program);
    glUniform4fv(sky_location, 6, colors[0]);
    glUniform1f(glGetUniformLocation(sky_program, "far"), get_context_features().reversed_depth ? 0.0f : 1.0f);
    glBindVertexArray(empty_vertex_array);
    glEnable(GL_DEPTH_TEST);
    glDepthMask(GL_FALSE);
    glDisable(GL_CULL_FACE);
    glDisable(GL_BLEND);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    statistics.draw_calls++;
}

static Color ambient_of(const Environment *environment, float &energy) {
    energy = 1;
    if (!environment) return Color(0, 0, 0);
    switch (environment->get_ambient_source()) {
    case Environment::AMBIENT_SOURCE_DISABLED: return Color(0, 0, 0);
    case Environment::AMBIENT_SOURCE_COLOR: break;
    default:
        if (environment->get_background() == Environment::BG_COLOR) return environment->get_bg_color();
        if (environment->get_background() == Environment::BG_SKY && environment->get_sky().is_valid())
            if (Ref<ProceduralSkyMaterial> look = environment->get_sky()->get_material(); look.is_valid()) {
                energy = environment->get_ambient_light_energy();
                return look->get_sky_top_color().lerp(look->get_sky_horizon_color(), 0.5f);
            }
    }
    energy = environment->get_ambient_light_energy();
    return environment->get_ambient_light_color();
}

// --- a picture

void Renderer::draw(World3D &world, const SceneView &view) {
    const Camera3D &camera = *view.camera;
    if (default_material.is_null()) {
        default_material = Ref<Material>(memnew(StandardMaterial3D));
        for (int cull = 0; cull < 3; cull++) {
            const char *const modes[] = {"cull_back", "cull_front", "cull_disabled"};
            plain_depth_materials[cull] = std::make_unique<MaterialState>();
            plain_depth_materials[cull]->set_text(
                translate_shader(String("shader_type spatial; render_mode unshaded, ") + modes[cull] + ";", "shadows"),
                {});
        }
        glGenBuffers(1, &scene_buffer);
        glGenBuffers(1, &stream_buffer);
    }

    std::memset(&block, 0, offsetof(SceneBlock, lights));
    Transform3D eye = camera.get_camera_transform();
    write_matrix(block.view, eye.inverse());
    write_matrix(block.inv_view, eye);
    bool flat = camera.get_projection() == Camera3D::PROJECTION_ORTHOGONAL;
    write_projection(block.projection, block.inv_projection,
                     camera._get_half_extents(float(view.width) / float(view.height)), camera.get_near(),
                     camera.get_far(), flat);
    block.orthogonal = flat;
    block.time = float(view.time);
    block.viewport_size[0] = float(view.width);
    block.viewport_size[1] = float(view.height);
    block.soft_shadows = soft_shadows;
    float energy;
    Color ambient = ambient_of(view.environment, energy);
    write_color(block.ambient, ambient, energy);
    if (view.environment && view.environment->is_fog_enabled()) {
        write_color(block.fog, view.environment->get_fog_light_color(), 1);
        block.fog[3] = view.environment->get_fog_density();
    }

    Vector3 sun;
    bool has_shadow;
    float shadow_range = 0;
    prepare_shadow_map();
    collect_lights(world, view, sun, has_shadow, shadow_range);
    block.light_count = int32_t(lights.size());
    collect_items(world, view);
    SceneBlock light_block;
    bool draws_shadows = has_shadow && place_shadow_map(world, view, sun, shadow_range, light_block);

    stream.clear();
    if (draws_shadows) make_commands(casters, true);
    make_commands(opaque, false);
    make_commands(transparent, false);
    if (!stream.empty()) {
        glBindBuffer(GL_ARRAY_BUFFER, stream_buffer);
        glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(stream.size() * sizeof(InstanceData)), stream.data(), GL_STREAM_DRAW);
    }
    bind_global_parameters(view.transparent);

    bool reversed = get_context_features().reversed_depth;
    glDepthFunc(reversed ? GL_GEQUAL : GL_LEQUAL);
    glClearDepth(reversed ? 0 : 1);
    glDepthMask(GL_TRUE);
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_BLEND);
    glEnable(GL_DEPTH_TEST);
    auto send_block = [&](const SceneBlock &content) {
        glBindBuffer(GL_UNIFORM_BUFFER, scene_buffer);
        glBufferData(GL_UNIFORM_BUFFER, sizeof(content), &content, GL_STREAM_DRAW);
        glBindBufferBase(GL_UNIFORM_BUFFER, 0, scene_buffer);
    };

    if (has_shadow) {
        glBindFramebuffer(GL_FRAMEBUFFER, shadow_framebuffer);
        glViewport(0, 0, shadow_size, shadow_size);
        glClear(GL_DEPTH_BUFFER_BIT);
        if (draws_shadows) {
            send_block(light_block);
            // Away from the sun, so that a surface doesn't shade itself; what stands before the map's box still counts.
            glEnable(GL_POLYGON_OFFSET_FILL);
            glPolygonOffset(reversed ? -1.5f : 1.5f, reversed ? -2 : 2);
            glEnable(GL_DEPTH_CLAMP);
            draw_commands(casters, ScenePass::DEPTH);
            glDisable(GL_DEPTH_CLAMP);
            glDisable(GL_POLYGON_OFFSET_FILL);
        }
    }
    glActiveTexture(GL_TEXTURE0 + SHADOW_UNIT);
    glBindTexture(GL_TEXTURE_2D, shadow_map);
    glBindSampler(SHADOW_UNIT, 0);

    glBindFramebuffer(GL_FRAMEBUFFER, view.framebuffer);
    glViewport(0, 0, view.width, view.height);
    send_block(block);
    glEnable(GL_FRAMEBUFFER_SRGB);
    glDepthMask(GL_TRUE);
    Environment::BGMode background =
        view.environment ? view.environment->get_background() : Environment::BG_CLEAR_COLOR;
    Color clear = background == Environment::BG_COLOR ? view.environment->get_bg_color() : Color(0.3f, 0.3f, 0.3f);
    clear = background == Environment::BG_CLEAR_COLOR && view.transparent ? Color(0, 0, 0, 0)
                                                                          : Color(clear.srgb_to_linear(), 1);
    glClearColor(clear.r, clear.g, clear.b, clear.a);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    const ScenePass pass = has_shadow ? ScenePass::WITH_SHADOWS : ScenePass::WITHOUT_SHADOWS;
    draw_commands(opaque, pass);
    if (background == Environment::BG_SKY) draw_sky(view);
    glEnable(GL_BLEND);
    draw_commands(transparent, pass);

    // As the 2D part expects it
    glDisable(GL_BLEND);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glDisable(GL_FRAMEBUFFER_SRGB);
    glDepthMask(GL_TRUE);
    glFrontFace(GL_CCW);
    glBindVertexArray(0);
    glUseProgram(0);
    for (uint32_t unit = 0; unit < 8; unit++) glBindSampler(unit, 0);
    glActiveTexture(GL_TEXTURE0);
}

void Renderer::release() {
    default_material.unref();
    for (auto &material : plain_depth_materials) material.reset();
    glDeleteTextures(1, &shadow_map);
    glDeleteFramebuffers(1, &shadow_framebuffer);
    glDeleteBuffers(1, &scene_buffer);
    glDeleteBuffers(1, &stream_buffer);
    glDeleteProgram(sky_program);
    glDeleteVertexArrays(1, &empty_vertex_array);
    shadow_map = shadow_framebuffer = scene_buffer = stream_buffer = sky_program = empty_vertex_array = 0;
    release_standard_shaders();
}

} // namespace engine
