#pragma once

#include <engine/render/text/text.h>

#include <godot_cpp/variant/packed_color_array.hpp>
#include <godot_cpp/variant/packed_vector2_array.hpp>

namespace engine {

struct CanvasVertex {
    float x, y; // position in the item's units
    float u, v;
    uint32_t color; // red in the lowest byte
    uint32_t item;  // index of the item's record in CanvasBuffers
};

// A copy of a StyleBoxFlat's values at the time of drawing.
struct BoxLook {
    godot::Rect2 rect;
    godot::Color fill, border, shadow;
    float border_width[4]; // indexed by Side
    float radius[4];       // indexed by Corner
    float shadow_size;     // 0: none
    godot::Vector2 shadow_offset;
};

// The recorded drawing of one item, and the triangles made from it. The triangles depend on the pixels per unit: glyphs
// are drawn at that size, and smooth edges are one pixel wide.
struct CanvasPicture {
    enum Edge : uint8_t {
        HARD,
        // Fades out over half a pixel outside the edge: adjoining shapes still meet without a gap, and slanted edges
        // look less jagged.
        FRINGE,
        SOFT, // fades out over one pixel, half of it inside the edge
    };

    CanvasPicture() = default;
    CanvasPicture(const CanvasPicture &) = delete;
    ~CanvasPicture();

    void clear();
    void add_rect(const godot::Rect2 &rect, const godot::Color &color, const godot::Ref<godot::Texture2D> &texture = {},
                  const godot::Rect2 &uv = godot::Rect2(0, 0, 1, 1));
    void add_polygon(const godot::PackedVector2Array &points, const godot::PackedColorArray &colors,
                     const godot::PackedVector2Array &uvs, const godot::Ref<godot::Texture2D> &texture);
    void add_circle(const godot::Vector2 &center, float radius, const godot::Color &color);
    // The line is closed if it ends where it began. Width 0 or less: one pixel.
    void add_stroke(const godot::Vector2 *points, int count, const godot::Color &color, float width, bool soft);
    void add_box(const BoxLook &look);
    void add_text(const std::shared_ptr<const TextBlock> &text, const godot::Vector2 &position,
                  const godot::Color &color, int outline_size);
    bool is_empty() const { return commands.empty(); }

    // Consecutive triangles with the same texture.
    struct Section {
        godot::Texture2D *texture; // null: plain colour
        bool glyphs; // a page of the glyph atlas; plain shapes use its white spot, so they can share the section
        bool tiled;
        int first, count; // range in `indices`
        bool operator==(const Section &) const = default;
    };
    // Makes the triangles. Returns true if `indices` or `sections` changed, not only `vertices`. `pixels`: pixels per
    // unit; `upright`: the item is neither rotated nor mirrored, so text can be aligned to whole pixels; `for_shader`:
    // plain shapes get UVs from 0 to 1.
    bool build(float pixels, bool upright, bool for_shader);
    std::vector<CanvasVertex> vertices;
    std::vector<uint32_t> indices; // counted from this item's first vertex
    std::vector<Section> sections;

    godot::Rect2 bounds; // of the whole drawing, in the item's units; no area: nothing drawn

    // --- for the renderer
    static constexpr uint32_t NO_RECORD = UINT32_MAX;
    uint32_t record = NO_RECORD;
    int first_vertex = 0, vertex_room = 0; // the picture's range in the vertex buffer that all pictures share
    uint32_t buffer_age = 0;               // CanvasBuffers::get_age() when the picture got its range
    float built_pixels = 0;                // pixels per unit; 0: not built since the last drawing
    float last_pixels = 0;                 // pixels per unit when the picture was last visible
    bool built_upright = false, built_for_shader = false;
    bool unsent = true;
    bool shown = false;

private:
    enum Kind : uint8_t { FILL, STROKE, BOX, TEXT };
    struct Command {
        Kind kind;
        Edge edge = HARD;
        bool tiled = false;
        int texture = -1;         // index in `textures`; -1: none
        int first = 0, count = 0; // range in `points`; for BOX and TEXT, `first` is the index in `boxes` or `texts`
        int first_index = 0, index_count = 0;
        float width = 0;
    };
    struct Point {
        godot::Vector2 at, uv;
        uint32_t color;
    };
    struct Text {
        std::shared_ptr<const TextBlock> block;
        godot::Vector2 position;
        uint32_t color;
        int outline_size;
    };
    friend struct CanvasMesher;

    std::vector<Command> commands;
    std::vector<Point> points;
    std::vector<int> corners; // corners of the fills' triangles, as indices of points, relative to each fill's first
    std::vector<BoxLook> boxes;
    std::vector<Text> texts;
    std::vector<godot::Ref<godot::Texture2D>> textures;

    void cover(const godot::Rect2 &rect);
};

uint32_t pack_color(const godot::Color &color);

} // namespace engine
