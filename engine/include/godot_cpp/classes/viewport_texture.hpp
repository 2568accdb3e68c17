#pragma once

#include <godot_cpp/classes/texture2d.hpp>

namespace godot {

class Viewport;

// The live picture of a viewport; empty once the viewport is gone.
class ViewportTexture : public Texture2D {
    GDCLASS(ViewportTexture, Texture2D)

    uint64_t viewport = 0; // instance id

protected:
    static void _bind_methods() {}

public:
    int get_width() const override;
    int get_height() const override;
    // The last drawn frame with straight alpha, top row first. Null before the first one.
    Ref<Image> get_image() const override;
    uint32_t _get_gl_texture() override;
    bool _has_premultiplied_alpha() const override { return true; }

    void _set_viewport(const Viewport *new_viewport);
};

} // namespace godot
