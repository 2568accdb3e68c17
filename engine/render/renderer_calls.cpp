// Turns sorted items into as few driver calls as possible.

#include <engine/render/renderer.h>

#include <engine/render/gl_context.h>
#include <engine/render/shader_numbers.h>

#include <epoxy/gl.h>

#include <algorithm>
#include <cstring>
#include <utility>

using namespace godot;

namespace engine {

void upload_surface(Geometry::Surface &surface); // mesh_buffers.cpp

// Multimeshes of up to this many instances are drawn together with single instances, so that people in the same clothes
// take one draw call.
static constexpr int FEW = 4;

// A software driver doesn't start to fill triangles until a flush. Without one, its threads would idle until the frame
// is complete.
static constexpr int64_t FLUSH_EVERY = 100'000; // triangles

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

void Renderer::make_commands(List &list) {
    std::sort(list.order.begin(), list.order.end());
    for (const Order &order : list.order) {
        const Item &item = list.items[order.item];
        Instance *instance = item.instance;
        InstanceBuffer *buffer = instance->instances;
        const auto [first_copy, count] = buffer ? instance->find_seen_copies(list.planes) : std::pair(0, 1);
        if (!count) continue;
        bool streamed = !buffer || count <= FEW;
        int first = streamed ? int(stream.size()) : first_copy;
        if (streamed) {
            stream.resize(stream.size() + size_t(count));
            if (buffer)
                for (int i = 0; i < count; i++)
                    place(stream[size_t(first + i)], instance->transform, buffer->read(first_copy + i));
            else
                place(stream[size_t(first)], instance->transform);
            Command *last = list.commands.empty() ? nullptr : &list.commands.back();
            if (last && !last->buffer && last->surface == item.surface && last->material == item.material &&
                last->mirrored == instance->mirrored && last->lights == item.lights) {
                last->count += count;
                continue;
            }
        }
        list.commands.push_back({item.surface, item.material, streamed ? nullptr : buffer, instance, first, count,
                                 item.lights, instance->mirrored});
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

namespace {

// The driver's current state, so that nothing is set twice.
class Pipeline {
    const SceneProgram *program = nullptr;
    uint32_t vertex_array = 0;
    int cull = -1, front = -1, depth = -1, add = -1;

public:
    void use(const SceneProgram &wanted) {
        if (&wanted != std::exchange(program, &wanted)) glUseProgram(wanted.program);
    }
    void show_faces(const SceneShader &shader, bool mirrored) {
        if (shader.cull != std::exchange(cull, shader.cull)) {
            cull == SceneShader::CULL_NONE ? glDisable(GL_CULL_FACE) : glEnable(GL_CULL_FACE);
            glCullFace(cull == SceneShader::CULL_FRONT ? GL_FRONT : GL_BACK);
        }
        // The picture is drawn upside down, which reverses the winding of all triangles.
        if (int(mirrored) != std::exchange(front, mirrored)) glFrontFace(mirrored ? GL_CW : GL_CCW);
    }
    void set_depth(const SceneShader &shader) {
        const int wanted = shader.depth_test * 2 + shader.depth_write;
        if (wanted == std::exchange(depth, wanted)) return;
        // With the test off, OpenGL writes no depth either, whatever the mask says. That is intended.
        shader.depth_test ? glEnable(GL_DEPTH_TEST) : glDisable(GL_DEPTH_TEST);
        glDepthMask(shader.depth_write);
    }
    void set_blending(const SceneShader &shader) {
        if (!shader.transparent || int(shader.add) == std::exchange(add, shader.add)) return;
        if (add)
            glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE, GL_ZERO, GL_ONE);
        else
            glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    }
    void read_vertices_of(Geometry::Surface &surface) {
        if (!surface.vertex_array)
            upload_surface(surface); // leaves its new vertex array bound
        else if (surface.vertex_array != vertex_array)
            glBindVertexArray(surface.vertex_array);
        vertex_array = surface.vertex_array;
    }
};

} // namespace

void Renderer::draw_instances(const Command &command, SceneProgram &program) {
    Geometry::Surface &surface = *command.surface;
    const bool base_instance = get_context_features().base_instance;
    const auto offset = uint32_t(base_instance ? 0 : size_t(command.first) * sizeof(InstanceData));
    if (command.buffer) {
        float node[16];
        write_matrix(node, command.instance->transform);
        program.bind(node, command.lights);
        read_instances_from(surface, command.buffer->id, command.buffer->upload(), offset);
    } else {
        program.bind(nullptr, command.lights);
        read_instances_from(surface, stream_id, stream_buffer, offset);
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

void Renderer::draw_commands(const List &list, ScenePass pass) {
    Pipeline pipeline;
    const MaterialState *material = nullptr;
    int64_t flushed_at = statistics.primitives;
    for (const Command &command : list.commands) {
        SceneShader &shader = *command.material->shader;
        SceneProgram *program = shader.get_program(pass, lighting_for(command.lights));
        if (!program) continue;
        pipeline.use(*program);
        if (command.material != std::exchange(material, command.material))
            command.material->block.bind(FIRST_MATERIAL_UNIT);
        pipeline.show_faces(shader, command.mirrored);
        if (pass != ScenePass::DEPTH) pipeline.set_depth(shader);
        pipeline.set_blending(shader);
        pipeline.read_vertices_of(*command.surface);
        draw_instances(command, *program);
        if (get_context_features().on_processor && statistics.primitives - flushed_at >= FLUSH_EVERY) {
            glFlush();
            flushed_at = statistics.primitives;
        }
    }
}

} // namespace engine
