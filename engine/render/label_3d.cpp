/*
 * Draws a label as flat textured quads. A new text or font only schedules a layout, with an
 * estimate of how far the label will reach; lay_out() runs later, translates the text and builds
 * the surfaces from glyph pages. Changes of colour, priority or billboard mode go straight to the
 * existing materials and leave the quads alone. Geometry, materials and the text last laid out are
 * kept together in Drawing.
 */
#include <engine/render/instances.h>
#include <engine/render/text/text.h>

#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>

namespace godot {

using engine::GlyphQuad;

// Lives on the heap, so the address of `geometry` that the instance holds stays the same for the
// label's whole life.
struct Label3D::Drawing {
    // One surface for each page of glyphs, outlines first. The materials are reused when the text changes.
    struct Layer {
        // Not owned here: the material's albedo texture holds the reference that keeps the page
        // alive as long as the layer.
        Texture2D *page;
        bool outline;
        Ref<StandardMaterial3D> material;
    };
    std::vector<Layer> layers;
    engine::Geometry geometry;
    String shown; // the translated text, as it was laid out

    // Finds the material for this page and kind, or makes and remembers one. The result refers
    // into `layers`, so it holds only until a later call adds a layer; lay_out() copies it at
    // once.
    const Ref<StandardMaterial3D> &get_material(const Label3D &label, Texture2D *page, bool outline) {
        for (const Layer &layer : layers)
            if (layer.page == page && layer.outline == outline) return layer.material;
        Ref<StandardMaterial3D> material;
        material.instantiate();
        material->set_shading_mode(BaseMaterial3D::SHADING_MODE_UNSHADED);
        material->set_transparency(BaseMaterial3D::TRANSPARENCY_ALPHA);
        // With this flag a billboard takes its size from the model matrix; without it a scaled
        // label would be drawn at scale 1.
        material->set_flag(BaseMaterial3D::FLAG_BILLBOARD_KEEP_SCALE, true);
        material->set_texture(BaseMaterial3D::TEXTURE_ALBEDO, Ref<Texture2D>(page));
        label.set_up_material(material.ptr(), outline);
        layers.push_back({page, outline, material});
        return layers.back().material;
    }
};

namespace {

constexpr float GLYPH_PIXELS = 64; // per em; a sign that fills a good part of the screen is still sharp
constexpr float LETTER_EMS = 1.5f; // in em; no letter is wider and no line higher
constexpr int SPARE_LETTERS = 8;   // a translation may have this many letters more than the text

// Makes a surface from the quads of one glyph page, in metres from the label's origin.
Array make_surface(const std::vector<GlyphQuad> &quads, const Texture2D *page, const Vector2 &corner,
                   float pixel_size) {
    int64_t count = std::count_if(quads.begin(), quads.end(), [&](const GlyphQuad &quad) { return quad.page == page; });
    PackedVector3Array vertices, normals;
    PackedVector2Array uvs;
    PackedInt32Array indices;
    vertices.resize(count * 4);
    normals.resize(count * 4);
    normals.fill(Vector3(0, 0, 1));
    uvs.resize(count * 4);
    indices.resize(count * 6);
    Vector3 *vertex = vertices.ptrw();
    Vector2 *uv = uvs.ptrw();
    int32_t *index = indices.ptrw();
    int32_t first = 0;
    for (const GlyphQuad &quad : quads) {
        if (quad.page != page) continue;
        for (const Vector2 &share : {Vector2(0, 0), Vector2(1, 0), Vector2(1, 1), Vector2(0, 1)}) {
            // Layout runs down, 3D space runs up, hence the minus at y. With `corner` (100, 40)
            // and 0.01 metres a pixel, the point (0, 0) lands at x -1, y 0.4.
            Vector2 at = (quad.place.position + quad.place.size * share - corner) * pixel_size;
            *vertex++ = Vector3(at.x, -at.y, 0);
            *uv++ = quad.uv.position + quad.uv.size * share;
        }
        // Clockwise seen from +Z, which is Godot's front face and agrees with the normals; in the
        // other order back-face culling would hide the front. The second quad gets 4, 5, 6, 4, 6,
        // 7.
        for (int32_t i : {0, 1, 2, 0, 2, 3}) *index++ = first + i;
        first += 4;
    }
    Array arrays;
    arrays.resize(Mesh::ARRAY_MAX);
    arrays[Mesh::ARRAY_VERTEX] = vertices;
    arrays[Mesh::ARRAY_NORMAL] = normals;
    arrays[Mesh::ARRAY_TEX_UV] = uvs;
    arrays[Mesh::ARRAY_INDEX] = indices;
    return arrays;
}

} // namespace

// The instance gets the geometry once, still empty. Later layouts refill the same object, so
// draw() isn't called again.
Label3D::Label3D() : drawing(std::make_unique<Drawing>()) {
    _get_instance().draw(&drawing->geometry);
    _get_instance().set_casts_shadow(false);
}
Label3D::~Label3D() = default;

// Delays the layout until the label is in view: a farm is full of counters that change out of view.
void Label3D::text_changed() {
    // Stands in for the real box until the layout exists, so it should rather be too large than
    // too small. Font size 32, 12 letters, outline 12 and pixel size 0.005 give (32 * 20 + 12) *
    // 0.005 * 1.5 = 4.89 metres.
    const float reach = float(font_size * (text.length() + SPARE_LETTERS) + outline_size) * pixel_size * LETTER_EMS;
    drawing->geometry.make_later([](void *label) { static_cast<Label3D *>(label)->lay_out(); }, this, reach);
}

void Label3D::lay_out() {
    std::vector<std::pair<Array, Ref<Material>>> surfaces;
    // Remembered so that _notification() can tell whether a new language changes anything. An
    // empty text skips the layout and leaves the list of surfaces empty.
    const String &shown = drawing->shown = atr(text);
    if (!shown.is_empty()) {
        engine::TextFormat format;
        format.font = font;
        format.size = font_size;
        format.alignment = horizontal_alignment;
        std::shared_ptr<const engine::TextBlock> block = engine::lay_out_text(shown, format);
        // The point of the text's box that lies on the label's origin, as a share of the box's size.
        Vector2 share(horizontal_alignment == HORIZONTAL_ALIGNMENT_CENTER  ? 0.5f
                      : horizontal_alignment == HORIZONTAL_ALIGNMENT_RIGHT ? 1
                                                                           : 0,
                      vertical_alignment == VERTICAL_ALIGNMENT_CENTER   ? 0.5f
                      : vertical_alignment == VERTICAL_ALIGNMENT_BOTTOM ? 1
                                                                        : 0);
        std::vector<GlyphQuad> quads;
        // A material has one albedo texture, so each pass makes a surface for each page it uses:
        // outlines on one page and letters on two give three surfaces.
        for (bool outline : {true, false}) {
            if (outline && !outline_size) continue;
            quads.clear();
            engine::append_world_quads(*block, GLYPH_PIXELS, outline ? outline_size : 0, quads);
            std::vector<Texture2D *> pages;
            for (const GlyphQuad &quad : quads)
                if (std::find(pages.begin(), pages.end(), quad.page) == pages.end()) pages.push_back(quad.page);
            for (Texture2D *page : pages)
                surfaces.emplace_back(make_surface(quads, page, block->size * share, pixel_size),
                                      drawing->get_material(*this, page, outline));
        }
    }
    drawing->geometry.set_surfaces(surfaces);
}

void Label3D::set_up_material(BaseMaterial3D *material, bool outline) const {
    material->set_albedo(outline ? outline_modulate : modulate);
    material->set_render_priority(outline ? outline_render_priority : render_priority);
    material->set_billboard_mode(billboard);
    material->set_cull_mode(double_sided ? BaseMaterial3D::CULL_DISABLED : BaseMaterial3D::CULL_BACK);
    material->set_flag(BaseMaterial3D::FLAG_DISABLE_DEPTH_TEST, no_depth_test);
}

// Needs no new layout. Before the first one there are no layers yet, and get_material() reads the
// current settings when it makes them.
void Label3D::look_changed() {
    for (const Drawing::Layer &layer : drawing->layers) set_up_material(layer.material.ptr(), layer.outline);
}

void Label3D::set_text(const String &new_text) {
    if (text == new_text) return;
    text = new_text;
    text_changed();
}

void Label3D::set_font(const Ref<Font> &new_font) {
    if (font == new_font) return;
    font = new_font;
    text_changed();
}

void Label3D::set_billboard_mode(BaseMaterial3D::BillboardMode mode) {
    if (billboard == mode) return;
    billboard = mode;
    look_changed();
    _get_instance().mark_moved(); // a label that turns with the camera needs a larger box
}

void Label3D::set_draw_flag(DrawFlags flag, bool on) {
    if (flag == FLAG_DOUBLE_SIDED) change_look(double_sided, on);
    if (flag == FLAG_DISABLE_DEPTH_TEST) change_look(no_depth_test, on);
}

bool Label3D::get_draw_flag(DrawFlags flag) const {
    return flag == FLAG_DOUBLE_SIDED ? double_sided : flag == FLAG_DISABLE_DEPTH_TEST && no_depth_test;
}

void Label3D::_notification(int what) {
    if (what != NOTIFICATION_TRANSLATION_CHANGED && what != NOTIFICATION_ENTER_TREE) return;
    // A layout that is still to come translates the text itself, so only a finished one is
    // compared. Entering the tree counts too, as the language may have changed while the label was
    // outside.
    if (!drawing->geometry.is_unmade() && atr(text) != drawing->shown) text_changed();
}

void Label3D::_bind_methods() {
    BIND_PROPERTY(Label3D, text);
    BIND_PROPERTY(Label3D, font);
    BIND_PROPERTY(Label3D, font_size);
    BIND_PROPERTY(Label3D, outline_size);
    BIND_PROPERTY(Label3D, pixel_size);
    BIND_PROPERTY(Label3D, modulate);
    BIND_PROPERTY(Label3D, outline_modulate);
    BIND_PROPERTY(Label3D, horizontal_alignment);
    BIND_PROPERTY(Label3D, vertical_alignment);
    BIND_PROPERTY(Label3D, render_priority);
    BIND_PROPERTY(Label3D, outline_render_priority);
    BIND_PROPERTY_AS(Label3D, "billboard", set_billboard_mode, get_billboard_mode);
    ClassDB::bind_method(D_METHOD("set_draw_flag", "flag", "on"), &Label3D::set_draw_flag);
    ClassDB::bind_method(D_METHOD("get_draw_flag", "flag"), &Label3D::get_draw_flag);
    ClassDB::add_property(StringName(), PropertyInfo(Variant::BOOL, "double_sided"), "set_draw_flag", "get_draw_flag",
                          FLAG_DOUBLE_SIDED);
    ClassDB::add_property(StringName(), PropertyInfo(Variant::BOOL, "no_depth_test"), "set_draw_flag", "get_draw_flag",
                          FLAG_DISABLE_DEPTH_TEST);
}

} // namespace godot
