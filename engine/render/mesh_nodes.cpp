/*
 * Connects the nodes that show meshes to the renderer. Their setters pass settings on to the
 * object from _get_instance(), which also answers several of the getters. For drawing, it receives
 * a plain pointer to the Geometry of a mesh or the InstanceBuffer of a multimesh, while the node's
 * Ref keeps the owner alive.
 */
#include <engine/render/instances.h>

#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>

namespace godot {

// --- GeometryInstance3D

void GeometryInstance3D::set_material_override(const Ref<Material> &material) {
    if (get_material_override() != material) _get_instance().set_material_override(material);
}
Ref<Material> GeometryInstance3D::get_material_override() const { return _get_instance().get_material_override(); }

void GeometryInstance3D::set_cast_shadows_setting(ShadowCastingSetting setting) {
    // The renderer knows only on and off, so any setting other than OFF reads back as ON.
    _get_instance().set_casts_shadow(setting != SHADOW_CASTING_SETTING_OFF);
}
GeometryInstance3D::ShadowCastingSetting GeometryInstance3D::get_cast_shadows_setting() const {
    return _get_instance().get_casts_shadow() ? SHADOW_CASTING_SETTING_ON : SHADOW_CASTING_SETTING_OFF;
}

void GeometryInstance3D::set_extra_cull_margin(float metres) { _get_instance().set_margin(metres); }
float GeometryInstance3D::get_extra_cull_margin() const { return _get_instance().get_margin(); }

void GeometryInstance3D::set_custom_aabb(const AABB &box) {
    custom_aabb = box;
    // The box has to be stored first, because this call reads the member.
    _custom_aabb_changed();
}
void GeometryInstance3D::_custom_aabb_changed() { _get_instance().set_custom_box(custom_aabb); }

void GeometryInstance3D::set_visibility_range_end(float metres) {
    range_end = metres;
    // The end and its margin are handed over as a pair, so each of the two setters sends the
    // stored value of the other as well.
    _get_instance().set_range(range_end, range_end_margin);
}
void GeometryInstance3D::set_visibility_range_end_margin(float metres) {
    range_end_margin = metres;
    _get_instance().set_range(range_end, range_end_margin);
}

void GeometryInstance3D::_bind_methods() {
    BIND_PROPERTY(GeometryInstance3D, material_override);
    BIND_PROPERTY_AS(GeometryInstance3D, "cast_shadow", set_cast_shadows_setting, get_cast_shadows_setting);
    BIND_PROPERTY(GeometryInstance3D, extra_cull_margin);
    BIND_PROPERTY(GeometryInstance3D, custom_aabb);
    BIND_PROPERTY(GeometryInstance3D, visibility_range_end);
    BIND_PROPERTY(GeometryInstance3D, visibility_range_end_margin);
}

// --- MeshInstance3D

void MeshInstance3D::set_mesh(const Ref<Mesh> &new_mesh) {
    // Changes inside the same mesh need no call here, since its Geometry tells its users itself.
    if (mesh == new_mesh) return;
    Ref<Mesh> old = mesh; // kept alive until the renderer no longer uses it
    mesh = new_mesh;
    _get_instance().draw(mesh.is_valid() ? mesh->_get_geometry() : nullptr);
}

Ref<Material> MeshInstance3D::get_active_material(int surface) const {
    // The override applies to all surfaces, so the index isn't even checked.
    if (Ref<Material> material = get_material_override(); material.is_valid()) return material;
    // A mesh without surfaces quietly gives null, while a wrong index in one that has some reports
    // an error.
    return mesh.is_valid() && mesh->get_surface_count() ? mesh->surface_get_material(surface) : Ref<Material>();
}

void MeshInstance3D::_bind_methods() {
    BIND_PROPERTY(MeshInstance3D, mesh);
    ClassDB::bind_method(D_METHOD("get_active_material", "surface"), &MeshInstance3D::get_active_material);
}

// --- MultiMeshInstance3D

void MultiMeshInstance3D::set_multimesh(const Ref<MultiMesh> &new_multimesh) {
    if (multimesh == new_multimesh) return;
    // Without this reference, the assignment could destroy the old instances before draw() has
    // switched to the new ones.
    Ref<MultiMesh> old = multimesh;
    multimesh = new_multimesh;
    _get_instance().draw(multimesh.is_valid() ? multimesh->_get_instances() : nullptr);
}

void MultiMeshInstance3D::_bind_methods() { BIND_PROPERTY(MultiMeshInstance3D, multimesh); }

} // namespace godot
