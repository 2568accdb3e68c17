#pragma once

#include <engine/render/text/font_face.h>

#include <godot_cpp/classes/text_server.hpp>
#include <godot_cpp/variant/string.hpp>

namespace engine {

struct ShapedGlyph {
    FontFace *face;
    uint32_t index;
    float x, y;     // offset from the pen, in em, y down
    float advance;  // em
    int start, end; // range of code points in the glyph's cluster
};

// Adjacent characters with the same font, script and direction.
struct ShapedRun {
    int start, end;
    int first_glyph, glyph_count; // the run's glyphs, from left to right
    uint8_t level;                // odd: right to left
};

struct ShapedParagraph {
    int start, end; // without the line break
    int first_run, run_count;
    bool right_to_left;
};

// A text that has been turned into glyphs but not yet broken into lines. It serves all font sizes and line widths.
struct ShapedText {
    enum Flag : uint8_t {
        CLUSTER_START = 1, // a line may be broken here if there is no better place
        BREAK_AFTER = 2,   // a line may end here
        BLANK = 4,         // a space, whose width doesn't count at the end of a wrapped line
    };

    godot::String text;
    FontChain faces;
    std::vector<ShapedGlyph> glyphs;
    std::vector<ShapedRun> runs;
    std::vector<ShapedParagraph> paragraphs; // at least one
    std::vector<float> advances; // in em, by code point; the first one of a cluster holds the cluster's whole advance
    std::vector<uint8_t> flags;  // bits of Flag, by code point
};

// Turns a text into glyphs. Recent results are cached.
std::shared_ptr<const ShapedText> shape_text(const godot::String &text, const godot::Font *font,
                                             godot::TextServer::Direction direction);

} // namespace engine
