#pragma once

#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/texture2d.hpp>

namespace godot {

class ImageTexture : public Texture2D {
    GDCLASS(ImageTexture, Texture2D)

    Ref<Image> image;     // a snapshot taken by set_image()
    uint32_t texture = 0; // the OpenGL texture
    bool upload_due = false;

protected:
    static void _bind_methods();

public:
    ImageTexture() = default;
    ~ImageTexture() override;

    static Ref<ImageTexture> create_from_image(const Ref<Image> &image);
    void set_image(const Ref<Image> &new_image); // any size and format; emits "changed"
    void update(const Ref<Image> &new_image) { set_image(new_image); }

    int get_width() const override;
    int get_height() const override;
    Ref<Image> get_image() const override; // a copy
    uint32_t _get_gl_texture() override;
};

} // namespace godot
