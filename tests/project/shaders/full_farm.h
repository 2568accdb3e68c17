#pragma once

#include "source_dir.h"
#include "tests/engine/render/stage.h"

#include <godot_cpp/classes/array_mesh.hpp>
#include <godot_cpp/classes/box_mesh.hpp>
#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/directional_light3d.hpp>
#include <godot_cpp/classes/h_box_container.hpp>
#include <godot_cpp/classes/image_texture.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/margin_container.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/plane_mesh.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/shader_material.hpp>
#include <godot_cpp/classes/sphere_mesh.hpp>
#include <godot_cpp/classes/style_box_flat.hpp>
#include <godot_cpp/classes/surface_tool.hpp>
#include <godot_cpp/classes/texture_rect.hpp>
#include <godot_cpp/classes/theme.hpp>
#include <godot_cpp/classes/v_box_container.hpp>

#include <random>

namespace stage {

// Before anything else is made
inline void open_project() {
    core_options.project = SOWBROOK_SOURCE_DIR "/project";
    tree();
    engine::start_core(core_options); // the tree may have been made for an empty project
    if (!ClassDB::class_exists("Control")) engine::register_gui_classes();
}

inline Ref<Resource> load(const String &path) { return ResourceLoader::get_singleton()->load("res://" + path); }

inline Ref<ShaderMaterial> material(const String &name) {
    Ref<ShaderMaterial> made;
    made.instantiate();
    made->set_shader(load("shaders/" + name + ".gdshader"));
    return made;
}

// A farm on its busiest day, built as the game builds it: goods that rest in batches, all grass in one call, people as
// multimeshes of one instance that a shader poses, signs, and the interface over it.
class FullFarm {
public:
    struct Size {
        int goods = 5000, tufts = 24160, people = 300, labels = 40;
        int rows = 40; // of the interface, 12 controls each
    };
    Node3D *all = memnew(Node3D);
    Node3D *goods = put<Node3D>(all), *grass = put<Node3D>(all), *people = put<Node3D>(all), *labels = put<Node3D>(all);
    CanvasLayer *hud = put<CanvasLayer>(all);

    explicit FullFarm(const Size &size) {
        tree().get_root()->set_size(Vector2i(1280, 720));
        look_at_it();
        plant_goods(size.goods);
        plant_grass(size.tufts);
        for (int i = 0; i < size.people; i++) add_person(i);
        for (int i = 0; i < size.labels; i++) add_label(i);
        build_hud(size.rows);
        tree().get_root()->add_child(all);
    }
    ~FullFarm() {
        memdelete(all);
        tree().get_root()->set_size(Vector2i(32, 32));
    }

    // What the game does in each frame: everybody walks, the money counts up and its chip pops.
    void live() {
        frame++;
        for (size_t i = 0; i < walkers.size(); i++) {
            const Walker &walker = walkers[i];
            float step = float(frame) * 0.1f + float(i), angle = float(frame) * 0.002f + float(i);
            Vector3 way(std::cos(angle), 0, std::sin(angle));
            walker.node->set_position(walker.home + way);
            walker.node->set_rotation(Vector3(0, float(Math::PI) - angle, 0));
            walker.body->set_instance_transform(0, Transform3D(Basis(), Vector3(0, std::sin(step * 2) * 0.02f, 0)));
            float swing = std::sin(step) * 0.7f;
            walker.body->set_instance_custom_data(0, Color(swing, -swing, -swing, swing));
        }
        money->set_text(String("$") + itos(1000 + frame));
        chip->set_scale(Vector2(1, 1) * (1 + 0.04f * std::sin(float(frame) * 0.2f)));
    }

private:
    struct Walker {
        MultiMeshInstance3D *node;
        Ref<MultiMesh> body;
        Vector3 home;
    };
    std::vector<Walker> walkers;
    Label *money = nullptr;
    Control *chip = nullptr;
    int frame = 0;
    std::mt19937 dice;
    Ref<Material> painted = material("farm"), posed = material("person");
    Ref<Font> font = load("assets/fonts/NotoSans-Black.ttf");

    template <typename T> static T *put(Node *parent) {
        T *node = memnew(T);
        parent->add_child(node);
        return node;
    }
    float roll() { return float(dice() % 10000) / 10000; }
    Vector3 anywhere(float width, float depth) {
        float x = roll(), z = roll();
        return Vector3((x - 0.5f) * width, 0, (z - 0.7f) * depth);
    }
    static Color pick(int i) { return Color::from_hsv(float(i * 29 % 97) / 97, 0.55f, 0.95f); }

    // Grows a model by one part, with its colour in the vertices. A limb hangs from its upper end.
    static void add_part(const Ref<SurfaceTool> &tool, const Ref<PrimitiveMesh> &shape, const Color &color,
                         const Vector3 &at, const Vector3 &size, int joint = 0) {
        Array arrays = shape->get_mesh_arrays();
        PackedColorArray colors;
        colors.resize(PackedVector3Array(arrays[Mesh::ARRAY_VERTEX]).size());
        colors.fill(color);
        arrays[Mesh::ARRAY_COLOR] = colors;
        PackedVector2Array tags;
        tags.resize(colors.size());
        tags.fill(Vector2(at.y + size.y / 2, at.z));
        arrays[Mesh::ARRAY_TEX_UV] = tags;
        tags.fill(Vector2(float(joint), 0));
        arrays[Mesh::ARRAY_TEX_UV2] = tags;
        Ref<ArrayMesh> part;
        part.instantiate();
        part->add_surface_from_arrays(Mesh::PRIMITIVE_TRIANGLES, arrays);
        tool->append_from(part, 0, Transform3D(Basis::from_scale(size), at));
    }
    static Ref<SurfaceTool> begin() {
        Ref<SurfaceTool> tool;
        tool.instantiate();
        tool->begin(Mesh::PRIMITIVE_TRIANGLES);
        return tool;
    }
    static Ref<PrimitiveMesh> ball() {
        Ref<SphereMesh> mesh;
        mesh.instantiate();
        mesh->set_radial_segments(8);
        mesh->set_rings(4);
        return mesh;
    }
    static Ref<PrimitiveMesh> box() { return memnew(BoxMesh); }

    MultiMeshInstance3D *add_batch(Node *parent, const Ref<Mesh> &mesh, const Ref<Material> &material, int count,
                                   const std::function<Transform3D(int)> &place) {
        Ref<MultiMesh> batch;
        batch.instantiate();
        batch->set_transform_format(MultiMesh::TRANSFORM_3D);
        batch->set_use_custom_data(true);
        batch->set_mesh(mesh);
        batch->set_instance_count(count);
        for (int i = 0; i < count; i++) batch->set_instance_transform(i, place(i));
        auto *node = put<MultiMeshInstance3D>(parent);
        node->set_multimesh(batch);
        node->set_material_override(material);
        return node;
    }

    void look_at_it() {
        auto *camera = put<Camera3D>(all);
        camera->set_perspective(50, 0.5f, 140);
        camera->set_position(Vector3(0, 17, 13));
        camera->set_rotation_degrees(Vector3(-50, 0, 0));
        camera->make_current();
        auto *sun = put<DirectionalLight3D>(all);
        sun->set_rotation_degrees(Vector3(-46, -32, 0));
        sun->set_color(Color("ffe9c8"));
        sun->set_param(Light3D::PARAM_ENERGY, 0.92f);
        sun->set_shadow(true);
        sun->set_param(Light3D::PARAM_SHADOW_OPACITY, 0.62f);
        sun->set_param(Light3D::PARAM_SHADOW_MAX_DISTANCE, 40);
        Ref<Environment> day;
        day.instantiate();
        day->set_background(Environment::BG_COLOR);
        day->set_bg_color(Color("9fd8f5"));
        day->set_ambient_source(Environment::AMBIENT_SOURCE_COLOR);
        day->set_ambient_light_color(Color("a3a6e6"));
        day->set_ambient_light_energy(0.4f);
        put<WorldEnvironment>(all)->set_environment(day);
        auto *ground = put<MeshInstance3D>(all);
        Ref<PlaneMesh> land;
        land.instantiate();
        land->set_size(Vector2(80, 80));
        ground->set_mesh(land);
        Ref<Image> noise = Image::create(256, 256, false, Image::FORMAT_RG8);
        for (int i = 0; i < 256 * 256; i++) noise->set_pixel(i % 256, i / 256, Color{roll(), roll(), 0});
        Ref<ShaderMaterial> meadow = material("ground");
        for (const char *pattern : {"noise_tex", "low_tex", "fine_tex"})
            meadow->set_shader_parameter(pattern, ImageTexture::create_from_image(noise));
        ground->set_material_override(meadow);
    }

    void plant_goods(int count) { // a batch for each kind, piled up by tens
        constexpr int KINDS = 50;
        for (int kind = 0; kind < KINDS; kind++) {
            Ref<SurfaceTool> model = begin();
            add_part(model, kind % 2 ? ball() : box(), pick(kind), Vector3(0, 0.13f, 0), Vector3(0.26f, 0.26f, 0.26f));
            add_part(model, box(), Color("5d4037"), Vector3(0, 0.28f, 0), Vector3(0.05f, 0.08f, 0.05f));
            Vector3 home(float(kind % 10) * 2.8f - 12.6f, 0, float(kind / 10) * 3.4f - 11);
            add_batch(goods, model->commit(), painted, count / KINDS, [home](int i) {
                return Transform3D(Basis(), home + Vector3(float(i % 5), float(i / 25), float(i / 5 % 5)) * 0.3f);
            });
        }
    }
    void plant_grass(int count) {
        Ref<SurfaceTool> tuft = begin();
        const Color green("5fb043");
        for (int i = 0; i < 5; i++) { // a triangle a blade
            Basis turn(Vector3(0, 1, 0), float(i) * float(Math::TAU) / 5);
            tuft->set_color(green.darkened(0.25f));
            for (float side : {-0.018f, 0.018f}) tuft->add_vertex(turn.xform(Vector3(0.03f, 0, side)));
            tuft->set_color(green.lightened(0.18f));
            tuft->add_vertex(turn.xform(Vector3(0.075f, 0.11f + 0.025f * float(i % 4), 0)));
        }
        add_batch(grass, tuft->commit(), material("tuft"), count, [this](int i) {
            return Transform3D(Basis(Vector3(0, 1, 0), float(i)), anywhere(50, 32));
        })->set_cast_shadows_setting(GeometryInstance3D::SHADOW_CASTING_SETTING_OFF);
    }
    void add_person(int i) { // everybody wears something else
        Ref<SurfaceTool> model = begin();
        for (int right : {0, 1}) {
            float side = right ? 1 : -1;
            add_part(model, box(), Color("4a6f9e"), {side * 0.1f, 0.22f, 0}, {0.14f, 0.45f, 0.14f}, 1 + right);
            add_part(model, box(), Color("ffcc9c"), {side * 0.24f, 0.72f, 0}, {0.1f, 0.42f, 0.1f}, 3 + right);
        }
        add_part(model, box(), pick(i), Vector3(0, 0.7f, 0), Vector3(0.38f, 0.5f, 0.24f));
        add_part(model, ball(), Color("ffcc9c"), Vector3(0, 1.12f, 0), Vector3(0.34f, 0.36f, 0.34f));
        add_part(model, ball(), pick(i * 5 + 3), Vector3(0, 1.22f, 0), Vector3(0.37f, 0.26f, 0.37f));
        auto *node = add_batch(people, model->commit(), posed, 1, [](int) { return Transform3D(); });
        node->set_extra_cull_margin(0.8f);
        walkers.push_back({node, node->get_multimesh(), anywhere(28, 20)});
    }
    void add_label(int i) {
        auto *label = put<Label3D>(labels);
        label->set_text(String(i % 3 ? "MAX " : "LV ") + itos(i));
        label->set_font(font);
        label->set_font_size(48);
        label->set_pixel_size(0.01f);
        label->set_billboard_mode(BaseMaterial3D::BILLBOARD_ENABLED);
        label->set_position(Vector3(float(i % 10) * 2.8f - 12, 2, float(i / 10 % 4) * 3.4f - 10.4f));
    }

    // --- interface

    static Ref<StyleBoxFlat> make_box(const Color &fill, int margin) {
        Ref<StyleBoxFlat> made;
        made.instantiate();
        made->set_bg_color(fill);
        made->set_border_color(fill.darkened(0.3f));
        made->set_border_width_all(2);
        made->set_border_width(SIDE_BOTTOM, 4);
        made->set_corner_radius_all(10);
        made->set_content_margin_all(float(margin));
        return made;
    }
    const Ref<StyleBoxFlat> card = make_box(Color("fff3d6"), 6), face = make_box(Color("66bb6a"), 6);

    PanelContainer *put_card(Node *parent) const {
        auto *made = put<PanelContainer>(parent);
        made->add_theme_stylebox_override("panel", card);
        return made;
    }
    static Label *put_text(Node *parent, const String &text, int size, bool light = false) {
        auto *label = put<Label>(parent);
        label->set_text(text);
        label->add_theme_font_size_override("font_size", size);
        label->add_theme_color_override("font_color", light ? Color(1, 1, 1) : Color("5d4037"));
        if (light) label->add_theme_constant_override("outline_size", 6);
        return label;
    }
    static void put_icon(Node *parent, const String &name, float side) {
        auto *icon = put<TextureRect>(parent);
        icon->set_texture(load("assets/icons/" + name + ".svg"));
        icon->set_expand_mode(TextureRect::EXPAND_IGNORE_SIZE);
        icon->set_stretch_mode(TextureRect::STRETCH_KEEP_ASPECT_CENTERED);
        icon->set_custom_minimum_size(Vector2(side, side));
    }
    Control *put_chip(Node *parent, const String &text) { // icon and number
        PanelContainer *made = put_card(parent);
        auto *row = put<HBoxContainer>(made);
        put_icon(row, "star", 24);
        money = put_text(row, text, 16);
        return made;
    }
    void put_row(Node *list, int i) {
        auto *row = put<HBoxContainer>(put_card(list));
        const char *icons[] = {"market", "build", "pets", "gift", "home"};
        put_icon(row, icons[i % 5], 36);
        auto *texts = put<VBoxContainer>(row);
        texts->set_h_size_flags(Control::SIZE_EXPAND_FILL);
        put_text(texts, String("FIELD ") + itos(i), 15);
        put_text(texts, "Brings eggs to the market every morning", 11)
            ->set_autowrap_mode(TextServer::AUTOWRAP_WORD_SMART);
        auto *buttons = put<HBoxContainer>(row);
        for (const char *text : {"BUY", "SELL"}) {
            auto *button = put<Button>(buttons);
            button->set_text(text);
            button->add_theme_font_size_override("font_size", 12);
            button->add_theme_stylebox_override("normal", face);
            button->set_v_size_flags(Control::SIZE_SHRINK_CENTER);
            put<Control>(button)->set_anchors_preset(Control::PRESET_TOP_RIGHT);
        }
    }
    void build_hud(int rows) {
        auto *screen = put<MarginContainer>(hud);
        screen->set_anchors_preset(Control::PRESET_FULL_RECT, true);
        screen->set_theme(memnew(Theme));
        screen->get_theme()->set_default_font(font);
        for (const char *side : {"margin_left", "margin_top", "margin_right", "margin_bottom"})
            screen->add_theme_constant_override(side, 12);
        auto *column = put<VBoxContainer>(screen);
        auto *bar = put<HBoxContainer>(column);
        for (int i = 0; i < 8; i++) put_chip(bar, itos(i * 125))->set_h_size_flags(Control::SIZE_EXPAND_FILL);
        chip = put_chip(bar, "$1000");
        auto *middle = put<HBoxContainer>(column);
        middle->set_v_size_flags(Control::SIZE_EXPAND_FILL);
        auto *tools = put<VBoxContainer>(middle);
        tools->set_h_size_flags(Control::SIZE_EXPAND_FILL);
        tools->set_alignment(BoxContainer::ALIGNMENT_CENTER);
        for (const char *name : {"BUILD", "MAP", "FRIENDS", "QUESTS", "SHOP"}) {
            auto *button = put<Button>(tools);
            button->set_text(name);
            button->set_h_size_flags(Control::SIZE_SHRINK_BEGIN);
            button->add_theme_stylebox_override("normal", face);
        }
        auto *list = put<ScrollContainer>(put_card(middle));
        list->set_custom_minimum_size(Vector2(360, 0));
        auto *content = put<VBoxContainer>(list);
        content->set_h_size_flags(Control::SIZE_EXPAND_FILL);
        for (int i = 0; i < rows; i++) put_row(content, i);
        put_text(column, "The market pays double for eggs today!", 24, true)
            ->set_horizontal_alignment(HORIZONTAL_ALIGNMENT_CENTER);
    }
};

} // namespace stage
