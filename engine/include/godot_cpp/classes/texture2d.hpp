#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class Image;

class Texture2D : public Resource {
    GDCLASS(Texture2D, Resource)

protected:
    static void _bind_methods();

public:
    virtual int get_width() const { return 0; }
    virtual int get_height() const { return 0; }
    Vector2 get_size() const { return {real_t(get_width()), real_t(get_height())}; }
    virtual Ref<Image> get_image() const; // null: the texture has no image

    // The OpenGL texture, created on first use; 0: nothing to show. Call only while an OpenGL context is current. It
    // has mipmaps and its own filter and wrap settings; code that needs others binds a sampler.
    virtual uint32_t _get_gl_texture() { return 0; }
    virtual bool _has_premultiplied_alpha() const { return false; } // true for pictures of viewports
};

} // namespace godot
