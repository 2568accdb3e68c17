#include <engine/render/text/glyph_atlas.h>

#include <engine/render/image_codecs.h>
#include <engine/render/texture_upload.h>

#include <epoxy/gl.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_GLYPH_H
#include FT_OUTLINE_H
#include FT_STROKER_H

#include <cstdlib>
#include <memory>

namespace engine {

using namespace godot;

namespace {

// One texture full of glyphs. Only what is new is sent to the graphics card.
class Page final : public Texture2D {
    int side, mipmaps;
    // From calloc: most pages are filled only in part, and untouched memory costs nothing.
    std::unique_ptr<uint8_t[], decltype(&std::free)> pixels;
    struct Shelf {
        int y, height, used;
        int sent = 0; // how much of `used` the graphics card already has
    };
    std::vector<Shelf> shelves;
    int bottom = 0;
    bool has_unsent = false;
    uint32_t texture = 0;

public:
    Page(int side, int mipmaps)
        : side(side), mipmaps(mipmaps),
          pixels(static_cast<uint8_t *>(std::calloc(size_t(side), size_t(side))), &std::free) {
        if (!pixels) std::abort();
    }
    ~Page() override { delete_texture(texture); }
    int get_width() const override { return side; }
    int get_height() const override { return side; }

    // Finds room on the shelf whose height fits best, or on a new one below the others.
    bool find_room(int width, int height, int &x, int &y) {
        Shelf *best = nullptr;
        for (Shelf &shelf : shelves)
            if (shelf.height >= height && shelf.height <= height + height / 4 + 2 && shelf.used + width <= side &&
                (!best || shelf.height < best->height))
                best = &shelf;
        if (!best) {
            if (width > side || bottom + height > side) return false;
            shelves.push_back({bottom, height, 0});
            bottom += height;
            best = &shelves.back();
        }
        x = best->used;
        y = best->y;
        best->used += width;
        return true;
    }

    void write(int x, int y, int width, int height, const uint8_t *from) {
        for (int row = 0; row < height; row++)
            std::copy_n(from + row * width, width, &pixels[size_t(y + row) * size_t(side) + size_t(x)]);
        has_unsent = true;
    }

    uint32_t _get_gl_texture() override {
        if (!has_unsent) return texture;
        has_unsent = false;
        GLint bound = 0;
        glGetIntegerv(GL_TEXTURE_BINDING_2D, &bound);
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        if (!texture) make_texture();
        glBindTexture(GL_TEXTURE_2D, texture);
        for (Shelf &shelf : shelves) {
            if (shelf.sent < shelf.used) send(shelf.sent, shelf.y, shelf.used, shelf.y + shelf.height);
            shelf.sent = shelf.used;
        }
        glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
        glBindTexture(GL_TEXTURE_2D, GLuint(bound));
        return texture;
    }

private:
    // Creates the texture with all mipmap levels; the smaller ones are blank.
    void make_texture() {
        glGenTextures(1, &texture);
        glBindTexture(GL_TEXTURE_2D, texture);
        constexpr GLint swizzle[] = {GL_ONE, GL_ONE, GL_ONE, GL_RED};
        glTexParameteriv(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_RGBA, swizzle);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, mipmaps);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, mipmaps ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_R8, side, side, 0, GL_RED, GL_UNSIGNED_BYTE, pixels.get());
        const std::vector<uint8_t> blank(mipmaps ? size_t(side) * size_t(side) / 4 : 0);
        for (int i = 1; i <= mipmaps; i++)
            glTexImage2D(GL_TEXTURE_2D, i, GL_R8, side >> i, side >> i, 0, GL_RED, GL_UNSIGNED_BYTE, blank.data());
    }

    // Sends this part of the page to the graphics card at all mipmap levels. The smaller levels are computed here,
    // because the driver would first have to compile a program to generate them.
    void send(int left, int top, int right, int low) const {
        const int step = 1 << mipmaps, x = left & -step, y = top & -step;
        int width = ((right + step - 1) & -step) - x, height = ((low + step - 1) & -step) - y;
        std::vector<uint8_t> level(size_t(width) * size_t(height));
        for (int row = 0; row < height; row++)
            std::copy_n(&pixels[size_t(y + row) * size_t(side) + size_t(x)], width,
                        &level[size_t(row) * size_t(width)]);
        for (int i = 0;; i++, width /= 2, height /= 2) {
            glTexSubImage2D(GL_TEXTURE_2D, i, x >> i, y >> i, width, height, GL_RED, GL_UNSIGNED_BYTE, level.data());
            if (i == mipmaps) return;
            std::vector<uint8_t> half(level.size() / 4);
            halve_picture(level.data(), width, height, 1, false, half.data());
            level = std::move(half);
        }
    }
};

struct Bitmap {
    int left = 0, top = 0, width = 0, height = 0; // y down
    std::vector<uint8_t> pixels;
};

// Adds a shape to the bitmap; where both overlap, the higher coverage counts.
void draw_outline(FT_Library library, FT_Outline &outline, Bitmap &bitmap) {
    FT_BBox box;
    FT_Outline_Get_CBox(&outline, &box);
    Bitmap shape;
    shape.left = int(box.xMin >> 6);
    shape.top = -int((box.yMax + 63) >> 6);
    shape.width = int((box.xMax + 63) >> 6) - shape.left;
    shape.height = -int(box.yMin >> 6) - shape.top;
    constexpr int LARGEST = 1024; // pixels; nothing in the interface comes near it
    if (shape.width <= 0 || shape.height <= 0 || shape.width > LARGEST || shape.height > LARGEST) return;
    shape.pixels.resize(size_t(shape.width) * size_t(shape.height));
    FT_Outline_Translate(&outline, -shape.left * 64, (shape.top + shape.height) * 64);
    FT_Bitmap target{};
    target.rows = unsigned(shape.height);
    target.width = unsigned(shape.width);
    target.pitch = shape.width;
    target.buffer = shape.pixels.data();
    target.num_grays = 256;
    target.pixel_mode = FT_PIXEL_MODE_GRAY;
    FT_Outline_Get_Bitmap(library, &outline, &target);

    if (bitmap.width) // the old bitmap lies inside the new shape: an outline reaches beyond its glyph
        for (int y = 0; y < bitmap.height; y++)
            for (int x = 0; x < bitmap.width; x++) {
                int to_x = x + bitmap.left - shape.left, to_y = y + bitmap.top - shape.top;
                if (to_x < 0 || to_y < 0 || to_x >= shape.width || to_y >= shape.height) continue;
                uint8_t &to = shape.pixels[size_t(to_y) * size_t(shape.width) + size_t(to_x)];
                to = std::max(to, bitmap.pixels[size_t(y) * size_t(bitmap.width) + size_t(x)]);
            }
    bitmap = std::move(shape);
}

Bitmap draw_glyph(FontFace &face, uint32_t glyph, uint32_t pixels, uint32_t outline, int phase) {
    Bitmap bitmap;
    FT_Face outlines = face.get_outlines();
    if (FT_Set_Char_Size(outlines, 0, FT_F26Dot6(pixels), 72, 72)) return bitmap;
    if (FT_Load_Glyph(outlines, glyph, FT_LOAD_NO_BITMAP | FT_LOAD_NO_HINTING)) return bitmap;
    FT_GlyphSlot slot = outlines->glyph;
    if (slot->format != FT_GLYPH_FORMAT_OUTLINE || !slot->outline.n_points) return bitmap;
    FT_Outline_Translate(&slot->outline, phase * (64 / GlyphAtlas::PHASES), 0);

    FT_Glyph border = nullptr;
    if (outline && !FT_Get_Glyph(slot, &border)) {
        FT_Stroker stroker = nullptr;
        if (!FT_Stroker_New(slot->library, &stroker)) {
            FT_Stroker_Set(stroker, FT_Fixed(outline), FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND, 0);
            FT_Glyph_Stroke(&border, stroker, 1);
            FT_Stroker_Done(stroker);
        }
    }
    draw_outline(slot->library, slot->outline, bitmap);
    if (border) {
        draw_outline(slot->library, reinterpret_cast<FT_OutlineGlyph>(border)->outline, bitmap);
        FT_Done_Glyph(border);
    }
    return bitmap;
}

} // namespace

const GlyphSlot &GlyphAtlas::find(FontFace &face, uint32_t glyph, float pixels, float outline, int phase) {
    Key key{face.id, glyph, uint32_t(pixels * 64 + 0.5f), uint32_t(outline * 64 + 0.5f) << 2 | uint32_t(phase)};
    auto [found, fresh] = slots.try_emplace(key);
    GlyphSlot &slot = found->second;
    if (!fresh) return slot;
    Bitmap bitmap = draw_glyph(face, glyph, key.pixels, key.outline >> 2, phase);
    slot = {int16_t(bitmap.left), int16_t(bitmap.top), 0, 0, uint16_t(bitmap.width), uint16_t(bitmap.height), 0};
    if (bitmap.width) place(slot, bitmap.pixels);
    return slot;
}

void GlyphAtlas::place(GlyphSlot &slot, const std::vector<uint8_t> &pixels) {
    for (int i = 0;; i++) {
        auto *page = static_cast<Page *>(get_page(i));
        int x, y;
        if (!page->find_room(slot.width + gap, slot.height + gap, x, y)) continue;
        slot.x = uint16_t(x + gap / 2);
        slot.y = uint16_t(y + gap / 2);
        slot.page = uint16_t(i);
        page->write(slot.x, slot.y, slot.width, slot.height, pixels.data());
        return;
    }
}

Texture2D *GlyphAtlas::get_page(int i) {
    while (get_page_count() <= i) {
        auto *page = memnew(Page(side, mipmaps));
        pages.push_back(Ref<Texture2D>(page));
        const std::vector<uint8_t> white(16, 255);
        int x, y;
        page->find_room(4 + gap, 4 + gap, x, y); // on a new page, always the top left corner
        page->write(0, 0, 4, 4, white.data());
    }
    return pages[size_t(i)].ptr();
}

void GlyphAtlas::clear() {
    slots.clear();
    pages.clear();
    age++;
}

GlyphAtlas &canvas_glyphs() {
    static GlyphAtlas atlas(2048, 2, 0);
    return atlas;
}

GlyphAtlas &world_glyphs() {
    static GlyphAtlas atlas(2048, 16, 3);
    return atlas;
}

} // namespace engine
