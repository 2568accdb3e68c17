#include "src/game/callable_helpers.h"
#include "src/game/dev/tally.h"
#include "src/game/item_batch.h"
#include "src/game/main.h"
#include "src/game/walker.h"
#include "src/game/world.h"
#include "src/texts.h"

#include <godot_cpp/classes/array_mesh.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/cpu_particles3d.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/light3d.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/shader_material.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

// _tris() leaves out meshes whose centre is out of view, unless the diagonal of their box is at least this long.
static constexpr float COUNTS_OFF_SCREEN_M = 30;
static constexpr int SCANNED_FRAMES = 30;

// ---- Whose node it is

static bool is_ours(const Node *node) {
    return ClassDB::class_get_api_type(node->get_class()) == ClassDB::API_EXTENSION;
}

static String snake(const String &name) {
    String text;
    for (int64_t i = 0; i < name.length(); i++) {
        const String letter = name.substr(i, 1), small = letter.to_lower();
        text += (i > 0 && small != letter ? "_" : "") + small;
    }
    return text;
}

static String owner_of(const Node *node, const char *nobody = "?") {
    while (node && !is_ours(node)) node = node->get_parent();
    return node ? snake(node->get_class()) + ".gd" : String(nobody);
}

// ---- What is seen

static AABB world_box(const GeometryInstance3D *node) { return node->get_global_transform().xform(node->get_aabb()); }

static bool box_in(const AABB &box, const Array &planes) {
    for (const Plane plane : planes) {
        Vector3 innermost = box.position;
        for (int axis = 0; axis < 3; axis++)
            if (plane.normal[axis] < 0) innermost[axis] += box.size[axis];
        if (plane.normal.dot(innermost) > plane.d) return false;
    }
    return true;
}

static bool is_in_picture(const GeometryInstance3D *node, const Camera3D *camera) {
    if (!camera) return true;
    const AABB box = world_box(node);
    const float range = node->get_visibility_range_end(),
                away = box.get_center().distance_to(camera->get_global_position());
    return box_in(box, camera->get_frustum()) &&
           (range <= 0 || away <= range + node->get_visibility_range_end_margin());
}

static bool touches_view(const GeometryInstance3D *node, float margin) {
    const AABB box = world_box(node);
    return World::view.grow(margin).intersects(Rect2(box.position.x, box.position.z, box.size.x, box.size.z));
}

// ---- Counts

void Main::_census() {
    Window *root = get_tree()->get_root();
    Dictionary processing, meshes, classes;
    const PackedStringArray costly({"CPUParticles3D", "GPUParticles3D", "AnimationPlayer", "Label3D", "OmniLight3D",
                                    "SpotLight3D", "MultiMeshInstance3D", "Timer", "AudioStreamPlayer3D",
                                    "AudioStreamPlayer"});
    for (const Node *node : all_below(root)) {
        const String kind = node->get_class();
        const auto *particles = Object::cast_to<CPUParticles3D>(node);
        if (node->is_processing() || node->is_physics_processing())
            tally(processing, is_ours(node) ? owner_of(node) : kind);
        if (costly.has(kind)) tally(classes, particles && !particles->is_emitting() ? kind + "-off" : kind);
    }
    int seen = 0, casters = 0;
    const Camera3D *camera = host->get_viewport()->get_camera_3d();
    for (const GeometryInstance3D *node : all_below<GeometryInstance3D>(root)) {
        if (!node->is_visible_in_tree() || !is_in_picture(node, camera)) continue;
        tally(meshes, owner_of(node, "-") + "/" + node->get_class().trim_suffix("Instance3D"));
        seen++;
        casters += node->get_cast_shadows_setting() != GeometryInstance3D::SHADOW_CASTING_SETTING_OFF;
    }
    UtilityFunctions::print("SOWBROOK census ", processing);
    UtilityFunctions::print("SOWBROOK meshes in view ", seen, " casters=", casters, " ", meshes);
    UtilityFunctions::print("SOWBROOK classes ", classes, " tweens=", get_tree()->get_processed_tweens().size());
}

static int mesh_tris(const Ref<Mesh> &mesh) {
    if (mesh.is_null()) return 0;
    const Ref<ArrayMesh> built = mesh;
    if (built.is_null()) {
        const Array arrays = mesh->surface_get_arrays(0);
        const int64_t indices = PackedInt32Array(arrays[Mesh::ARRAY_INDEX]).size();
        return int((indices ? indices : PackedVector3Array(arrays[Mesh::ARRAY_VERTEX]).size()) / 3);
    }
    int tris = 0;
    for (int i = 0; i < built->get_surface_count(); i++) {
        const int indices = built->surface_get_array_index_len(i);
        tris += (indices > 0 ? indices : built->surface_get_array_len(i)) / 3;
    }
    return tris;
}

static String mesh_name(const Ref<Mesh> &mesh) {
    return mesh.is_null() ? String() : mesh->get_name().is_empty() ? mesh->get_class() : mesh->get_name();
}

void Main::_tris() {
    const Camera3D *camera = host->get_viewport()->get_camera_3d();
    Dictionary totals;
    int64_t total = 0;
    for (const GeometryInstance3D *node : all_below<GeometryInstance3D>(get_tree()->get_root())) {
        if (!node->is_visible_in_tree()) continue;
        const AABB box = world_box(node);
        if (camera && !camera->is_position_in_frustum(box.get_center()) && box.size.length() < COUNTS_OFF_SCREEN_M)
            continue;
        const auto count = [&](const String &detail, int64_t tris) {
            tally(totals, owner_of(node) + ":" + detail, tris);
            total += tris;
        };
        if (const auto *single = Object::cast_to<MeshInstance3D>(node)) {
            const int tris = mesh_tris(single->get_mesh());
            count(vformat("%s/%d", mesh_name(single->get_mesh()), tris), tris);
        } else if (const auto *many = Object::cast_to<MultiMeshInstance3D>(node);
                   many && many->get_multimesh().is_valid()) {
            const Ref<MultiMesh> batch = many->get_multimesh();
            const int shown = batch->get_visible_instance_count(), each = mesh_tris(batch->get_mesh());
            const int n = shown < 0 ? batch->get_instance_count() : shown;
            count(vformat("mm %s/%dx%d", mesh_name(batch->get_mesh()), each, n), int64_t(each) * n);
        }
    }
    UtilityFunctions::print(vformat("TRIS total %dk", total / 1000));
    for (const auto &[key, tris] : highest(totals, 40)) UtilityFunctions::print(vformat("TRIS %7d %s", tris, key));
}

// ---- What changes from frame to frame

// `looks` maps a label's instance id to how the label looked in the last frame.
static void scan_labels(Main *main, int frame, Dictionary looks, Dictionary changes) {
    if (frame > SCANNED_FRAMES) {
        UtilityFunctions::print("LABELS changes/frame over 30 frames, labels=", looks.size());
        for (const auto &[key, n] : highest(changes, 20))
            UtilityFunctions::print(vformat("LABELS %5.1f %s", double(n) / SCANNED_FRAMES, key));
        return;
    }
    for (const Node *node : all_below(main->get_tree()->get_root())) {
        if (!Object::cast_to<Label>(node) && !Object::cast_to<Label3D>(node)) continue;
        Array look;
        for (const char *property : {"text", "modulate", "outline_modulate", "font_size", "size", "visible"})
            look.push_back(node->get(property));
        const int64_t id = int64_t(node->get_instance_id());
        if (looks.has(id) && Array(looks[id]) != look) tally(changes, owner_of(node) + ":" + String(node->get_name()));
        looks[id] = look;
    }
    after(main, 0, [=] { scan_labels(main, frame + 1, looks, changes); });
}

void Main::_labelscan() { scan_labels(this, 0, Dictionary(), Dictionary()); }

void Main::_moves() {
    std::vector<std::pair<uint64_t, Transform3D>> places;
    for (const VisualInstance3D *node : all_below<VisualInstance3D>(get_tree()->get_root()))
        places.emplace_back(node->get_instance_id(), node->get_global_transform());
    after(this, 0, [places = std::move(places)] {
        Dictionary moves;
        int moved = 0;
        for (const auto &[id, place] : places) {
            const auto *node = Object::cast_to<Node3D>(ObjectDB::get_instance(id));
            if (!node || !node->is_inside_tree() || node->get_global_transform().is_equal_approx(place)) continue;
            tally(moves, owner_of(node) + ":" + node->get_class());
            moved++;
        }
        UtilityFunctions::print(vformat("MOVES total %d of %d", moved, int64_t(places.size())));
        for (const auto &[key, n] : highest(moves, 25)) UtilityFunctions::print(vformat("MOVES %5d %s", n, key));
    });
}

// ---- Experiments: what does a frame cost without...

void Main::_noproc(const PackedStringArray &classes) {
    PackedStringArray names;
    for (const String &name : classes) names.push_back(name.to_lower().replace("_", ""));
    auto stop_if_named = [names](const Variant **added, int) {
        Node *node = vcast<Node>(*added[0]);
        if (names.has(node->get_class().to_lower()) && is_ours(node))
            for (const char *setter : {"set_process", "set_physics_process"}) node->call_deferred(setter, false);
        return Variant();
    };
    get_tree()->connect("node_added", fn_args(this, stop_if_named));
}

static String shader_file(const GeometryInstance3D *node) {
    const Ref<ShaderMaterial> material = node->get_material_override();
    return material.is_valid() && material->get_shader().is_valid() ? material->get_shader()->get_path().get_file()
                                                                    : String();
}

// Whether the flags hide this node. The first flag that applies to the node decides.
static bool goes_out_of_sight(const Node3D *node, const PackedStringArray &flags, const Dictionary &counts) {
    const auto *geometry = Object::cast_to<GeometryInstance3D>(node);
    const bool is_many = Object::cast_to<MultiMeshInstance3D>(node);
    const bool is_goods = is_many && Object::cast_to<ItemBatch>(node->get_parent());
    if (flags.has("particles") && Object::cast_to<CPUParticles3D>(node)) return true;
    if (flags.has("labels") && Object::cast_to<Label3D>(node)) return true;
    if (flags.has("items") && is_goods) return true;
    if (flags.has("people") && Object::cast_to<Walker>(node)) return true;
    if (geometry && !is_goods) {
        if (flags.has("offview") && !World::in_view(node->get_global_position(), 16)) return true;
        if (flags.has("offbox")) {
            const bool is_off = !touches_view(geometry, 6);
            if (is_off) tally(counts, "hidden");
            return is_off;
        }
    }
    return (flags.has("meshes") && Object::cast_to<MeshInstance3D>(node)) || (flags.has("mm") && is_many);
}

static void switch_off(Node *node, const PackedStringArray &flags, const Dictionary &counts) {
    if (auto *layer = Object::cast_to<CanvasLayer>(node); layer && flags.has("hud")) layer->hide();
    if (auto *view = Object::cast_to<SubViewport>(node); view && flags.has("subv"))
        view->set_update_mode(SubViewport::UPDATE_DISABLED);
    if (auto *light = Object::cast_to<Light3D>(node); light && flags.has("shadow")) light->set_shadow(false);
    if (auto *particles = Object::cast_to<CPUParticles3D>(node); particles && flags.has("particles"))
        particles->set_emitting(false);
    auto *geometry = Object::cast_to<GeometryInstance3D>(node);
    if (geometry && flags.has("ground") && shader_file(geometry) == "ground.gdshader") {
        geometry->hide();
        tally(counts, "ground");
    }
    if (auto *placed = Object::cast_to<Node3D>(node); placed && goes_out_of_sight(placed, flags, counts))
        placed->hide();
}

static void print_big_meshes(Node *root) {
    std::vector<Array> big; // the first element of each is the area of its footprint
    for (const GeometryInstance3D *node : all_below<GeometryInstance3D>(root)) {
        if (!node->is_visible_in_tree() || !touches_view(node, 2)) continue;
        const Vector3 size = world_box(node).size;
        const Ref<Material> material = node->get_material_override();
        big.push_back(Array::make(size.x * size.z, node->get_class(), node->get_name(), node->get_parent()->get_name(),
                                  material.is_null() ? String("-") : material->get_class() + ":" + shader_file(node),
                                  int(node->get_cast_shadows_setting()), size));
    }
    std::stable_sort(big.begin(), big.end(), [](const Array &a, const Array &b) { return float(a[0]) > float(b[0]); });
    UtilityFunctions::print("PERFX big n=", int64_t(big.size()));
    for (size_t i = 0; i < std::min<size_t>(big.size(), 22); i++) UtilityFunctions::print("PERFX big ", big[i]);
}

void Main::_perfx(const PackedStringArray &flags) {
    Window *root = get_tree()->get_root();
    if (flags.has("pause")) get_tree()->set_pause(true);
    if (flags.has("hardsh"))
        RenderingServer::get_singleton()->directional_soft_shadow_filter_set_quality(
            RenderingServer::SHADOW_QUALITY_HARD);
    for (const String &flag : flags)
        if (flag.begins_with("s3d")) root->set_scaling_3d_scale(float(flag.trim_prefix("s3d").to_float()));
    Dictionary counts;
    for (Node *node : all_below(root)) {
        switch_off(node, flags, counts);
        tally(counts, node->get_class());
    }
    UtilityFunctions::print("PERFX off ", flags, " classes ", counts);
    if (flags.has("big")) print_big_meshes(root);
}
