#pragma once

#include <godot_cpp/classes/gradient.hpp>
#include <godot_cpp/classes/image_texture.hpp>

namespace godot {

class GradientTexture2D : public Texture2D {
    GDCLASS(GradientTexture2D, Texture2D)

public:
    enum Fill { FILL_LINEAR, FILL_RADIAL };

private:
    Ref<Gradient> gradient;
    int width = 64, height = 64;
    Fill fill = FILL_LINEAR;
    Vector2 fill_from, fill_to{1, 0}; // 0..1; for a radial gradient, its centre and a point on its rim
    mutable Ref<ImageTexture> picture;
    mutable uint32_t painted_revision = 0;
    mutable bool stale = true;

    template <typename T> void change(T &setting, const T &value) {
        if (setting == value) return;
        setting = value;
        stale = true;
        emit_changed();
    }
    const Ref<ImageTexture> &paint() const;

protected:
    static void _bind_methods();

public:
    void set_gradient(const Ref<Gradient> &new_gradient) { change(gradient, new_gradient); }
    Ref<Gradient> get_gradient() const { return gradient; }
    void set_width(int pixels) { change(width, CLAMP(pixels, 1, Image::MAX_WIDTH)); }
    int get_width() const override { return width; }
    void set_height(int pixels) { change(height, CLAMP(pixels, 1, Image::MAX_HEIGHT)); }
    int get_height() const override { return height; }
    void set_fill(Fill new_fill) { change(fill, new_fill); }
    Fill get_fill() const { return fill; }
    void set_fill_from(const Vector2 &point) { change(fill_from, point); }
    Vector2 get_fill_from() const { return fill_from; }
    void set_fill_to(const Vector2 &point) { change(fill_to, point); }
    Vector2 get_fill_to() const { return fill_to; }

    Ref<Image> get_image() const override;
    uint32_t _get_gl_texture() override;
};

} // namespace godot
