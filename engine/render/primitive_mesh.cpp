/*
 * Makes the vertex arrays of boxes, prisms, planes, spheres, cylinders, capsules and tori.
 * PrimitiveMesh gives its geometry a function to run later, which calls the shape's own
 * _create_arrays and pairs the result with the material. Each shape sizes a Builder, fills it with
 * flat faces or with the rows of a Circle, and takes the finished arrays from it. Joining works on
 * the vertices added last, so it has to follow its own rows before anything else is added.
 */
#include <engine/render/mesh_buffers.h>

#include <godot_cpp/classes/box_mesh.hpp>
#include <godot_cpp/classes/capsule_mesh.hpp>
#include <godot_cpp/classes/cylinder_mesh.hpp>
#include <godot_cpp/classes/prism_mesh.hpp>
#include <godot_cpp/classes/quad_mesh.hpp>
#include <godot_cpp/classes/sphere_mesh.hpp>
#include <godot_cpp/classes/torus_mesh.hpp>

namespace godot {

namespace {

// Builds surfaces from grids of vertices. Seen from outside, a grid's rows run from left to right and follow each other
// downward; that makes its triangles clockwise.
class Builder {
    PackedVector3Array places, normals;
    PackedVector2Array uvs;
    PackedInt32Array indices;
    // These point into the arrays above, which therefore must not change size while vertices and
    // triangles are being added.
    Vector3 *place, *normal;
    Vector2 *uv;
    int32_t *index;
    int vertex_count = 0, index_count = 0;

public:
    // `vertices` and `triangles` are upper limits for what will be added.
    Builder(int vertices, int triangles) {
        places.resize(vertices);
        normals.resize(vertices);
        uvs.resize(vertices);
        indices.resize(triangles * 3);
        place = places.ptrw();
        normal = normals.ptrw();
        uv = uvs.ptrw();
        index = indices.ptrw();
    }

    int get_vertex_count() const { return vertex_count; }

    // Nothing checks the limit given to the constructor, so a shape that adds more rows must also
    // raise its count there.
    void add_vertex(const Vector3 &at, const Vector3 &way, const Vector2 &picture) {
        place[vertex_count] = at;
        normal[vertex_count] = way;
        uv[vertex_count++] = picture;
    }

    // Leaves out triangles without area, at the tips of cones and the poles of spheres.
    void add_triangle(int a, int b, int c) {
        // Compares places, not indices: the vertices at a pole have different normals and texture
        // coordinates but share one place.
        if (place[a] == place[b] || place[b] == place[c] || place[c] == place[a]) return;
        index[index_count++] = a;
        index[index_count++] = b;
        index[index_count++] = c;
    }

    // Joins the last (columns + 1) * (rows + 1) vertices into a grid.
    void join_grid(int columns, int rows) {
        // With 2 columns and 1 row, the last six vertices are 0 to 5, and the first cell becomes
        // the triangles 0, 1, 3 and 1, 4, 3.
        int row = vertex_count - (columns + 1) * (rows + 1);
        for (int y = 0; y < rows; y++, row += columns + 1)
            for (int x = row; x < row + columns; x++) {
                int below = x + columns + 1;
                add_triangle(x, x + 1, below);
                add_triangle(x + 1, below + 1, below);
            }
    }

    // A flat side, given by its top left corner and two edges.
    void add_face(const Vector3 &corner, const Vector3 &right, const Vector3 &down, int columns = 1, int rows = 1,
                  const Vector2 &uv_from = {0, 0}, const Vector2 &uv_size = {1, 1}) {
        // Points toward the viewer who sees `right` and `down` that way: with +x and -y, the
        // result is +z.
        Vector3 way = down.cross(right).normalized();
        for (int y = 0; y <= rows; y++)
            for (int x = 0; x <= columns; x++) {
                // `columns` and `rows` must be at least 1; callers pass the number of subdivisions
                // plus 1.
                float u = float(x) / float(columns), v = float(y) / float(rows);
                add_vertex(corner + right * u + down * v, way, uv_from + uv_size * Vector2(u, v));
            }
        join_grid(columns, rows);
    }

    // Fills the polygon of the last `corners` + 1 vertices, of which the last one repeats the first.
    void join_polygon(int corners, bool seen_from_above) {
        // A fan around the first vertex. Four corners give the triangles 0, 1, 2 and 0, 2, 3, and
        // the repeated vertex 4 stays unused. A Circle runs counterclockwise when seen from above,
        // so the order is swapped for that side.
        int first = vertex_count - corners - 1;
        for (int i = first + 1; i + 1 < first + corners; i++)
            seen_from_above ? add_triangle(first, i + 1, i) : add_triangle(first, i, i + 1);
    }

    Array finish() {
        // Cuts off the room for triangles that add_triangle left out. The arrays are moved out
        // afterwards, so the builder is used up.
        indices.resize(index_count);
        Array arrays;
        arrays.resize(Mesh::ARRAY_MAX);
        arrays[Mesh::ARRAY_VERTEX] = std::move(places);
        arrays[Mesh::ARRAY_NORMAL] = std::move(normals);
        arrays[Mesh::ARRAY_TEX_UV] = std::move(uvs);
        if (index_count) arrays[Mesh::ARRAY_INDEX] = std::move(indices);
        return arrays;
    }
};

// Directions around the y axis, from +z toward +x; the last one repeats the first.
struct Circle {
    std::vector<Vector2> ways; // x and z

    explicit Circle(int segments) : ways(size_t(segments) + 1) {
        for (int i = 0; i < segments; i++) {
            double angle = Math::TAU * i / segments;
            ways[size_t(i)] = Vector2(float(std::sin(angle)), float(std::cos(angle)));
        }
        // Copied, not calculated, so that both ends of the seam lie at exactly the same place. The
        // vertex is doubled because the texture starts at 0 on one side and ends at 1 on the
        // other.
        ways[size_t(segments)] = ways[0];
    }

    // Adds one row of vertices of a round body. `slope` is the normal's component along y, `outward` the one away from
    // the axis.
    void add_row(Builder &builder, float radius, float y, float outward, float slope, float v) const {
        float last = float(ways.size() - 1);
        for (size_t i = 0; i < ways.size(); i++) {
            Vector2 way = ways[i];
            builder.add_vertex(Vector3(way.x * radius, y, way.y * radius),
                               Vector3(way.x * outward, slope, way.y * outward), Vector2(float(i) / last, v));
        }
    }

    // The rim gets vertices of its own, since the cap's normals point straight up or down.
    // Directions from -1 to 1 become texture coordinates from 0 to 1, and the bottom is flipped so
    // that its picture isn't mirrored when seen from below.
    void add_cap(Builder &builder, float radius, float y, bool top) const {
        for (const Vector2 &way : ways)
            builder.add_vertex(Vector3(way.x * radius, y, way.y * radius), Vector3(0, top ? 1 : -1, 0),
                               Vector2((way.x + 1) / 2, ((top ? way.y : -way.y) + 1) / 2));
        builder.join_polygon(int(ways.size()) - 1, top);
    }
};

} // namespace

// --- common to all

PrimitiveMesh::PrimitiveMesh() { _shape_changed(); }

// The constructor calls this while the object is still only a PrimitiveMesh, so the shape's own
// _create_arrays can't be reached yet. Handing over a function puts the call off until the object
// is complete.
void PrimitiveMesh::_shape_changed() {
    geometry->make_later(
        [](void *owner) {
            auto *mesh = static_cast<PrimitiveMesh *>(owner);
            mesh->geometry->set_surfaces({{mesh->_create_arrays(), mesh->material}});
        },
        this);
}

void PrimitiveMesh::set_material(const Ref<Material> &new_material) {
    if (material == new_material) return;
    material = new_material;
    // A geometry that is still unmade picks up the new material when it is made. Otherwise the
    // material is exchanged without building the arrays again.
    if (!geometry->is_unmade() && get_surface_count()) geometry->set_surface_material(0, material);
}

void PrimitiveMesh::_bind_methods() {
    BIND_PROPERTY(PrimitiveMesh, material);
    ClassDB::bind_method(D_METHOD("get_mesh_arrays"), &PrimitiveMesh::get_mesh_arrays);
}

// --- flat shapes

Array BoxMesh::_create_arrays() const {
    int w = subdivide_width + 1, h = subdivide_height + 1, d = subdivide_depth + 1;
    // Sides share no vertices, as their normals differ. Without subdivisions, this is 2 * (4 + 4 +
    // 4) = 24 vertices and 4 * 3 = 12 triangles.
    Builder builder(2 * ((w + 1) * (h + 1) + (d + 1) * (h + 1) + (w + 1) * (d + 1)), 4 * (w * h + d * h + w * d));
    Vector3 x(size.x, 0, 0), y(0, size.y, 0), z(0, 0, size.z), half = size * 0.5f;
    Vector2 part(1 / 3.0f, 0.5f); // each side's share of the texture
    // The texture is divided into three columns and two rows: +z, -z and +x above, then -x, +y and
    // -y below.
    builder.add_face({-half.x, half.y, half.z}, x, -y, w, h, {0, 0}, part);
    builder.add_face({half.x, half.y, -half.z}, -x, -y, w, h, {part.x, 0}, part);
    builder.add_face({half.x, half.y, half.z}, -z, -y, d, h, {part.x * 2, 0}, part);
    builder.add_face({-half.x, half.y, -half.z}, z, -y, d, h, {0, part.y}, part);
    builder.add_face({-half.x, half.y, -half.z}, x, z, w, d, {part.x, part.y}, part);
    builder.add_face({-half.x, -half.y, half.z}, x, -z, w, d, {part.x * 2, part.y}, part);
    return builder.finish();
}

void BoxMesh::_bind_methods() {
    BIND_PROPERTY(BoxMesh, size);
    BIND_PROPERTY(BoxMesh, subdivide_width);
    BIND_PROPERTY(BoxMesh, subdivide_height);
    BIND_PROPERTY(BoxMesh, subdivide_depth);
}

Array PrismMesh::_create_arrays() const {
    // Two triangles and three rectangles: 2 * 3 + 3 * 4 = 18 vertices and 2 + 3 * 2 = 8 triangles.
    Builder builder(18, 8);
    Vector3 half = size * 0.5f, along(0, 0, size.z);
    // With a width of 2, a `left_to_right` of 0 puts the ridge at x = -1, 0.75 at 0.5 and 1 at 1.
    float ridge = size.x * left_to_right - half.x;
    for (float side : {1.0f, -1.0f}) {
        Vector3 way(0, 0, side);
        int first = builder.get_vertex_count();
        builder.add_vertex({ridge, half.y, half.z * side}, way, {side > 0 ? left_to_right : 1 - left_to_right, 0});
        // `side` also mirrors x, so that the back triangle is clockwise when seen from behind.
        builder.add_vertex({half.x * side, -half.y, half.z * side}, way, {1, 1});
        builder.add_vertex({-half.x * side, -half.y, half.z * side}, way, {0, 1});
        builder.add_triangle(first, first + 1, first + 2);
    }
    builder.add_face({ridge, half.y, -half.z}, along, {-half.x - ridge, -size.y, 0});
    builder.add_face({ridge, half.y, half.z}, -along, {half.x - ridge, -size.y, 0});
    builder.add_face({-half.x, -half.y, half.z}, {size.x, 0, 0}, -along);
    return builder.finish();
}

void PrismMesh::_bind_methods() {
    BIND_PROPERTY(PrismMesh, size);
    BIND_PROPERTY(PrismMesh, left_to_right);
}

Array PlaneMesh::_create_arrays() const {
    int columns = subdivide_width + 1, rows = subdivide_depth + 1;
    Builder builder((columns + 1) * (rows + 1), columns * rows * 2);
    // Right and down as seen from the side that the plane faces: +x and +z for FACE_Y, +x and -y
    // for FACE_Z, -z and -y for FACE_X. add_face derives the normal from them.
    Vector3 right(size.x, 0, 0), down(0, orientation == FACE_Y ? 0 : -size.y, orientation == FACE_Y ? size.y : 0);
    if (orientation == FACE_X) right = Vector3(0, 0, -size.x);
    builder.add_face(center_offset - (right + down) * 0.5f, right, down, columns, rows);
    return builder.finish();
}

void PlaneMesh::_bind_methods() {
    BIND_PROPERTY(PlaneMesh, size);
    BIND_PROPERTY(PlaneMesh, subdivide_width);
    BIND_PROPERTY(PlaneMesh, subdivide_depth);
    BIND_PROPERTY(PlaneMesh, center_offset);
    BIND_PROPERTY(PlaneMesh, orientation);
}

QuadMesh::QuadMesh() {
    set_size(Vector2(1, 1));
    set_orientation(FACE_Z);
}

// --- round shapes

Array SphereMesh::_create_arrays() const {
    // A hemisphere has only the rings of its own half; the last ring is its rim.
    int rows = hemisphere ? (rings + 2) / 2 : rings + 1;
    // Three rings give a full sphere 4 rows over 180 degrees and a hemisphere 2 rows over 90, so
    // both have steps of 45 degrees.
    double step = (hemisphere ? Math::PI / 2 : Math::PI) / rows;
    float half = hemisphere ? height : height / 2;
    Circle circle(radial_segments);
    // One row more than the body needs leaves room for the hemisphere's cap.
    Builder builder((radial_segments + 1) * (rows + 2), radial_segments * (rows * 2 + 1));
    for (int i = 0; i <= rows; i++) {
        // The sine of pi isn't exactly 0 in floating point. With an exact 0, the vertices of a
        // pole coincide and add_triangle can drop the empty triangles.
        bool tip = i == 0 || (i == rows && !hemisphere);
        float away = tip ? 0 : float(std::sin(step * i)), up = float(std::cos(step * i));
        if (hemisphere && i == rows) up = 0;
        Vector2 way = Vector2(away * half, up * radius).normalized(); // perpendicular to the ellipse
        circle.add_row(builder, away * radius, up * half, way.x, way.y, float(i) / float(rows));
    }
    builder.join_grid(radial_segments, rows);
    // Must come after join_grid, which would otherwise take the cap's vertices for the last row.
    if (hemisphere) circle.add_cap(builder, radius, 0, false);
    return builder.finish();
}

void SphereMesh::_bind_methods() {
    BIND_PROPERTY(SphereMesh, radius);
    BIND_PROPERTY(SphereMesh, height);
    BIND_PROPERTY(SphereMesh, radial_segments);
    BIND_PROPERTY(SphereMesh, rings);
    BIND_PROPERTY(SphereMesh, is_hemisphere);
}

Array CylinderMesh::_create_arrays() const {
    int rows = rings + 1;
    Circle circle(radial_segments);
    Builder builder((radial_segments + 1) * (rows + 3), radial_segments * (rows + 1) * 2);
    // The normal of the sloping side, as outward and upward parts. Equal radii give (1, 0); a cone
    // with height 1 and radii 0 and 1 gives both parts 0.71.
    Vector2 way = Vector2(height, bottom_radius - top_radius).normalized();
    // Without height and with equal radii there is no slope to derive, so the normal points
    // outward.
    if (way == Vector2()) way.x = 1;
    for (int i = 0; i <= rows; i++) {
        float v = float(i) / float(rows);
        // The last row takes the radius as it is, so that rounding opens no gap to the cap and a
        // radius of 0 ends in an exact tip.
        float radius = i == rows ? bottom_radius : Math::lerp(top_radius, bottom_radius, v);
        circle.add_row(builder, radius, height / 2 - height * v, way.x, way.y, v);
    }
    builder.join_grid(radial_segments, rows);
    if (cap_top && top_radius > 0) circle.add_cap(builder, top_radius, height / 2, true);
    if (cap_bottom && bottom_radius > 0) circle.add_cap(builder, bottom_radius, -height / 2, false);
    return builder.finish();
}

void CylinderMesh::_bind_methods() {
    BIND_PROPERTY(CylinderMesh, top_radius);
    BIND_PROPERTY(CylinderMesh, bottom_radius);
    BIND_PROPERTY(CylinderMesh, height);
    BIND_PROPERTY(CylinderMesh, radial_segments);
    BIND_PROPERTY(CylinderMesh, rings);
    BIND_BOOL_PROPERTY(CylinderMesh, cap_top);
    BIND_BOOL_PROPERTY(CylinderMesh, cap_bottom);
}

// The height never falls below twice the radius. With a height of 2, a new radius of 1.5 first
// raises the height to 3, so the rule holds between the two changes as well; set_height shrinks
// the radius first for the same reason.
void CapsuleMesh::set_radius(float metres) {
    if (height < metres * 2) _change(height, metres * 2);
    _change(radius, metres);
}

void CapsuleMesh::set_height(float metres) {
    if (radius > metres / 2) _change(radius, metres / 2);
    _change(height, metres);
}

Array CapsuleMesh::_create_arrays() const {
    int rows = rings + 1; // rows of faces in each dome, and as many in the straight side
    Circle circle(radial_segments);
    Builder builder((radial_segments + 1) * (rows * 3 + 1), radial_segments * rows * 6);
    // `side` is half the straight part, and `length` is the way along the surface from pole to
    // pole. Texture rows follow that way: with radius 0.5 and height 2, it is 2.57 long and the
    // upper rim lies at 0.785 / 2.57 = 0.31.
    float side = height / 2 - radius, length = float(Math::PI) * radius + side * 2;
    auto add_dome_row = [&](int i, float up) { // `i` runs from the pole, 0, to the rim
        double angle = Math::PI / 2 * i / rows;
        float away = i == 0 ? 0 : float(std::sin(angle)), rise = i == rows ? 0 : float(std::cos(angle));
        float from_pole = float(angle) * radius / length;
        circle.add_row(builder, away * radius, up * (side + rise * radius), away, up * rise,
                       up > 0 ? from_pole : 1 - from_pole);
    };
    for (int i = 0; i <= rows; i++) add_dome_row(i, 1);
    // Starts at 1 and stops before `rows` because the rims of the domes already supply both end
    // rows.
    for (int i = 1; i < rows; i++) {
        float y = side - side * 2 * float(i) / float(rows);
        circle.add_row(builder, radius, y, 1, 0, 0.5f - y / length);
    }
    // Runs from the rim back to the pole, so that the rows keep following each other downward.
    for (int i = rows; i >= 0; i--) add_dome_row(i, -1);
    builder.join_grid(radial_segments, rows * 3);
    return builder.finish();
}

void CapsuleMesh::_bind_methods() {
    BIND_PROPERTY(CapsuleMesh, radius);
    BIND_PROPERTY(CapsuleMesh, height);
    BIND_PROPERTY(CapsuleMesh, radial_segments);
    BIND_PROPERTY(CapsuleMesh, rings);
}

Array TorusMesh::_create_arrays() const {
    // The two radii may come in either order. With 0.5 and 1, the tube's radius is 0.25 and its
    // centre runs 0.75 from the axis.
    float near = MIN(inner_radius, outer_radius), far = MAX(inner_radius, outer_radius);
    float tube = (far - near) / 2;
    Circle circle(rings);
    Builder builder((rings + 1) * (ring_segments + 1), rings * ring_segments * 2);
    for (int i = 0; i <= ring_segments; i++) { // around the tube: from its inner side over the top
        // The remainder brings the last row back to exactly angle 0, which closes the tube, while
        // its texture coordinate below still reaches 1.
        double angle = Math::TAU * (i % ring_segments) / ring_segments;
        float away = float(-std::cos(angle)), up = float(std::sin(angle));
        circle.add_row(builder, near + tube * (1 + away), tube * up, away, up, float(i) / float(ring_segments));
    }
    builder.join_grid(rings, ring_segments);
    return builder.finish();
}

void TorusMesh::_bind_methods() {
    BIND_PROPERTY(TorusMesh, inner_radius);
    BIND_PROPERTY(TorusMesh, outer_radius);
    BIND_PROPERTY(TorusMesh, rings);
    BIND_PROPERTY(TorusMesh, ring_segments);
}

} // namespace godot
