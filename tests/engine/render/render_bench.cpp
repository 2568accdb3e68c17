#include "stage.h"

#include <engine/render/silent_driver.h>
#include <engine/scene/frame_hooks.h>

#include <benchmark/benchmark.h>

#include <functional>

#include <godot_cpp/classes/directional_light3d.hpp>
#include <godot_cpp/classes/label3d.hpp>

// What a frame of a full farm costs the processor, apart from the graphics driver: OpenGL's entry points are swapped
// for empty ones once everything lies on the card.

using namespace stage;

namespace {

// A geometry drawn many times, as goods, tufts and people are.
struct Crowd : VisualInstance3D {
    engine::InstanceBuffer buffer;

    Crowd(engine::Geometry *shape, int count, const std::function<Vector3(int)> &place) {
        buffer.set_geometry(shape);
        buffer.resize(count);
        for (int i = 0; i < count; i++) {
            engine::InstanceData &instance = buffer.write(i);
            instance.set_transform(Transform3D(Basis(), place(i)));
            std::fill_n(instance.color, 4, 1.0f);
        }
        _get_instance().draw(&buffer);
    }
    ~Crowd() override { _get_instance().draw(nullptr); }
};

struct Farm {
    std::vector<std::unique_ptr<engine::Geometry>> shapes;
    std::vector<Crowd *> people;
    Node3D *all = memnew(Node3D);

    engine::Geometry *shape(const Ref<Material> &material) {
        shapes.push_back(std::make_unique<engine::Geometry>());
        shapes.back()->add_surface(quad(0.3f, 0.3f), material);
        return shapes.back().get();
    }

    Farm(int goods, int tufts, int persons, int labels) {
        auto *sun = memnew(DirectionalLight3D);
        sun->set_rotation_degrees(Vector3(-46, -32, 0));
        sun->set_shadow(true);
        sun->set_param(Light3D::PARAM_SHADOW_MAX_DISTANCE, 30);
        all->add_child(sun);
        auto *camera = memnew(Camera3D);
        camera->set_perspective(64, 0.5f, 140);
        camera->set_position(Vector3(0, 17, 13));
        camera->set_rotation_degrees(Vector3(-52, 0, 0));
        all->add_child(camera);

        auto spread = [](int i) { return Vector3(float(i * 37 % 300) / 10 - 15, 0, float(i * 91 % 240) / 10 - 14); };
        Ref<Material> paint_farm = paint(Color(1, 1, 1), false);
        for (int batch = 0; batch < 50; batch++) // a batch for each kind of goods
            all->add_child(memnew(Crowd(shape(paint_farm), goods / 50, spread)));
        auto *grass = memnew(Crowd(shape(paint_farm), tufts, spread));
        grass->_get_instance().set_casts_shadow(false);
        all->add_child(grass);
        for (int i = 0; i < persons; i++) { // everybody wears something else
            people.push_back(memnew(Crowd(shape(paint_farm), 1, [](int) { return Vector3(); })));
            people.back()->set_position(spread(i * 7));
            all->add_child(people.back());
        }
        for (int i = 0; i < labels; i++) {
            auto *label = memnew(Label3D);
            label->set_text(String("MAX ") + itos(i));
            label->set_billboard_mode(BaseMaterial3D::BILLBOARD_ENABLED);
            label->set_position(spread(i * 11) + Vector3(0, 2, 0));
            all->add_child(label);
        }
        tree().get_root()->add_child(all);
    }
    ~Farm() { memdelete(all); }

    void walk(int frame) {
        for (size_t i = 0; i < people.size(); i++) {
            Crowd *person = people[i];
            float step = float(frame + int(i)) * 0.1f;
            Vector3 at = person->get_position();
            person->set_position(Vector3(at.x + 0.001f, 0, at.z));
            person->set_rotation(Vector3(0, step, 0));
            engine::InstanceData &pose = person->buffer.write(0);
            pose.set_transform(Transform3D(Basis(), Vector3(0, std::sin(step) * 0.03f, 0)));
            pose.custom[0] = std::sin(step);
        }
    }
};

void farm_frame(benchmark::State &state) {
    tree().get_root()->set_size(Vector2i(64, 36)); // pixels are the driver's business
    Farm farm(int(state.range(0)), int(state.range(1)), int(state.range(2)), int(state.range(3)));
    for (int i = 0; i < 3; i++) engine::frame_hooks.draw();
    engine::SilentDriver silent;
    int frame = 0;
    for (auto _ : state) {
        farm.walk(frame++);
        engine::frame_hooks.draw();
    }
    state.counters["calls"] = double(engine::monitors().draw_calls);
}

} // namespace

BENCHMARK(farm_frame)
    ->ArgNames({"goods", "tufts", "people", "labels"})
    ->Args({5000, 24160, 300, 40})
    ->Args({10000, 24160, 300, 40})
    ->Args({5000, 48320, 300, 40})
    ->Args({5000, 24160, 600, 40})
    ->Args({5000, 24160, 300, 80})
    ->Args({10000, 48320, 600, 80})
    ->Unit(benchmark::kMicrosecond);

// Models at rest, of which few are in view.
static void resting_models(benchmark::State &state) {
    Stage stage;
    Ref<Material> white = paint(Color(1, 1, 1));
    engine::Geometry shape;
    shape.add_surface(quad(), white);
    for (int i = 0; i < state.range(0); i++) {
        auto *model = memnew(Drawn(quad(), white, Vector3(float(i % 100) * 5 + 20, 0, float(i / 100) * 5)));
        model->_get_instance().draw(&shape);
        stage.add(model);
    }
    stage.draw();
    engine::SilentDriver silent;
    for (auto _ : state) engine::frame_hooks.draw();
}
BENCHMARK(resting_models)->Arg(0)->Arg(5000)->Arg(10000)->Arg(20000)->Unit(benchmark::kMicrosecond);
