#pragma once

// Shaping and layout of text for labels, buttons, text fields, direct drawing and signs in the world.

#include <godot_cpp/classes/font.hpp>
#include <godot_cpp/classes/text_server.hpp>
#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/variant/rect2.hpp>

#include <memory>
#include <vector>

namespace engine {

class FontFace;
struct ShapedText;

struct TextFormat {
    godot::Ref<godot::Font> font; // null: the built-in font
    int size = 16;
    float width = 0; // width of the box in which lines are wrapped, trimmed and aligned; 0: as wide as the text
    godot::TextServer::AutowrapMode autowrap = godot::TextServer::AUTOWRAP_OFF;
    godot::TextServer::OverrunBehavior overrun = godot::TextServer::OVERRUN_NO_TRIMMING;
    godot::HorizontalAlignment alignment = godot::HORIZONTAL_ALIGNMENT_LEFT;
    godot::TextServer::Direction direction = godot::TextServer::DIRECTION_AUTO; // doesn't change the alignment
    float line_spacing = 0;                                                     // additional space between two lines

    bool operator==(const TextFormat &other) const = default;
};

struct TextGlyph {
    FontFace *face;
    uint32_t index; // 0: the font's box for a missing character
    float x, y;     // position from the block's left edge and the line's baseline, y down
    float pen;      // like x, but without the offset that puts a mark over its letter
    float advance;  // 0 for marks and invisible characters
    int start, end; // range of code points in the glyph's cluster
    bool right_to_left;
};

struct TextLine {
    int first_glyph, glyph_count; // the line's glyphs, from left to right
    int start, end;               // code points, without the line break
    float x, width;               // x depends on the alignment
    float baseline;               // distance from the block's top
    bool right_to_left;           // reading direction of the line's paragraph
};

// A laid-out text. It never changes, so cached drawings may share it. Lengths are in the units of the font size, not
// in pixels.
struct TextBlock {
    std::vector<TextLine> lines; // at least one
    std::vector<TextGlyph> glyphs;
    godot::Vector2 size; // width rounded up to whole units; trimmed and wrapped text is never wider than the box
    float ascent = 0, descent = 0; // reach of a line above and below its baseline
    int font_size = 16;
    bool trimmed = false;                     // something was cut off
    std::shared_ptr<const ShapedText> source; // keeps the faces alive

    // For text fields: indexes count code points, 0 to the text's length.
    int line_of(int index) const;
    godot::Vector2 caret(int index) const; // the caret's x, and the y of its line's top
    int index_at(const godot::Vector2 &point) const;
    std::vector<godot::Rect2> selection(int from, int to) const; // one or more rectangles per line
};

// The text of one control. Shapes it and breaks its lines again only if the text, its format or a font has changed.
class TextLayout {
    godot::String text;
    TextFormat format;
    std::shared_ptr<const TextBlock> block;
    uint32_t font_revision = 0;

public:
    const std::shared_ptr<const TextBlock> &get(const godot::String &new_text, const TextFormat &new_format);
};

// For callers without a TextLayout. The glyphs of recent texts are cached.
std::shared_ptr<const TextBlock> lay_out_text(const godot::String &text, const TextFormat &format);

godot::Ref<godot::Font> get_default_font(); // the built-in font

// A glyph as a piece of a texture: white, with the shape in the alpha channel.
struct GlyphQuad {
    godot::Rect2 place; // in units of the block, from its top left corner
    godot::Rect2 uv;    // 0..1
    godot::Texture2D *page;
};

// For text in the world: rasterised at `pixels` per em whatever the font size, with mipmaps. An outline of size n
// extends n / 4 units beyond the glyph; with size 0 you get the plain glyphs. Pages are never freed.
void append_world_quads(const TextBlock &block, float pixels, int outline_size, std::vector<GlyphQuad> &quads);

} // namespace engine
