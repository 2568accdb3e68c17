/*
 * Lets scripts place many copies of one mesh, checking indices and formats before anything reaches
 * the InstanceBuffer that stores, measures and uploads them. The formats have to be chosen while
 * there are no instances, then the count, then the single instances, because a new count wipes
 * them all. An instance stays invisible until it gets a transform.
 */
#include <engine/render/mesh_buffers.h>

#include <godot_cpp/classes/multi_mesh.hpp>

namespace godot {

using engine::InstanceData;

MultiMesh::MultiMesh() : instances(std::make_unique<engine::InstanceBuffer>()) {}
MultiMesh::~MultiMesh() = default;

// Returns from the setter that uses it. The setters compare first, so setting the current value
// again is no error even with instances. The argument must be a string literal, as it is joined to
// the rest of the message.
#define FAIL_WITH_INSTANCES(m_what)                                                                                    \
    ERR_FAIL_COND_MSG(instances->size() > 0, m_what " can only be changed while there are no instances.")

void MultiMesh::set_transform_format(TransformFormat format) {
    if (transform_format == format) return;
    FAIL_WITH_INSTANCES("The transform format");
    transform_format = format;
}

void MultiMesh::set_use_colors(bool on) {
    if (colors == on) return;
    FAIL_WITH_INSTANCES("The use of colours");
    colors = on;
}

void MultiMesh::set_use_custom_data(bool on) {
    if (custom_data == on) return;
    FAIL_WITH_INSTANCES("The use of custom data");
    custom_data = on;
}

void MultiMesh::set_mesh(const Ref<Mesh> &new_mesh) {
    if (mesh == new_mesh) return;
    Ref<Mesh> old = mesh; // kept alive until the instances no longer use it
    mesh = new_mesh;
    instances->set_geometry(mesh.is_valid() ? mesh->_get_geometry() : nullptr);
}

void MultiMesh::set_instance_count(int count) {
    ERR_FAIL_COND_MSG(count < 0, "There can't be fewer than no instances.");
    // The same count keeps the instances, but going from 10 to 11 zeroes the first ten too.
    if (instances->size() != count) instances->resize(count);
}

int MultiMesh::get_instance_count() const { return instances->size(); }

void MultiMesh::set_visible_instance_count(int count) {
    ERR_FAIL_COND_MSG(count < -1 || count > instances->size(), "There are not so many instances to show.");
    visible_count = count;
    // -1 shows all. If the count later shrinks below this number, all remaining instances are
    // drawn.
    instances->set_drawn_count(count);
}

void MultiMesh::set_instance_transform(int instance, const Transform3D &transform) {
    ERR_FAIL_INDEX(instance, instances->size());
    InstanceData &data = instances->write(instance);
    data.set_transform(transform);
    // The instance colour multiplies the vertex colour, so the zeros of a new instance would turn
    // it black. With colours in use, they stay zero until set_instance_color() is called.
    if (!colors) std::fill_n(data.color, 4, 1.0f);
}

Transform3D MultiMesh::get_instance_transform(int instance) const {
    ERR_FAIL_INDEX_V(instance, instances->size(), Transform3D());
    return instances->read(instance).get_transform();
}

void MultiMesh::set_instance_color(int instance, const Color &color) {
    ERR_FAIL_INDEX(instance, instances->size());
    ERR_FAIL_COND_MSG(!colors, "These instances have no colours.");
    // The four floats of a Color lie in a row, starting with r.
    std::copy_n(&color.r, 4, instances->write(instance).color);
}

Color MultiMesh::get_instance_color(int instance) const {
    ERR_FAIL_INDEX_V(instance, instances->size(), Color());
    const float *color = instances->read(instance).color;
    // Without colours the answer is white even for an instance that was never written, whose
    // stored colour is still zero.
    return colors ? Color(color[0], color[1], color[2], color[3]) : Color(1, 1, 1, 1);
}

void MultiMesh::set_instance_custom_data(int instance, const Color &data) {
    ERR_FAIL_INDEX(instance, instances->size());
    ERR_FAIL_COND_MSG(!custom_data, "These instances have no custom data.");
    std::copy_n(&data.r, 4, instances->write(instance).custom);
}

Color MultiMesh::get_instance_custom_data(int instance) const {
    ERR_FAIL_INDEX_V(instance, instances->size(), Color());
    // Needs no check of custom_data: while it is off, the setter refuses to write, so these are
    // zeros.
    const float *data = instances->read(instance).custom;
    return Color(data[0], data[1], data[2], data[3]);
}

// Covers only the instances that are drawn, and is empty without a mesh.
AABB MultiMesh::get_aabb() const { return instances->get_box(); }

void MultiMesh::_bind_methods() {
    // The order matters when properties are set one after another as listed: the formats can't
    // change once there are instances, and the visible count is checked against instance_count.
    BIND_PROPERTY(MultiMesh, transform_format);
    BIND_PROPERTY_AS(MultiMesh, "use_colors", set_use_colors, is_using_colors);
    BIND_PROPERTY_AS(MultiMesh, "use_custom_data", set_use_custom_data, is_using_custom_data);
    BIND_PROPERTY(MultiMesh, mesh);
    BIND_PROPERTY(MultiMesh, instance_count);
    BIND_PROPERTY(MultiMesh, visible_instance_count);
    ClassDB::bind_method(D_METHOD("set_instance_transform", "instance", "transform"),
                         &MultiMesh::set_instance_transform);
    ClassDB::bind_method(D_METHOD("get_instance_transform", "instance"), &MultiMesh::get_instance_transform);
    ClassDB::bind_method(D_METHOD("set_instance_color", "instance", "color"), &MultiMesh::set_instance_color);
    ClassDB::bind_method(D_METHOD("get_instance_color", "instance"), &MultiMesh::get_instance_color);
    ClassDB::bind_method(D_METHOD("set_instance_custom_data", "instance", "data"),
                         &MultiMesh::set_instance_custom_data);
    ClassDB::bind_method(D_METHOD("get_instance_custom_data", "instance"), &MultiMesh::get_instance_custom_data);
    ClassDB::bind_method(D_METHOD("get_aabb"), &MultiMesh::get_aabb);
}

} // namespace godot
