/*
 * Keeps shapes in main memory, tells their users about changes and packs them into OpenGL buffers
 * on request. Users form a linked list that starts in their Shape. An InstanceBuffer is both a
 * shape and a user of its Geometry, so it passes news from the Geometry on to its own users.
 * Changes to instances only set flags, which get_box() and upload() work off later in blocks. Both
 * upload functions need a current OpenGL context; the clean-up code asks has_context() first.
 */
#include <engine/render/mesh_buffers.h>

#include <engine/render/gl_context.h>
#include <engine/render/scene_shader.h>

#include <epoxy/gl.h>

#include <cmath>
#include <cstring>

using namespace godot;

namespace engine {

// --- shapes and their users

void ShapeUser::use_shape(Shape *new_shape) {
    // Moves this user from the list of its old shape to the head of the new one's, without
    // searching either. Null only detaches it. shape_changed() is not called from here.
    if (shape == new_shape) return;
    // A user without a predecessor is the head of the list, so the shape's own pointer has to move
    // on instead.
    if (shape) {
        (previous ? previous->next : shape->users) = next;
        if (next) next->previous = previous;
    }
    shape = new_shape;
    previous = next = nullptr;
    if (!shape) return;
    // Newcomers go to the front, so one that joins during tell_users() isn't told in that round.
    next = shape->users;
    if (next) next->previous = this;
    shape->users = this;
}

void Shape::tell_users() {
    // shape_changed() must not destroy or detach the user that comes next, because its address is
    // already held here.
    for (ShapeUser *user = users; user;) {
        ShapeUser *next = user->next; // this user may detach itself
        user->shape_changed();
        user = next;
    }
}

Shape::~Shape() {
    // Each user is detached before it is told, so it finds used_shape() null and can drop its own
    // pointers. Detaching also moves the head on, which ends the loop; a user must not attach
    // itself to this shape again.
    while (users) {
        ShapeUser *user = users;
        user->use_shape(nullptr);
        user->shape_changed();
    }
}

// --- Geometry

enum {
    ARRAY_VERTEX = 0,
    ARRAY_NORMAL = 1,
    ARRAY_COLOR = 3,
    ARRAY_TEX_UV = 4,
    ARRAY_TEX_UV2 = 5,
    ARRAY_INDEX = 12,
    ARRAY_MAX = 13
};

// Makes all its checks before the first change, so a refused surface leaves no trace. Telling the
// users is left to the callers, who can then do it once for many surfaces.
bool Geometry::append(const Array &arrays, const Ref<Material> &material) {
    if (arrays.size() != ARRAY_MAX) return false;
    PackedVector3Array vertices = arrays[ARRAY_VERTEX];
    int64_t count = vertices.size();
    if (!count || count > INT32_MAX) return false;
    for (int slot : {ARRAY_NORMAL, ARRAY_COLOR, ARRAY_TEX_UV, ARRAY_TEX_UV2}) {
        const Variant &value = arrays[slot];
        int64_t size = slot == ARRAY_NORMAL  ? PackedVector3Array(value).size()
                       : slot == ARRAY_COLOR ? PackedColorArray(value).size()
                                             : PackedVector2Array(value).size();
        // A missing or empty attribute is fine, as upload_surface() fills in a default. With 4
        // vertices, 4 or 0 normals pass, but 3 don't.
        if (value.get_type() != Variant::NIL && size != count && size) return false;
    }
    PackedInt32Array indices = arrays[ARRAY_INDEX];
    // The graphics card would read outside the vertex buffer with a wrong index.
    for (int32_t index : indices)
        if (index < 0 || index >= count) return false;

    Surface surface;
    surface.arrays = arrays;
    surface.material = material;
    surface.vertex_count = int(count);
    surface.index_count = int(indices.size());
    // Starting from a real vertex keeps the origin out of the box unless the surface reaches it.
    Vector3 low = vertices.ptr()[0], high = low;
    for (const Vector3 &vertex : vertices) {
        low = low.min(vertex);
        high = high.max(vertex);
    }
    surface.box = AABB(low, high - low);
    static uint32_t last_id = 0;
    surface.id = ++last_id;
    // The first surface replaces the box, because merging with the empty one would stretch it to
    // the origin.
    box = surfaces.empty() ? surface.box : box.merge(surface.box);
    surfaces.push_back(std::move(surface));
    return true;
}

void Geometry::release() {
    // Surfaces that were never uploaded hold zeros, which OpenGL ignores when deleting.
    if (has_context())
        for (Surface &surface : surfaces) {
            glDeleteVertexArrays(1, &surface.vertex_array);
            glDeleteBuffers(1, &surface.vertex_buffer);
            glDeleteBuffers(1, &surface.index_buffer);
        }
    surfaces.clear();
    box = AABB();
}

// Runs before ~Shape() tells the users, so the surfaces are already gone by then.
Geometry::~Geometry() { release(); }

bool Geometry::add_surface(const Array &arrays, const Ref<Material> &material) {
    if (!append(arrays, material)) return false;
    tell_users();
    return true;
}

void Geometry::set_surfaces(const std::vector<std::pair<Array, Ref<Material>>> &new_surfaces) {
    release();
    // Parts that append() refuses are left out without an error.
    for (const auto &[arrays, material] : new_surfaces) append(arrays, material);
    tell_users();
}

void Geometry::set_surface_material(int surface, const Ref<Material> &material) {
    // Neither checks the index nor makes pending surfaces. Mesh takes care of both by calling
    // get_surface_count() first.
    surfaces[size_t(surface)].material = material;
    tell_users();
}

void Geometry::clear() {
    if (surfaces.empty()) return;
    release();
    tell_users();
}

// One vertex as it lies in the buffer. The fourth part of the normal stays 0 and keeps the fields
// after it aligned to four bytes.
struct Vertex {
    Vector3 place;
    int16_t normal[4]; // -32767 to 32767
    uint8_t color[4];
    Vector2 uv, uv2;
};
// 12 + 8 + 4 + 8 + 8 bytes, without padding. The build stops here if vectors are made of doubles,
// which the GL_FLOAT attributes couldn't read.
static_assert(sizeof(Vertex) == 40);

// Makes new OpenGL objects without deleting earlier ones, so call it only for a surface that has
// none. The vertex array is still bound on return.
void upload_surface(Geometry::Surface &surface) {
    PackedVector3Array places = surface.arrays[ARRAY_VERTEX], normals = surface.arrays[ARRAY_NORMAL];
    PackedColorArray colors = surface.arrays[ARRAY_COLOR];
    PackedVector2Array uvs = surface.arrays[ARRAY_TEX_UV], uv2s = surface.arrays[ARRAY_TEX_UV2];
    PackedInt32Array indices = surface.arrays[ARRAY_INDEX];
    std::vector<Vertex> vertices(size_t(surface.vertex_count));
    for (size_t i = 0; i < vertices.size(); i++) {
        Vertex &vertex = vertices[i];
        vertex.place = places.ptr()[i];
        Vector3 normal = normals.is_empty() ? Vector3(0, 1, 0) : normals.ptr()[i];
        // Clamping keeps overlong normals from overflowing 16 bits. 0.5 becomes 16383.5, rounded
        // to 16384.
        for (int axis = 0; axis < 3; axis++)
            vertex.normal[axis] = int16_t(std::lround(CLAMP(normal[axis], -1.0f, 1.0f) * 32767));
        Color color = colors.is_empty() ? Color(1, 1, 1, 1) : colors.ptr()[i];
        // The cast cuts off fractions, so adding a half rounds: 0.5 gives 127.5 + 0.5 = 128.
        for (int channel = 0; channel < 4; channel++)
            vertex.color[channel] = uint8_t(CLAMP(color[channel], 0.0f, 1.0f) * 255 + 0.5f);
        if (!uvs.is_empty()) vertex.uv = uvs.ptr()[i];
        if (!uv2s.is_empty()) vertex.uv2 = uv2s.ptr()[i];
    }

    glGenVertexArrays(1, &surface.vertex_array);
    glBindVertexArray(surface.vertex_array);
    glGenBuffers(1, &surface.vertex_buffer);
    glBindBuffer(GL_ARRAY_BUFFER, surface.vertex_buffer);
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(vertices.size() * sizeof(Vertex)), vertices.data(), GL_STATIC_DRAW);
    // The vertex array remembers the buffer bound at this call, so the vertex buffer must be bound
    // before. The pointer argument is then an offset into it.
    auto attribute = [](uint32_t index, int size, GLenum type, bool normalized, size_t offset) {
        glEnableVertexAttribArray(index);
        glVertexAttribPointer(index, size, type, normalized, sizeof(Vertex), reinterpret_cast<void *>(offset));
    };
    attribute(VERTEX_PLACE, 3, GL_FLOAT, false, offsetof(Vertex, place));
    attribute(VERTEX_NORMAL, 4, GL_SHORT, true, offsetof(Vertex, normal));
    attribute(VERTEX_COLOR, 4, GL_UNSIGNED_BYTE, true, offsetof(Vertex, color));
    attribute(VERTEX_UV, 2, GL_FLOAT, false, offsetof(Vertex, uv));
    attribute(VERTEX_UV2, 2, GL_FLOAT, false, offsetof(Vertex, uv2));
    // These attributes advance once per instance instead of once per vertex. Their buffer isn't
    // set here; instance_source records it.
    for (uint32_t i = INSTANCE_ROWS; i <= INSTANCE_CUSTOM; i++) {
        glEnableVertexAttribArray(i);
        glVertexAttribDivisor(i, 1);
    }
    if (indices.is_empty()) return;

    glGenBuffers(1, &surface.index_buffer);
    // This binding is stored in the vertex array, which therefore has to be bound still.
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, surface.index_buffer);
    // With 65536 vertices the highest index is 65535, which just fits 16 bits. Draw calls must
    // choose the index type by the same limit.
    if (surface.vertex_count <= 65536) {
        std::vector<uint16_t> small(indices.begin(), indices.end());
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(small.size() * 2), small.data(), GL_STATIC_DRAW);
    } else {
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(indices.size() * 4), indices.ptr(), GL_STATIC_DRAW);
    }
}

// --- InstanceBuffer

void InstanceData::set_transform(const Transform3D &transform) {
    // Each row of the basis is followed by its part of the origin, so origin.y ends up in rows[7].
    for (int row = 0; row < 3; row++) {
        const Vector3 &axis = transform.basis.rows[row];
        rows[row * 4] = axis.x;
        rows[row * 4 + 1] = axis.y;
        rows[row * 4 + 2] = axis.z;
        rows[row * 4 + 3] = transform.origin[row];
    }
}

Transform3D InstanceData::get_transform() const {
    return Transform3D(Basis(rows[0], rows[1], rows[2], rows[4], rows[5], rows[6], rows[8], rows[9], rows[10]),
                       Vector3(rows[3], rows[7], rows[11]));
}

uint32_t InstanceBuffer::next_id() {
    static uint32_t last = 0;
    return ++last;
}

InstanceBuffer::~InstanceBuffer() {
    if (buffer && has_context()) glDeleteBuffers(1, &buffer);
}

void InstanceBuffer::set_geometry(Geometry *new_geometry) {
    geometry = new_geometry;
    use_shape(new_geometry);
    // use_shape() doesn't report back, so the boxes are marked as outdated here.
    shape_changed();
}

void InstanceBuffer::shape_changed() {
    // The geometry is gone or was never set, and the pointer must not outlive it.
    if (!used_shape()) geometry = nullptr;
    for (Block &block : blocks) block.unmeasured = true;
    box_changed = true;
    tell_users();
}

void InstanceBuffer::changed() {
    // Read before it is overwritten: an outdated box means that the users have been told already.
    bool known = box_changed;
    box_changed = anything_unsent = true;
    if (!known) tell_users(); // telling them once is enough until get_box() measures again
}

void InstanceBuffer::resize(int count) {
    data.assign(size_t(count), InstanceData());
    // Rounds up, so 20 instances get 2 blocks. New blocks start out unmeasured and unsent.
    blocks.assign(size_t(count + BLOCK - 1) / BLOCK, Block());
    box_changed = anything_unsent = true;
    tell_users();
}

void InstanceBuffer::set_drawn_count(int count) {
    if (drawn == count) return;
    drawn = count;
    // The new limit may cut through a block, whose box covers only its drawn instances. The data
    // stays the same, so nothing needs sending.
    for (Block &block : blocks) block.unmeasured = true;
    box_changed = true;
    tell_users();
}

InstanceData *InstanceBuffer::rewrite(int count) {
    data.resize(size_t(count));
    // Fresh blocks count as unsent, so the next upload sends everything and the caller needn't
    // mark single instances.
    blocks.assign(size_t(count + BLOCK - 1) / BLOCK, Block());
    changed();
    return data.data();
}

const AABB &InstanceBuffer::get_box() const {
    if (!box_changed) return box;
    box_changed = false;
    box = AABB();
    if (!geometry || geometry->get_surfaces().empty()) return box;
    bool empty = true;
    int count = get_drawn_count();
    Vector3 half = geometry->get_box().size * 0.5f, center = geometry->get_box().position + half;
    for (int b = 0; b * BLOCK < count; b++) {
        Block &block = blocks[size_t(b)];
        if (block.unmeasured) {
            block.unmeasured = false;
            block.empty = true;
            Vector3 low(INFINITY, INFINITY, INFINITY), high = -low;
            for (int i = b * BLOCK; i < std::min(count, (b + 1) * BLOCK); i++) {
                const float *m = data[size_t(i)].rows;
                bool written = false;
                Vector3 at, reach;
                for (int row = 0; row < 3; row++, m += 4) {
                    written |= m[0] != 0 || m[1] != 0 || m[2] != 0;
                    at[row] = m[0] * center.x + m[1] * center.y + m[2] * center.z + m[3];
                    // Half the size of the turned box along this axis. A row of (0, 0, 1) and a
                    // half size of (2, 1, 0.5) give 0.5, the old depth.
                    reach[row] = std::fabs(m[0]) * half.x + std::fabs(m[1]) * half.y + std::fabs(m[2]) * half.z;
                }
                // Only the basis counts here: an instance with an origin but a zero basis is left
                // out too.
                if (!written) continue;
                block.empty = false;
                low = low.min(at - reach);
                high = high.max(at + reach);
            }
            if (!block.empty) block.box = AABB(low, high - low);
        }
        if (block.empty) continue;
        box = empty ? block.box : box.merge(block.box);
        empty = false;
    }
    return box;
}

uint32_t InstanceBuffer::upload() {
    if (buffer && !anything_unsent) return buffer;
    anything_unsent = false;
    if (!buffer) glGenBuffers(1, &buffer);
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    int count = size();
    // A new size needs new storage, which is filled with all instances at once, including those
    // beyond the drawn count.
    if (buffer_size != count) {
        buffer_size = count;
        glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(size_t(count) * sizeof(InstanceData)), data.data(), GL_DYNAMIC_DRAW);
        for (Block &block : blocks) block.unsent = false;
        return buffer;
    }
    for (int b = 0, blocks_count = int(blocks.size()); b < blocks_count; b++) {
        if (!blocks[size_t(b)].unsent) continue;
        int first = b * BLOCK; // adjacent blocks are sent together
        for (; b < blocks_count && blocks[size_t(b)].unsent; b++) blocks[size_t(b)].unsent = false;
        // b is now one past the run, and the last block may be partly filled. With 40 instances
        // and blocks 1 and 2 unsent, first is 16 and end is min(40, 48) = 40, so 24 are sent. The
        // outer loop may skip block b, which needs no sending.
        int end = std::min(count, b * BLOCK);
        glBufferSubData(GL_ARRAY_BUFFER, GLintptr(size_t(first) * sizeof(InstanceData)),
                        GLsizeiptr(size_t(end - first) * sizeof(InstanceData)), &data[size_t(first)]);
    }
    return buffer;
}

} // namespace engine
