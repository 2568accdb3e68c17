#pragma once

#include <engine/render/text/font_face.h>

#include <godot_cpp/classes/texture2d.hpp>

#include <unordered_map>

namespace engine {

// A drawn glyph in an atlas page, in pixels.
struct GlyphSlot {
    int16_t left, top;            // offset from the pen on the baseline to the top left corner, y down
    uint16_t x, y, width, height; // width 0: the glyph is blank
    uint16_t page;
};

// Textures full of glyphs. Each glyph is drawn once for every size, outline and position within a pixel.
class GlyphAtlas {
public:
    static constexpr int PHASES = 4;  // a glyph may begin at each quarter of a pixel
    static constexpr float WHITE = 2; // texels from the top left corner of each page to a spot that is all white

    GlyphAtlas(int side, int gap, int mipmaps) : side(side), gap(gap), mipmaps(mipmaps) {}

    // `pixels` per em. The outline reaches `outline` pixels beyond the glyph; 0 gives the glyph itself.
    const GlyphSlot &find(FontFace &face, uint32_t glyph, float pixels, float outline, int phase);
    godot::Texture2D *get_page(int i); // page 0 always exists
    int get_page_count() const { return int(pages.size()); }
    int get_side() const { return side; }
    void clear();                       // makes all slots invalid
    int get_age() const { return age; } // increases with each clear()

private:
    struct Key {
        // `pixels` and `outline` are in 64ths of a pixel. The last two bits of `outline` hold the phase.
        uint32_t face, glyph, pixels, outline;
        bool operator==(const Key &) const = default;
    };
    struct KeyHash {
        size_t operator()(const Key &key) const {
            uint64_t a = uint64_t(key.face) << 32 | key.glyph, b = uint64_t(key.pixels) << 32 | key.outline;
            return size_t((a * 0x9E3779B97F4A7C15ull ^ b) * 0xC2B2AE3D27D4EB4Full >> 13);
        }
    };
    int side, gap, mipmaps;
    int age = 0;
    std::unordered_map<Key, GlyphSlot, KeyHash> slots;
    std::vector<godot::Ref<godot::Texture2D>> pages;

    void place(GlyphSlot &slot, const std::vector<uint8_t> &pixels);
};

GlyphAtlas &canvas_glyphs(); // for 2D text, drawn at the window's resolution
GlyphAtlas &world_glyphs();  // for text in the world, with mipmaps

} // namespace engine
