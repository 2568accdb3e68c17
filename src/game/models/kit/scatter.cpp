#include "src/game/scatter.h"

MultiMeshInstance3D *scatter(Node *parent, const Ref<Mesh> &mesh, const Ref<Material> &material,
                             std::span<const Transform3D> places, std::span<const Color> data) {
    Ref<MultiMesh> many;
    many.instantiate();
    many->set_transform_format(MultiMesh::TRANSFORM_3D);
    many->set_use_custom_data(!data.empty());
    many->set_mesh(mesh);
    many->set_instance_count(int(places.size()));
    for (size_t i = 0; i < places.size(); i++) many->set_instance_transform(int(i), places[i]);
    for (size_t i = 0; i < data.size(); i++) many->set_instance_custom_data(int(i), data[i]);

    MultiMeshInstance3D *shown = memnew(MultiMeshInstance3D);
    shown->set_multimesh(many);
    shown->set_material_override(material);
    shown->set_cast_shadows_setting(GeometryInstance3D::SHADOW_CASTING_SETTING_OFF);
    parent->add_child(shown);
    return shown;
}

void show_west_of(MultiMeshInstance3D *scattered, float x) {
    const Ref<MultiMesh> many = scattered->get_multimesh();
    int shown = many->get_instance_count();
    while (shown > 0 && many->get_instance_transform(shown - 1).origin.x >= x) shown--;
    many->set_visible_instance_count(shown);
}
