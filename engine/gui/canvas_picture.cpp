#include <engine/gui/canvas_picture.h>

#include <engine/gui/canvas_mesher.h>

#include <godot_cpp/classes/geometry2d.hpp>

namespace engine {

using namespace godot;

uint32_t pack_color(const Color &color) {
    auto byte = [](float c) { return c >= 1 ? 255u : c > 0 ? uint32_t(c * 255 + 0.5f) : 0u; };
    return byte(color.r) | byte(color.g) << 8 | byte(color.b) << 16 | byte(color.a) << 24;
}

void CanvasPicture::clear() {
    commands.clear();
    points.clear();
    corners.clear();
    boxes.clear();
    texts.clear();
    textures.clear();
    bounds = Rect2();
    built_pixels = 0;
}

void CanvasPicture::cover(const Rect2 &rect) { bounds = bounds.has_area() ? bounds.merge(rect) : rect; }

void CanvasPicture::add_rect(const Rect2 &given, const Color &color, const Ref<Texture2D> &texture, const Rect2 &uv) {
    Rect2 rect = given.abs();
    if (!rect.has_area()) return;
    Command command{FILL};
    command.first = int(points.size());
    command.count = 4;
    command.first_index = int(corners.size());
    command.index_count = 6;
    command.tiled = uv.get_end().x > 1.001f || uv.get_end().y > 1.001f;
    if (texture.is_valid()) {
        command.texture = int(textures.size());
        textures.push_back(texture);
    }
    uint32_t packed = pack_color(color);
    Vector2 end = rect.get_end(), uv_end = uv.get_end();
    points.push_back({rect.position, uv.position, packed});
    points.push_back({{end.x, rect.position.y}, {uv_end.x, uv.position.y}, packed});
    points.push_back({end, uv_end, packed});
    points.push_back({{rect.position.x, end.y}, {uv.position.x, uv_end.y}, packed});
    corners.insert(corners.end(), {0, 1, 2, 0, 2, 3});
    commands.push_back(command);
    cover(rect);
}

void CanvasPicture::add_polygon(const PackedVector2Array &outline, const PackedColorArray &colors,
                                const PackedVector2Array &uvs, const Ref<Texture2D> &texture) {
    int count = int(outline.size());
    if (count < 3 || colors.is_empty()) return;
    PackedInt32Array triangles = Geometry2D::get_singleton()->triangulate_polygon(outline);
    if (triangles.is_empty()) return;
    Command command{FILL, FRINGE};
    command.first = int(points.size());
    command.count = count;
    command.first_index = int(corners.size());
    command.index_count = int(triangles.size());
    if (texture.is_valid()) {
        command.texture = int(textures.size());
        textures.push_back(texture);
    }
    Rect2 box(outline[0], Vector2());
    for (int i = 0; i < count; i++) {
        points.push_back(
            {outline[i], i < uvs.size() ? uvs[i] : Vector2(), pack_color(colors[colors.size() == count ? i : 0])});
        box = box.expand(outline[i]);
    }
    corners.insert(corners.end(), triangles.begin(), triangles.end());
    commands.push_back(command);
    cover(box.grow(1));
}

void CanvasPicture::add_circle(const Vector2 &center, float radius, const Color &color) {
    if (!(radius > 0)) return;
    Command command{FILL, SOFT};
    command.first = int(points.size());
    command.count = int(CLAMP(std::ceil(std::sqrt(radius) * 9), 12.0f, 256.0f));
    command.first_index = int(corners.size());
    command.index_count = (command.count - 2) * 3;
    uint32_t packed = pack_color(color);
    for (int i = 0; i < command.count; i++) {
        float angle = float(i) * float(Math::TAU) / float(command.count);
        Vector2 way(std::cos(angle), std::sin(angle));
        points.push_back({center + way * radius, Vector2(0.5f, 0.5f) + way * 0.5f, packed});
    }
    for (int i = 2; i < command.count; i++) corners.insert(corners.end(), {0, i - 1, i});
    commands.push_back(command);
    cover(Rect2(center, Vector2()).grow(radius + 1));
}

void CanvasPicture::add_stroke(const Vector2 *line, int count, const Color &color, float width, bool soft) {
    if (count < 2) return;
    Command command{STROKE, soft ? SOFT : HARD};
    command.first = int(points.size());
    command.count = count;
    command.width = width;
    uint32_t packed = pack_color(color);
    Rect2 box(line[0], Vector2());
    for (int i = 0; i < count; i++) {
        points.push_back({line[i], Vector2(), packed});
        box = box.expand(line[i]);
    }
    commands.push_back(command);
    cover(box.grow(std::max(width, 1.0f) * 2 + 1)); // where the line bends sharply, its corners stick out
}

void CanvasPicture::add_box(const BoxLook &look) {
    if (!look.rect.has_area()) return;
    Command command{BOX};
    command.first = int(boxes.size());
    boxes.push_back(look);
    commands.push_back(command);
    cover(look.rect.grow(1));
    if (look.shadow_size > 0)
        cover(Rect2(look.rect.position + look.shadow_offset, look.rect.size).grow(look.shadow_size));
}

void CanvasPicture::add_text(const std::shared_ptr<const TextBlock> &text, const Vector2 &position, const Color &color,
                             int outline_size) {
    if (!text || text->glyphs.empty()) return;
    Command command{TEXT};
    command.first = int(texts.size());
    texts.push_back({text, position, pack_color(color), outline_size});
    commands.push_back(command);
    Rect2 box;
    for (const TextLine &line : text->lines) {
        Rect2 room(position.x + line.x, position.y + line.baseline - text->ascent, line.width,
                   text->ascent + text->descent);
        if (line.width > 0) box = box.has_area() ? box.merge(room) : room;
    }
    // Adds a margin, since letters may reach beyond their line.
    if (box.has_area()) cover(box.grow(float(text->font_size) * 0.4f + float(outline_size) / 4 + 1));
}

bool CanvasPicture::build(float pixels, bool upright, bool for_shader) {
    static std::vector<uint32_t> old_indices;
    static std::vector<Section> old_sections;
    old_indices.swap(indices);
    old_sections.swap(sections);
    vertices.clear();
    indices.clear();
    sections.clear();
    CanvasMesher mesher(*this, pixels, upright, for_shader);
    for (const Command &command : commands) {
        switch (command.kind) {
        case FILL: mesher.fill(command); break;
        case STROKE: mesher.stroke(command); break;
        case BOX: mesher.box(boxes[size_t(command.first)]); break;
        case TEXT: mesher.text(texts[size_t(command.first)]); break;
        }
    }
    built_pixels = pixels;
    built_upright = upright;
    built_for_shader = for_shader;
    unsent = true;
    return sections != old_sections || indices != old_indices;
}

} // namespace engine
