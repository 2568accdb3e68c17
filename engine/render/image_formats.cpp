/*
 * Registers the loaders that turn files into textures, chosen by extension. An SVG file is parsed
 * by librsvg, drawn by cairo into an RGBA image, and wrapped in a texture that reports the nominal
 * size instead of the drawn one. The other picture files go through Image::load_from_file into a
 * plain ImageTexture. Both loaders return a null reference when they get no image.
 */
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/image_texture.hpp>

#include <engine/core/resource_formats.h>
#include <engine/render/pictures.h>

#include <librsvg/rsvg.h>

// Textures for the resource loader: SVG drawings and picture files.

namespace engine {

using namespace godot;

namespace {

constexpr int LARGEST_ICON = 2048; // width and height in pixels

// An SVG drawing, rendered at twice its nominal size, so that icons stay sharp on screens with more pixels than the
// interface has units.
class DrawnTexture final : public ImageTexture {
    // The size in interface units, which layout code sees. The image held by the base class is
    // twice as wide and high.
    Vector2i nominal;

public:
    DrawnTexture(const Ref<Image> &drawing, const Vector2i &nominal) : nominal(nominal) { set_image(drawing); }
    int get_width() const override { return nominal.x; }
    int get_height() const override { return nominal.y; }
    Ref<Image> get_image() const override {
        // The base class returns a new image, so shrinking it leaves the texture's own pixels at
        // full size. The result agrees with get_width and get_height.
        Ref<Image> image = ImageTexture::get_image();
        image->resize(nominal.x, nominal.y, Image::INTERPOLATE_LANCZOS);
        return image;
    }
};

Ref<Image> draw_svg(RsvgHandle *drawing, int width, int height) {
    cairo_surface_t *surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height);
    cairo_t *pen = cairo_create(surface);
    RsvgRectangle place = {0, 0, double(width), double(height)};
    bool drawn =
        rsvg_handle_render_document(drawing, pen, &place, nullptr) && cairo_status(pen) == CAIRO_STATUS_SUCCESS;
    cairo_destroy(pen);
    // Cairo may still hold back drawing operations, so it has to be flushed before the pixels are
    // read directly.
    cairo_surface_flush(surface);

    Ref<Image> image;
    if (drawn) {
        PackedByteArray pixels;
        pixels.resize(int64_t(width) * height * 4);
        uint8_t *to = pixels.ptrw();
        const uint8_t *from = cairo_image_surface_get_data(surface);
        int stride = cairo_image_surface_get_stride(surface);
        for (int y = 0; y < height; y++) {
            // A pixel is a 32-bit number in the machine's byte order with alpha on top, so it is
            // read whole and split by shifts. Rows may be padded, hence the stride.
            const auto *row = reinterpret_cast<const uint32_t *>(from + int64_t(y) * stride);
            for (int x = 0; x < width; x++, to += 4) { // the colours come premultiplied by alpha
                uint32_t pixel = row[x], a = pixel >> 24;
                // Without this test, the divisions below would be by zero.
                if (!a) continue;
                // Half of `a` is added to round: a stored 64 at alpha 128 gives (64 * 255 + 64) /
                // 128 = 128.
                to[0] = uint8_t(((pixel >> 16 & 255) * 255 + a / 2) / a);
                to[1] = uint8_t(((pixel >> 8 & 255) * 255 + a / 2) / a);
                to[2] = uint8_t(((pixel & 255) * 255 + a / 2) / a);
                to[3] = uint8_t(a);
            }
        }
        image = Image::create_from_data(width, height, false, Image::FORMAT_RGBA8, pixels);
    }
    cairo_surface_destroy(surface);
    return image;
}

Ref<Resource> read_svg(const String &path) {
    PackedByteArray bytes = FileAccess::get_file_as_bytes(path);
    if (bytes.is_empty()) return Ref<Resource>();
    RsvgHandle *drawing = rsvg_handle_new_from_data(bytes.ptr(), gsize(bytes.size()), nullptr);
    if (!drawing) return Ref<Resource>();

    Ref<Resource> result;
    double width = 0, height = 0;
    // Fails for a drawing whose width or height is relative, such as 100%. The size of its view
    // box is then used instead.
    if (!rsvg_handle_get_intrinsic_size_in_pixels(drawing, &width, &height)) {
        gboolean has_width, has_height, has_box;
        RsvgLength length;
        RsvgRectangle box{};
        rsvg_handle_get_intrinsic_dimensions(drawing, &has_width, &length, &has_height, &length, &has_box, &box);
        if (has_box) {
            width = box.width;
            height = box.height;
        }
    }
    // Limits the memory too: 2048 units become 4096 pixels each way, or 64 MB. A size below 1 is
    // refused.
    if (width >= 1 && height >= 1 && width <= LARGEST_ICON && height <= LARGEST_ICON) {
        Vector2i nominal(int(std::ceil(width)), int(std::ceil(height)));
        Ref<Image> image = draw_svg(drawing, nominal.x * 2, nominal.y * 2);
        if (image.is_valid()) result = Ref<Resource>(memnew(DrawnTexture(image, nominal)));
    }
    g_object_unref(drawing);
    return result;
}

Ref<Resource> read_picture(const String &path) {
    Ref<Image> image = Image::load_from_file(path);
    return image.is_valid() ? Ref<Resource>(ImageTexture::create_from_image(image)) : Ref<Resource>();
}

} // namespace

void register_picture_classes() {
    // A base class has to be registered before the classes derived from it, so Texture2D precedes
    // ImageTexture.
    GDREGISTER_CLASS(Image);
    GDREGISTER_CLASS(Texture2D);
    GDREGISTER_CLASS(ImageTexture);
    register_resource_format("svg", read_svg);
    for (const char *extension : {"png", "jpg", "jpeg", "webp"}) register_resource_format(extension, read_picture);
}

} // namespace engine
