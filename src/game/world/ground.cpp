#include "src/game/world.h"

#include "src/game/models/kit/parts.h"
#include "src/mowstead.h"

#include <godot_cpp/classes/image_texture.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/surface_tool.hpp>

using namespace parts;

struct Ground {
    Dictionary mats; // colour and kind: material
    Ref<Texture2D> noise, low, fine;
};
static Ground *ground = nullptr;

void statics_ground() {
    delete ground;
    ground = new Ground;
}

// The same in every run and on every machine.
Ref<Texture2D> World::_noise_tex() {
    if (ground->noise.is_valid()) return ground->noise;
    constexpr int SIDE = 128;
    const Ref<RandomNumberGenerator> rng = mdl::make_rng(11);
    PackedByteArray bytes;
    bytes.resize(SIDE * SIDE);
    uint8_t *out = bytes.ptrw();
    for (int i = 0; i < SIDE * SIDE; i++) out[i] = uint8_t(rng->randi());
    ground->noise =
        ImageTexture::create_from_image(Image::create_from_data(SIDE, SIDE, false, Image::FORMAT_R8, bytes));
    const Array tables = Mowstead::ground_tables(bytes);
    ground->low = ImageTexture::create_from_image(tables[0]);
    ground->fine = ImageTexture::create_from_image(tables[1]);
    return ground->noise;
}

Ref<ShaderMaterial> World::ground_mat(const Color &color, bool path) {
    const String key = color.to_html() + (path ? "true" : "false");
    if (const Variant *kept = ground->mats.find(key)) return *kept;
    Ref<ShaderMaterial> mat;
    mat.instantiate();
    mat->set_shader(ResourceLoader::get_singleton()->load("res://shaders/ground.gdshader"));
    mat->set_shader_parameter("base_color", color);
    mat->set_shader_parameter("dark_color", times(color, path ? .88f : .84f));
    mat->set_shader_parameter("dry_color", path ? lighter(color, .12f) : Color("9fb64e"));
    mat->set_shader_parameter("dry_amount", path ? .6 : .45);
    if (path) {
        mat->set_shader_parameter("grain", .09);
        mat->set_shader_parameter("grassy", 0.0);
    }
    mat->set_shader_parameter("noise_tex", _noise_tex()); // makes the other two
    mat->set_shader_parameter("low_tex", ground->low);
    mat->set_shader_parameter("fine_tex", ground->fine);
    ground->mats[key] = mat;
    return mat;
}

// Five blades, a triangle each.
Ref<Mesh> World::_tuft_mesh(const Color &color) {
    Ref<SurfaceTool> tool;
    tool.instantiate();
    tool->begin(Mesh::PRIMITIVE_TRIANGLES);
    ring(5, [&](int i, float angle) {
        if (i % 2) angle += .4f;
        const int kind = i % 3;
        const float reach = .05f + .025f * float(kind), height = .11f + .025f * float(i % 4);
        const Vector3 foot = around(.4f * reach, angle), aside = around(.018f, angle - QUARTER);
        Color tip = lighter(color, .12f + .06f * float(kind));
        if (i % 2) tip = mixed(tip, "c8d86a", .15f);
        tool->set_normal(Vector3(0, 1, 0));
        tool->set_color(times(color, .75f));
        tool->add_vertex(foot + aside);
        tool->add_vertex(foot - aside);
        tool->set_color(tip);
        tool->add_vertex(around(reach, angle, height));
    });
    return tool->commit();
}
