/*
 * Copies an image into an OpenGL texture together with a full chain of mipmaps computed on the
 * CPU. upload_picture() picks a row of FORMATS, binds the texture and passes the pixels on: to
 * send_blank() if they are zero throughout, otherwise to send_all_sizes(), which halves the
 * picture down to 1 x 1 and, where there is transparency, has clean_edges() repair the colours
 * before the driver gets the levels. The caller's texture binding is restored at the end.
 */
#include <engine/render/texture_upload.h>

#include <engine/render/gl_context.h>
#include <engine/render/image_codecs.h>

#include <epoxy/gl.h>

#include <vector>

namespace engine {

using namespace godot;

namespace {

struct UploadFormat {
    GLint stored;
    GLenum given;
    GLint swizzle[4];
};

// Indexed by the image's format number, so the rows must stay in the order of Image::Format, and
// an image must have one of these six formats.
constexpr UploadFormat FORMATS[] = {
    {GL_R8, GL_RED, {GL_RED, GL_RED, GL_RED, GL_ONE}},      // L8 shows as grey
    {GL_RG8, GL_RG, {GL_RED, GL_RED, GL_RED, GL_GREEN}},    // LA8
    {GL_R8, GL_RED, {GL_RED, GL_ZERO, GL_ZERO, GL_ONE}},    // R8
    {GL_RG8, GL_RG, {GL_RED, GL_GREEN, GL_ZERO, GL_ONE}},   // RG8
    {GL_RGB8, GL_RGB, {GL_RED, GL_GREEN, GL_BLUE, GL_ONE}}, // RGB8
    {GL_RGBA8, GL_RGBA, {GL_RED, GL_GREEN, GL_BLUE, GL_ALPHA}},
};

// Partly transparent pixels count too, as anything below 255 does. Alpha must be the last channel.
bool has_clear_pixels(const uint8_t *pixels, int64_t count, int channels) {
    for (int64_t i = 0; i < count; i++)
        if (pixels[i * channels + channels - 1] < 255) return true;
    return false;
}

struct Level {
    int width, height;
    std::vector<uint8_t> pixels;
};

// Gives invisible pixels the colour of their surroundings, at all mipmap levels. Otherwise their colour, mostly black,
// would creep into every soft edge.
void clean_edges(std::vector<Level> &levels, int channels) {
    // Goes from the second smallest level to the full size, so that the smaller level has already
    // been filled in when its colours are taken. With three levels, i is 1 and then 0.
    for (size_t i = levels.size() - 1; i-- > 0;) {
        Level &level = levels[i];
        const Level &smaller = levels[i + 1];
        uint8_t *p = level.pixels.data();
        for (int y = 0; y < level.height; y++) {
            // Halving rounds down, hence the limit: a height of 5 becomes 2, and y = 4 would
            // otherwise ask for row 2 when the last one is 1.
            const uint8_t *row = smaller.pixels.data() +
                                 size_t(std::min(y / 2, smaller.height - 1)) * size_t(smaller.width) * size_t(channels);
            for (int x = 0; x < level.width; x++, p += channels)
                if (!p[channels - 1])
                    std::memcpy(p, row + size_t(std::min(x / 2, smaller.width - 1)) * size_t(channels),
                                size_t(channels) - 1);
        }
    }
}

// Also computes the mipmaps. The driver could do that, too, but would first compile shaders for it, which takes longer.
void send_all_sizes(const uint8_t *pixels, int width, int height, int channels, bool clean,
                    const UploadFormat &format) {
    std::vector<Level> levels{{width, height, {}}};
    if (clean) levels[0].pixels.assign(pixels, pixels + size_t(width) * size_t(height) * size_t(channels));
    const uint8_t *larger = pixels;
    while (levels.back().width > 1 || levels.back().height > 1) {
        const Level &last = levels.back();
        Level next{std::max(last.width / 2, 1), std::max(last.height / 2, 1), {}};
        next.pixels.resize(size_t(next.width) * size_t(next.height) * size_t(channels));
        halve_picture(larger, last.width, last.height, channels, clean, next.pixels.data());
        // Stays valid when the level moves into the list and when the list grows, because moving a
        // vector hands over its buffer.
        larger = next.pixels.data();
        levels.push_back(std::move(next));
    }
    if (clean) clean_edges(levels, channels);
    for (size_t i = 0; i < levels.size(); i++)
        glTexImage2D(GL_TEXTURE_2D, GLint(i), format.stored, levels[i].width, levels[i].height, 0, format.given,
                     GL_UNSIGNED_BYTE, levels[i].pixels.empty() ? pixels : levels[i].pixels.data());
}

// Blank pictures are common: a panel uploads dozens at once, as placeholders for those that are still to be drawn.
bool is_blank(const PackedByteArray &data) {
    return data[0] == 0 && std::memcmp(data.ptr(), data.ptr() + 1, size_t(data.size() - 1)) == 0;
}

// One zeroed buffer serves each level, since none needs more bytes than the first. A 5 x 3 picture
// gives 5 x 3, 2 x 1 and 1 x 1, as in send_all_sizes().
void send_blank(const uint8_t *zeros, int width, int height, const UploadFormat &format) {
    for (int i = 0; std::max(width, height) >> i; i++)
        glTexImage2D(GL_TEXTURE_2D, i, format.stored, std::max(width >> i, 1), std::max(height >> i, 1), 0,
                     format.given, GL_UNSIGNED_BYTE, zeros);
}

} // namespace

uint32_t upload_picture(const Image &image, uint32_t texture) {
    const UploadFormat &format = FORMATS[image.get_format()];
    bool fresh = !texture;
    if (fresh) glGenTextures(1, &texture);
    GLint bound = 0;
    glGetIntegerv(GL_TEXTURE_BINDING_2D, &bound);
    glBindTexture(GL_TEXTURE_2D, texture);
    if (fresh) {
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    }
    // Set on reuse too, because the new image may have another format than the last.
    glTexParameteriv(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_RGBA, format.swizzle);
    // Rows come without padding: 5 RGB pixels take 15 bytes, where the default alignment of 4
    // would expect 16.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);

    PackedByteArray data = image.get_data();
    int width = image.get_width(), height = image.get_height();
    int channels = Image::get_format_pixel_size(image.get_format());
    bool alpha = image.get_format() == Image::FORMAT_RGBA8 || image.get_format() == Image::FORMAT_LA8;
    bool clean = alpha && has_clear_pixels(data.ptr(), int64_t(width) * height, channels);
    if (is_blank(data))
        send_blank(data.ptr(), width, height, format);
    else
        send_all_sizes(data.ptr(), width, height, channels, clean, format);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    glBindTexture(GL_TEXTURE_2D, GLuint(bound));
    return texture;
}

void delete_texture(uint32_t texture) {
    if (texture && has_context()) glDeleteTextures(1, &texture);
}

} // namespace engine
