#pragma once

#include <engine/gui/canvas_picture.h>

namespace engine {

// Turns the recorded drawing of one item into triangles.
struct CanvasMesher {
    CanvasMesher(CanvasPicture &picture, float pixels, bool upright, bool for_shader);

    void fill(const CanvasPicture::Command &command);
    void stroke(const CanvasPicture::Command &command);
    void box(const BoxLook &look);
    void text(const CanvasPicture::Text &text);

private:
    using Vector2 = godot::Vector2;
    struct Contour;

    CanvasPicture &picture;
    float pixels; // pixels per unit
    float pixel;  // size of a pixel in units
    bool upright, for_shader;
    godot::Rect2 uv_rect; // the area across which plain shapes with a shader get UVs from 0 to 1

    void use(godot::Texture2D *texture, bool glyphs, bool tiled = false);
    uint32_t add(const Vector2 &at, const Vector2 &uv, uint32_t color);
    uint32_t add_plain(const Vector2 &at, uint32_t color);
    void triangle(uint32_t a, uint32_t b, uint32_t c);
    void quad(uint32_t a, uint32_t b, uint32_t c, uint32_t d);
    std::vector<Vector2> distinct_points(const CanvasPicture::Command &command) const;
    void fringe(const CanvasPicture::Command &command, uint32_t first);
    void ring(uint32_t inner, uint32_t outer, uint32_t count); // fills the band between two closed outlines
    void box_rings(const BoxLook &look, const float radius[4], const float border[4]);
    void shadow(const BoxLook &look, const float radius[4]);
};

} // namespace engine
