#include <engine/core/registration.h>
#include <engine/core/startup.h>
#include <engine/render/world_3d.h>

#include <benchmark/benchmark.h>

#include <godot_cpp/classes/box_mesh.hpp>
#include <godot_cpp/classes/cpu_particles3d.hpp>
#include <godot_cpp/classes/cylinder_mesh.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/sphere_mesh.hpp>
#include <godot_cpp/classes/surface_tool.hpp>
#include <godot_cpp/classes/window.hpp>

using namespace godot;

static SceneTree &tree() {
    static SceneTree *tree = [] {
        engine::start_core({.log_file = false});
        engine::register_scene_classes();
        engine::register_render_classes();
        auto *made = memnew(SceneTree);
        made->_start();
        return made;
    }();
    return *tree;
}

static engine::World3D &world() { return *engine::get_world_3d(tree().get_root()); }

// As the model kit makes them: a third each of boxes, balls and posts.
static Ref<PrimitiveMesh> make_part(int i) {
    float size = 0.1f + 0.01f * float(i % 50);
    if (i % 3 == 0) {
        Ref<BoxMesh> box;
        box.instantiate();
        box->set_size(Vector3(size, size, size));
        return box;
    }
    if (i % 3 == 1) {
        Ref<SphereMesh> ball;
        ball.instantiate();
        ball->set_radius(size);
        ball->set_height(size * 2);
        ball->set_radial_segments(12);
        ball->set_rings(6);
        return ball;
    }
    Ref<CylinderMesh> post;
    post.instantiate();
    post->set_top_radius(size);
    post->set_height(size * 3);
    post->set_radial_segments(8);
    post->set_rings(1);
    return post;
}

static void make_primitives(benchmark::State &state) {
    tree();
    for (auto _ : state)
        for (int i = 0; i < state.range(0); i++) benchmark::DoNotOptimize(make_part(i)->get_aabb());
}
BENCHMARK(make_primitives)->Arg(1000)->Unit(benchmark::kMillisecond);

static void append_parts(benchmark::State &state) {
    tree();
    std::vector<Ref<PrimitiveMesh>> parts;
    for (int i = 0; i < 50; i++) parts.push_back(make_part(i));
    int64_t triangles = 0;
    for (auto _ : state) {
        Ref<SurfaceTool> tool;
        tool.instantiate();
        tool->begin(Mesh::PRIMITIVE_TRIANGLES);
        for (int i = 0; i < state.range(0); i++)
            tool->append_from(parts[size_t(i) % parts.size()], 0,
                              Transform3D(Basis::from_scale(Vector3(1, 2, 0.5f)), Vector3(float(i), 0, 0)));
        triangles = tool->commit()->surface_get_array_index_len(0) / 3;
    }
    state.counters["triangles"] = double(triangles);
}
BENCHMARK(append_parts)->Arg(1900)->Arg(3800)->Unit(benchmark::kMillisecond);

static Ref<MultiMesh> make_many(int count) {
    Ref<MultiMesh> many;
    many.instantiate();
    many->set_transform_format(MultiMesh::TRANSFORM_3D);
    many->set_mesh(make_part(0));
    many->set_instance_count(count);
    for (int i = 0; i < count; i++) many->set_instance_transform(i, Transform3D(Basis(), Vector3(float(i), 0, 0)));
    return many;
}

// Some of 24,160 instances move; with the new culling box, without the graphics card.
static void move_instances(benchmark::State &state) {
    tree();
    auto *node = memnew(MultiMeshInstance3D);
    node->set_multimesh(make_many(24160));
    tree().get_root()->add_child(node);
    float x = 0;
    for (auto _ : state) {
        x += 0.01f;
        for (int i = 0; i < state.range(0); i++)
            node->get_multimesh()->set_instance_transform(i * 3, Transform3D(Basis(), Vector3(float(i) + x, 0, 0)));
        world().update();
    }
    memdelete(node);
}
BENCHMARK(move_instances)->Arg(0)->Arg(300)->Arg(600)->Unit(benchmark::kMicrosecond);

// People: each a multimesh of one instance with a node of its own.
static void pose_people(benchmark::State &state) {
    std::vector<MultiMeshInstance3D *> people;
    for (int i = 0; i < state.range(0); i++) {
        auto *node = memnew(MultiMeshInstance3D);
        node->set_multimesh(make_many(1));
        tree().get_root()->add_child(node);
        people.push_back(node);
    }
    float x = 0;
    for (auto _ : state) {
        x += 0.01f;
        for (MultiMeshInstance3D *node : people) {
            node->set_position(Vector3(x, 0, 0));
            node->get_multimesh()->set_instance_transform(0, Transform3D(Basis(), Vector3(0, x, 0)));
        }
        world().update();
    }
    for (MultiMeshInstance3D *node : people) memdelete(node);
}
BENCHMARK(pose_people)->Arg(300)->Arg(600)->Unit(benchmark::kMicrosecond);

// 420 drops over the player, seen or not.
static void rain(benchmark::State &state) {
    tree();
    auto *node = memnew(CPUParticles3D);
    node->set_mesh(make_part(0));
    node->set_amount(420);
    node->set_lifetime(0.55);
    node->set_emission_shape(CPUParticles3D::EMISSION_SHAPE_BOX);
    tree().get_root()->add_child(node);
    engine::Instance &instance = node->_get_instance();
    for (auto _ : state) {
        tree()._run_frame(1.0 / 60);
        if (state.range(0)) benchmark::DoNotOptimize(instance.get_box());
    }
    memdelete(node);
}
BENCHMARK(rain)->ArgName("seen")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

// 40 signs: the same text again, and another number each frame.
static void write_labels(benchmark::State &state) {
    tree();
    std::vector<Label3D *> labels;
    for (int i = 0; i < 40; i++) {
        labels.push_back(memnew(Label3D));
        tree().get_root()->add_child(labels.back());
    }
    int number = 1000;
    for (auto _ : state) {
        number += int(state.range(0));
        for (Label3D *label : labels) label->set_text(String("$") + String::num_int64(number));
        world().update();
    }
    for (Label3D *label : labels) memdelete(label);
}
BENCHMARK(write_labels)->ArgName("changed")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);
