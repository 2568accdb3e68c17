#include "tests/engine/answers/ask.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/multi_mesh.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/quad_mesh.hpp>
#include <godot_cpp/classes/shader.hpp>
#include <godot_cpp/classes/shader_material.hpp>
#include <godot_cpp/classes/surface_tool.hpp>
#include <godot_cpp/classes/viewport.hpp>

// Two triangles, with or without indices
static Ref<Mesh> card(bool indexed) {
    Ref<SurfaceTool> tool;
    tool.instantiate();
    tool->begin(Mesh::PRIMITIVE_TRIANGLES);
    for (const Vector2 &at : {Vector2(0, 0), Vector2(0, 1), Vector2(1, 0), Vector2(1, 0), Vector2(0, 1), Vector2(1, 1)})
        tool->add_vertex(Vector3(at.x, at.y, 0));
    if (indexed) tool->index();
    return tool->commit();
}

static PackedInt32Array merged(std::initializer_list<Ref<Mesh>> parts, float width = 1) {
    Ref<SurfaceTool> tool;
    tool.instantiate();
    tool->begin(Mesh::PRIMITIVE_TRIANGLES);
    for (const Ref<Mesh> &part : parts) tool->append_from(part, 0, Transform3D(Basis::from_scale({width, 1, 1})));
    return tool->commit()->surface_get_arrays(0)[Mesh::ARRAY_INDEX];
}

static Shader::Mode compiled(const char *code) {
    Ref<Shader> shader;
    shader.instantiate();
    shader->set_code(String("shader_type spatial;") + code);
    Ref<ShaderMaterial> paint;
    paint.instantiate();
    paint->set_shader(shader);
    return shader->get_mode();
}

Questions ask_places(Node *here) {
    about("Turned and scaled parents");
    Node3D *yard = add<Node3D>(here), *barn = add<Node3D>(yard), *hen = add<Node3D>(barn);
    yard->set_transform(Transform3D(Basis::from_euler(Vector3(0.3f, 1, 0.2f)), Vector3(1, 2, 3)));
    yard->set_scale(Vector3(2, 2, 2));
    barn->set_position(Vector3(1, 0, 0));
    barn->set_rotation(Vector3(0, 2, 0));
    hen->set_position(Vector3(0, 0, 1));
    ASK(hen->get_global_position());
    ASK(hen->get_global_transform().basis.get_column(0));
    ASK(hen->get_global_rotation());
    ASK((hen->set_global_position(Vector3(5, 5, 5)), hen->get_position()));
    ASK((hen->set_global_rotation(Vector3(0, 1, 0)), hen->get_rotation()));
    ASK(yard->to_local(Vector3(1, 1, 1)));
    ASK(yard->to_global(Vector3(1, 1, 1)));
    ASK((yard->set_transform(Transform3D()), hen->look_at(Vector3()), hen->get_global_rotation()));
    ASK((hen->look_at(hen->get_global_position()), hen->get_global_rotation()));
    ASK((barn->set_rotation(Vector3(2.8f, 7, -4)), barn->get_rotation()));
    ASK((barn->set_scale(Vector3(2, 2, 2)), barn->get_rotation()));
    ASK((barn->set_basis(Basis::from_euler(Vector3(0.5f, 4, 0))), barn->get_rotation()));
    ASK((barn->set_scale(Vector3(-1, 1, 1)), barn->get_scale()));
    ASK((barn->set_scale(Vector3()), barn->get_scale()));
    ASK(hen->get_global_position());
    barn->set_transform(Transform3D(Basis(), Vector3(1, 0, 0)));
    hen->set_transform(Transform3D(Basis(), Vector3(1, 0, 0)));
    ASK((hen->reparent(yard), hen->get_position()));
    ASK((hen->reparent(barn, false), hen->get_global_position()));
    ASK((hen->set_as_top_level(true), hen->get_global_position()));
    ASK((yard->hide(), hen->is_visible()));
    ASK(hen->is_visible_in_tree());
    yard->show();
    here->remove_child(yard);
    ASK(hen->get_position());
    ASK(hen->is_visible_in_tree());
    memdelete(yard);

    about("The camera");
    Camera3D *camera = add<Camera3D>(here);
    camera->set_position(Vector3(0, 10, 10));
    camera->look_at(Vector3());
    camera->set_fov(50);
    const Vector2 size = here->get_viewport()->get_visible_rect().size;
    ASK(camera->unproject_position(Vector3(3, 0, 0)) / size);
    ASK(camera->unproject_position(Vector3(0, 20, 25)) / size);
    ASK(camera->is_position_behind(Vector3(0, 20, 25)));
    ASK(camera->project_ray_origin(size));
    ASK(camera->project_ray_normal(size));
    ASK(camera->get_frustum().size());
    ASK(here->get_viewport()->get_camera_3d() == camera);
    Camera3D *second = add<Camera3D>(here);
    ASK(here->get_viewport()->get_camera_3d() == camera);
    ASK((second->make_current(), camera->is_current()));
    ASK((memdelete(second), here->get_viewport()->get_camera_3d() == camera));
    memdelete(camera);

    about("Many of one mesh");
    Ref<MultiMesh> eggs;
    eggs.instantiate();
    eggs->set_transform_format(MultiMesh::TRANSFORM_3D);
    eggs->set_use_colors(true);
    eggs->set_instance_count(2);
    ASK((eggs->set_instance_transform(2, Transform3D()), eggs->get_instance_count()));
    ASK((eggs->set_visible_instance_count(1), eggs->get_visible_instance_count()));
    ASK((eggs->set_instance_count(3), eggs->get_visible_instance_count()));

    about("Merged meshes");
    const Ref<Mesh> loose = card(false);
    Ref<QuadMesh> indexed;
    indexed.instantiate();
    ASK(card(true)->surface_get_arrays(0)[Mesh::ARRAY_INDEX].get_type() == Variant::PACKED_INT32_ARRAY);
    ASK(merged({indexed, indexed}));
    ASK(merged({indexed}, -1));
    ASK(merged({loose, loose}));
    ASK_RESULT(merged({indexed, loose})); // the loose one isn't drawn, of which only our layer tells
    ASK_RESULT(merged({loose, indexed}));

    about("Names in shaders");
    ASK(compiled("uniform float a; float half_of(float b) { return b / 2.0; }"));
    ASK(compiled("uniform float a; float half_of(float a) { return a / 2.0; }"));
    ASK(compiled("uniform float a; float half_of(float b) { float a = b; return a / 2.0; }"));
    ASK_DIFFERS("0, and an error", "Godot reads the uniform in place of the parameter",
                compiled("float half_of(float a) { return a / 2.0; } uniform float a;"));
    co_return;
}
