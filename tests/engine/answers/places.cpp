#include "tests/engine/answers/ask.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/multi_mesh.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/viewport.hpp>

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
    co_return;
}
