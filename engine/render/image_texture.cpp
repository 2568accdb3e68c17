/*
 * Keeps a picture in main memory and makes the OpenGL texture from it only when that is asked for.
 * set_image stores the picture and marks an upload as due, and _get_gl_texture carries it out, so
 * several changes between two uses cost one upload. Sizes and pixels are answered from the stored
 * image, without reading anything back from OpenGL.
 */
#include <godot_cpp/classes/image_texture.hpp>

#include <engine/render/texture_upload.h>

namespace godot {

void Texture2D::_bind_methods() {
    ClassDB::bind_method(D_METHOD("get_width"), &Texture2D::get_width);
    ClassDB::bind_method(D_METHOD("get_height"), &Texture2D::get_height);
    ClassDB::bind_method(D_METHOD("get_size"), &Texture2D::get_size);
    ClassDB::bind_method(D_METHOD("get_image"), &Texture2D::get_image);
}

// The base class has no pixels to give, so callers have to expect null.
Ref<Image> Texture2D::get_image() const { return Ref<Image>(); }

void ImageTexture::_bind_methods() {
    ClassDB::bind_static_method("ImageTexture", D_METHOD("create_from_image", "image"),
                                &ImageTexture::create_from_image);
    ClassDB::bind_method(D_METHOD("set_image", "image"), &ImageTexture::set_image);
    ClassDB::bind_method(D_METHOD("update", "image"), &ImageTexture::update);
}

ImageTexture::~ImageTexture() { engine::delete_texture(texture); }

Ref<ImageTexture> ImageTexture::create_from_image(const Ref<Image> &image) {
    // Tested here as well as in set_image, so that the caller gets null and not a texture without
    // a picture.
    ERR_FAIL_COND_V_MSG(image.is_null() || image->is_empty(), Ref<ImageTexture>(), "A texture needs an image.");
    Ref<ImageTexture> made(memnew(ImageTexture));
    made->set_image(image);
    return made;
}

void ImageTexture::set_image(const Ref<Image> &new_image) {
    ERR_FAIL_COND_MSG(new_image.is_null() || new_image->is_empty(), "A texture needs an image.");
    // Makes an image of its own, so that later changes to the caller's image don't reach the texture. The pixels are
    // shared until one of the two changes.
    image = Image::create_from_data(new_image->get_width(), new_image->get_height(), false, new_image->get_format(),
                                    new_image->get_data());
    upload_due = true;
    emit_changed();
}

// 0 as long as no image has been set.
int ImageTexture::get_width() const { return image.is_valid() ? image->get_width() : 0; }
int ImageTexture::get_height() const { return image.is_valid() ? image->get_height() : 0; }

Ref<Image> ImageTexture::get_image() const {
    if (image.is_null()) return Ref<Image>();
    // A separate image, so that a caller such as DrawnTexture can resize it without changing this
    // texture.
    return Image::create_from_data(image->get_width(), image->get_height(), false, image->get_format(),
                                   image->get_data());
}

uint32_t ImageTexture::_get_gl_texture() {
    if (upload_due) {
        texture = engine::upload_picture(**image, texture);
        // Until set_image raises the flag again, further calls return the same texture without
        // uploading.
        upload_due = false;
    }
    return texture;
}

} // namespace godot
