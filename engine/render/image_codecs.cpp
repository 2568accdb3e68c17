#include <engine/render/image_codecs.h>

#include <webp/decode.h>
#include <zlib.h>

#include <cstdlib>
#include <vector>

namespace {

// A tiny file may unpack to gigabytes. No single piece of memory may be larger than the picture can need.
thread_local size_t largest_piece = 0;

void *take(size_t size) { return size <= largest_piece ? std::malloc(size) : nullptr; }
void *take_again(void *old, size_t size) { return size <= largest_piece ? std::realloc(old, size) : nullptr; }

} // namespace

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#pragma GCC diagnostic ignored "-Wunused-but-set-variable"
#pragma GCC diagnostic ignored "-Wsign-compare"
#pragma GCC diagnostic ignored "-Wimplicit-fallthrough"
#define STB_IMAGE_STATIC
#define STB_IMAGE_IMPLEMENTATION
#define STBI_ONLY_PNG
#define STBI_ONLY_JPEG
#define STBI_NO_STDIO
#define STBI_NO_LINEAR
#define STBI_NO_HDR
#define STBI_MAX_DIMENSIONS 16384
#define STBI_MALLOC(size) take(size)
#define STBI_REALLOC(old, size) take_again(old, size)
#define STBI_FREE(old) std::free(old)
#include <stb/stb_image.h>
#define STB_IMAGE_WRITE_STATIC
#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STBI_WRITE_NO_STDIO
#include <stb/stb_image_write.h>
#pragma GCC diagnostic pop

namespace engine {

using namespace godot;

namespace {

constexpr uint8_t PNG_HEAD[] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1a, '\n'};

uint32_t big_endian(const uint8_t *p) {
    return uint32_t(p[0]) << 24 | uint32_t(p[1]) << 16 | uint32_t(p[2]) << 8 | p[3];
}

PictureKind kind_of(const uint8_t *p, size_t size) {
    if (size >= 8 && !std::memcmp(p, PNG_HEAD, 8)) return PICTURE_PNG;
    if (size >= 3 && p[0] == 0xFF && p[1] == 0xD8 && p[2] == 0xFF) return PICTURE_JPEG;
    if (size >= 12 && !std::memcmp(p, "RIFF", 4) && !std::memcmp(p + 8, "WEBP", 4)) return PICTURE_WEBP;
    return PICTURE_ANY;
}

// All chunks whole, with good checksums, up to the closing one: the decoder itself doesn't look.
bool png_is_whole(const uint8_t *bytes, size_t size) {
    for (size_t at = 8; size - at >= 12;) {
        uint32_t length = big_endian(bytes + at);
        if (length > size - at - 12) return false;
        if (uint32_t(crc32(0, bytes + at + 4, length + 4)) != big_endian(bytes + at + 8 + length)) return false;
        if (!std::memcmp(bytes + at + 4, "IEND", 4)) return true;
        at += 12 + length;
    }
    return false;
}

// Marker by marker from the start to the closing one. The decoder would fill up a cut picture with grey.
bool jpeg_is_whole(const uint8_t *bytes, size_t size) {
    size_t at = 2;
    bool in_scan = false;
    while (at + 1 < size) {
        if (bytes[at] != 0xFF) {
            if (!in_scan) return false;
            const void *next = std::memchr(bytes + at, 0xFF, size - at);
            if (!next) return false;
            at = size_t(static_cast<const uint8_t *>(next) - bytes);
            continue;
        }
        uint8_t marker = bytes[at + 1];
        if (marker == 0xFF) { // filling
            at++;
        } else if (marker == 0xD9) {
            return true;
        } else if (marker == 0 || (marker >= 0xD0 && marker <= 0xD7)) { // a plain FF, or a restart
            if (!in_scan) return false;
            at += 2;
        } else {
            if (at + 4 > size) return false;
            size_t length = size_t(bytes[at + 2]) << 8 | bytes[at + 3];
            if (length < 2 || length > size - at - 2) return false;
            in_scan = marker == 0xDA;
            at += 2 + length;
        }
    }
    return false;
}

Error decode_with_stb(const uint8_t *bytes, size_t size, PictureKind kind, int64_t largest, DecodedPicture &picture) {
    if (size > INT32_MAX) return ERR_OUT_OF_MEMORY;
    largest_piece = 64 * 1024; // the header needs no more
    int width, height, channels;
    if (!stbi_info_from_memory(bytes, int(size), &width, &height, &channels)) return ERR_FILE_CORRUPT;
    int64_t count = int64_t(width) * height;
    if (count <= 0 || width > Image::MAX_WIDTH || height > Image::MAX_HEIGHT || count > largest)
        return ERR_OUT_OF_MEMORY;
    // So few bytes can't hold so many pixels: deflate packs 1032 to 1 at best, a JPEG block of 64 takes a bit.
    if (count / 8 > int64_t(size) * 1040) return ERR_FILE_CORRUPT;
    if (kind == PICTURE_PNG ? !png_is_whole(bytes, size) : !jpeg_is_whole(bytes, size)) return ERR_FILE_CORRUPT;

    // The largest pieces: the unpacked rows of a 16-bit PNG with their filter bytes, the coefficients of a JPEG.
    largest_piece = std::max(size_t(width + 16) * size_t(height + 16) * 8 + size_t(height) * 8 + 64 * 1024, size);
    int got;
    uint8_t *pixels = stbi_load_from_memory(bytes, int(size), &width, &height, &got, 0);
    if (!pixels) return ERR_FILE_CORRUPT;
    constexpr Image::Format formats[] = {Image::FORMAT_L8, Image::FORMAT_LA8, Image::FORMAT_RGB8, Image::FORMAT_RGBA8};
    picture.width = width;
    picture.height = height;
    picture.format = formats[got - 1];
    picture.pixels.resize(int64_t(width) * height * got);
    std::memcpy(picture.pixels.ptrw(), pixels, size_t(picture.pixels.size()));
    std::free(pixels);
    return OK;
}

Error decode_webp(const uint8_t *bytes, size_t size, int64_t largest, DecodedPicture &picture) {
    WebPBitstreamFeatures features;
    if (WebPGetFeatures(bytes, size, &features) != VP8_STATUS_OK || features.has_animation) return ERR_FILE_CORRUPT;
    if (int64_t(features.width) * features.height > largest) return ERR_OUT_OF_MEMORY;
    bool alpha = features.has_alpha;
    PackedByteArray pixels;
    int stride = features.width * (alpha ? 4 : 3);
    pixels.resize(int64_t(stride) * features.height);
    auto decode = alpha ? WebPDecodeRGBAInto : WebPDecodeRGBInto;
    if (!decode(bytes, size, pixels.ptrw(), size_t(pixels.size()), stride)) return ERR_FILE_CORRUPT;
    picture.width = features.width;
    picture.height = features.height;
    picture.format = alpha ? Image::FORMAT_RGBA8 : Image::FORMAT_RGB8;
    picture.pixels = std::move(pixels);
    return OK;
}

void add_chunk(PackedByteArray &file, const char *type, const uint8_t *data, size_t size) {
    int64_t at = file.size();
    file.resize(at + 12 + int64_t(size));
    uint8_t *p = file.ptrw() + at;
    auto put = [](uint8_t *to, uint32_t value) {
        for (int i = 0; i < 4; i++) to[i] = uint8_t(value >> (24 - 8 * i));
    };
    put(p, uint32_t(size));
    std::memcpy(p + 4, type, 4);
    if (size) std::memcpy(p + 8, data, size);
    put(p + 8 + size, uint32_t(crc32(0, p + 4, uInt(size) + 4)));
}

int paeth(int left, int up, int corner) {
    int p = left + up - corner;
    int by_left = std::abs(p - left), by_up = std::abs(p - up), by_corner = std::abs(p - corner);
    return by_left <= by_up && by_left <= by_corner ? left : by_up <= by_corner ? up : corner;
}

} // namespace

Error decode_picture(const uint8_t *bytes, size_t size, PictureKind kind, int64_t largest, DecodedPicture &picture) {
    PictureKind real = kind_of(bytes, size);
    if (real == PICTURE_ANY || (kind != PICTURE_ANY && kind != real)) return ERR_FILE_UNRECOGNIZED;
    return real == PICTURE_WEBP ? decode_webp(bytes, size, largest, picture)
                                : decode_with_stb(bytes, size, real, largest, picture);
}

PackedByteArray encode_png(const uint8_t *pixels, int width, int height, Image::Format format) {
    constexpr uint8_t color_types[] = {0, 4, 2, 2, 2, 6}; // by Image::Format
    std::vector<uint8_t> widened;
    int channels = Image::get_format_pixel_size(format);
    if (format == Image::FORMAT_R8 || format == Image::FORMAT_RG8) { // PNG has no red without blue
        widened.resize(size_t(width) * size_t(height) * 3);
        for (size_t i = 0; i < size_t(width) * size_t(height); i++)
            std::copy_n(pixels + i * size_t(channels), channels, &widened[i * 3]);
        pixels = widened.data();
        channels = 3;
    }

    // Each row by the filter that leaves the smallest numbers.
    size_t row = size_t(width) * size_t(channels);
    std::vector<uint8_t> filtered((row + 1) * size_t(height)), attempt(row), blank(row);
    const uint8_t *above = blank.data();
    for (int y = 0; y < height; y++) {
        const uint8_t *line = pixels + size_t(y) * row;
        uint8_t *best = &filtered[size_t(y) * (row + 1)];
        int64_t smallest = INT64_MAX;
        for (int filter = 0; filter < 5; filter++) {
            int64_t sum = 0;
            for (size_t i = 0; i < row; i++) {
                int left = i >= size_t(channels) ? line[i - size_t(channels)] : 0, up = above[i];
                int corner = i >= size_t(channels) ? above[i - size_t(channels)] : 0;
                int guess = filter == 0   ? 0
                            : filter == 1 ? left
                            : filter == 2 ? up
                            : filter == 3 ? (left + up) / 2
                                          : paeth(left, up, corner);
                attempt[i] = uint8_t(line[i] - guess);
                sum += std::abs(int(int8_t(attempt[i])));
            }
            if (sum >= smallest) continue;
            smallest = sum;
            best[0] = uint8_t(filter);
            std::memcpy(best + 1, attempt.data(), row);
        }
        above = line;
    }

    uLongf packed_size = compressBound(uLong(filtered.size()));
    std::vector<uint8_t> packed(packed_size);
    if (compress2(packed.data(), &packed_size, filtered.data(), uLong(filtered.size()), 7) != Z_OK) return {};

    PackedByteArray file;
    file.resize(8);
    std::memcpy(file.ptrw(), PNG_HEAD, 8);
    uint8_t head[13] = {};
    for (int i = 0; i < 4; i++) {
        head[i] = uint8_t(width >> (24 - 8 * i));
        head[4 + i] = uint8_t(height >> (24 - 8 * i));
    }
    head[8] = 8;
    head[9] = color_types[format];
    add_chunk(file, "IHDR", head, sizeof head);
    add_chunk(file, "IDAT", packed.data(), packed_size);
    add_chunk(file, "IEND", nullptr, 0);
    return file;
}

PackedByteArray encode_jpeg(const uint8_t *pixels, int width, int height, Image::Format format, int percent) {
    std::vector<uint8_t> file;
    auto write = [](void *to, void *data, int size) {
        auto *bytes = static_cast<uint8_t *>(data);
        static_cast<std::vector<uint8_t> *>(to)->insert(static_cast<std::vector<uint8_t> *>(to)->end(), bytes,
                                                        bytes + size);
    };
    if (!stbi_write_jpg_to_func(write, &file, width, height, Image::get_format_pixel_size(format), pixels, percent))
        return {};
    PackedByteArray result;
    result.resize(int64_t(file.size()));
    std::memcpy(result.ptrw(), file.data(), file.size());
    return result;
}

void halve_picture(const uint8_t *pixels, int width, int height, int channels, bool alpha, uint8_t *half) {
    int right = width > 1 ? channels : 0;
    size_t row = size_t(width) * size_t(channels), below = height > 1 ? row : 0;
    int colors = alpha ? channels - 1 : channels;
    for (int y = 0; y < std::max(height / 2, 1); y++) {
        const uint8_t *p = pixels + size_t(y) * 2 * row;
        for (int x = 0; x < std::max(width / 2, 1); x++, p += channels * 2, half += channels) {
            const uint8_t *q[4] = {p, p + right, p + below, p + below + right};
            int weight = 0;
            if (alpha) {
                weight = q[0][colors] + q[1][colors] + q[2][colors] + q[3][colors];
                half[colors] = uint8_t((weight + 2) / 4);
            }
            for (int c = 0; c < colors; c++) {
                if (weight) {
                    int sum = 0;
                    for (const uint8_t *corner : q) sum += corner[c] * corner[colors];
                    half[c] = uint8_t((sum + weight / 2) / weight);
                } else {
                    half[c] = uint8_t((q[0][c] + q[1][c] + q[2][c] + q[3][c] + 2) / 4);
                }
            }
        }
    }
}

} // namespace engine
