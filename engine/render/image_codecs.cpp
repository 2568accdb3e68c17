/*
 * Turns PNG, JPEG and WebP bytes into rows of 8-bit pixels, writes pixels as PNG or JPEG, and
 * shrinks pixels to half size. decode_picture tells the kind from the first bytes and passes them
 * on to the decoder for that kind. Each decoder compares the claimed size with the caller's limit
 * before it allocates the pixels, and fills in the DecodedPicture once the pixels are decoded. The
 * encoders return an empty array when the library reports an error. Calls share no state.
 */
#include <engine/render/image_codecs.h>

#include <jpeglib.h>
#include <png.h>
#include <webp/decode.h>
#include <zlib.h>

#include <csetjmp>
#include <cstdlib>
#include <vector>

namespace engine {

using namespace godot;

namespace {

constexpr uint8_t PNG_HEAD[] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1a, '\n'};

// The highest byte comes first: 00 00 01 02 gives 258. The casts are needed because a byte is
// promoted to a signed int, which 0x89 << 24 would overflow.
uint32_t big_endian(const uint8_t *p) {
    return uint32_t(p[0]) << 24 | uint32_t(p[1]) << 16 | uint32_t(p[2]) << 8 | p[3];
}

// The size is compared before the bytes are read, so a short or empty input falls through to
// PICTURE_ANY, which means here that no kind matched.
PictureKind kind_of(const uint8_t *p, size_t size) {
    if (size >= 8 && !std::memcmp(p, PNG_HEAD, 8)) return PICTURE_PNG;
    if (size >= 3 && p[0] == 0xFF && p[1] == 0xD8 && p[2] == 0xFF) return PICTURE_JPEG;
    if (size >= 12 && !std::memcmp(p, "RIFF", 4) && !std::memcmp(p + 8, "WEBP", 4)) return PICTURE_WEBP;
    return PICTURE_ANY;
}

// Whether all chunks up to the closing one are complete, with good checksums: the decoder itself doesn't check.
bool png_is_whole(const uint8_t *bytes, size_t size) {
    // Starts behind the 8 bytes of the signature. Besides its data, a chunk takes 12 bytes: 4 each
    // for length, type and checksum.
    for (size_t at = 8; at + 12 <= size;) {
        uint32_t length = big_endian(bytes + at);
        // The loop condition keeps the subtraction from wrapping below zero, and without a sum on
        // the left a length near 4 GB can't overflow. With 20 bytes left, the longest data is 8
        // bytes.
        if (length > size - at - 12) return false;
        // The checksum covers the type and the data but not the length field, hence the start at +
        // 4.
        if (uint32_t(crc32(0, bytes + at + 4, length + 4)) != big_endian(bytes + at + 8 + length)) return false;
        if (!std::memcmp(bytes + at + 4, "IEND", 4)) return true;
        at += 12 + length;
    }
    return false;
}

// Whether the file is complete up to its end marker: the decoder would fill up a truncated picture with grey.
bool jpeg_is_whole(const uint8_t *bytes, size_t size) {
    // Skips the start marker FF D8, which kind_of has already matched.
    size_t at = 2;
    bool in_scan = false;
    while (at + 1 < size) {
        if (bytes[at] != 0xFF) {
            if (!in_scan) return false;
            // Within compressed data a marker can only begin with FF, so everything up to the next
            // one is skipped.
            const void *next = std::memchr(bytes + at, 0xFF, size - at);
            if (!next) return false;
            at = size_t(static_cast<const uint8_t *>(next) - bytes);
            continue;
        }
        uint8_t marker = bytes[at + 1];
        if (marker == 0xFF) { // fill byte
            // Moves on by one byte only, because the second FF may itself begin a marker: in FF FF
            // D9, the end marker starts at the second byte.
            at++;
        } else if (marker == 0xD9) {
            return true;
        } else if (marker == 0 || (marker >= 0xD0 && marker <= 0xD7)) { // an escaped FF, or a restart marker
            if (!in_scan) return false;
            at += 2;
        } else {
            if (at + 4 > size) return false;
            // The length counts its own two bytes but not the marker, so 2 is the smallest valid
            // value, and a segment of length 16 takes 18 bytes.
            size_t length = size_t(bytes[at + 2]) << 8 | bytes[at + 3];
            if (length < 2 || length > size - at - 2) return false;
            // Only a scan header is followed by compressed data. After any other segment, such as
            // a table between two scans, the next marker must follow at once.
            in_scan = marker == 0xDA;
            at += 2 + length;
        }
    }
    return false;
}

// Rejects a picture that is too large, or larger than a file of this many bytes can contain: a tiny file can claim to
// hold a huge picture.
Error check_size(int64_t width, int64_t height, int64_t largest, size_t bytes) {
    // The product is taken in 64 bits. A file of 1000 bytes that claims 4096 x 4096 pixels gives
    // 16777216, an eighth of which is 2097152. That is more than 1000 * 1040, so the file counts
    // as corrupt.
    int64_t count = width * height;
    if (count <= 0) return ERR_FILE_CORRUPT;
    if (width > Image::MAX_WIDTH || height > Image::MAX_HEIGHT || count > largest) return ERR_OUT_OF_MEMORY;
    // Deflate packs 1032 to 1 at best, with up to 8 pixels a byte; a JPEG block of 64 pixels takes at least a bit.
    return count / 8 > int64_t(bytes) * 1040 ? ERR_FILE_CORRUPT : OK;
}

// Works in two steps: the first reads the header, the second decodes into our array, in the format
// chosen between them.
Error decode_png(const uint8_t *bytes, size_t size, int64_t largest, DecodedPicture &picture) {
    if (!png_is_whole(bytes, size)) return ERR_FILE_CORRUPT; // checked first: the decoder allocates what a chunk claims
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&png, bytes, size)) return ERR_FILE_CORRUPT;
    Error error = check_size(png.width, png.height, largest, size);
    if (error != OK) {
        // After the first step the png_image owns memory, which an early return has to free.
        // png_image_finish_read frees it by itself, even when it fails.
        png_image_free(&png);
        return error;
    }
    bool color = png.format & PNG_FORMAT_FLAG_COLOR, alpha = png.format & PNG_FORMAT_FLAG_ALPHA;
    // Drops flags such as those for a palette or 16 bits, so the output has 8 bits per channel in
    // one of the four layouts named below.
    png.format = color ? (alpha ? PNG_FORMAT_RGBA : PNG_FORMAT_RGB) : (alpha ? PNG_FORMAT_GA : PNG_FORMAT_GRAY);
    // Without this flag, a photo with 16 bits per channel would be read as linear light and turn pale.
    png.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;
    PackedByteArray pixels;
    // Has to follow the choice of format, from which the macro computes the size: 10 x 10 pixels
    // in RGBA take 400 bytes.
    pixels.resize(int64_t(PNG_IMAGE_SIZE(png)));
    if (!png_image_finish_read(&png, nullptr, pixels.ptrw(), 0, nullptr)) return ERR_FILE_CORRUPT;
    picture.width = int(png.width);
    picture.height = int(png.height);
    picture.format =
        color ? (alpha ? Image::FORMAT_RGBA8 : Image::FORMAT_RGB8) : (alpha ? Image::FORMAT_LA8 : Image::FORMAT_L8);
    picture.pixels = std::move(pixels);
    return OK;
}

// The library reports errors by a longjmp, so nothing with a destructor may be created after the setjmp.
struct JpegErrors : jpeg_error_mgr {
    jmp_buf way_out;

    // The default error_exit ends the process, so it is replaced after jpeg_std_error has filled
    // in the handlers.
    JpegErrors() {
        jpeg_std_error(this);
        error_exit = [](j_common_ptr jpeg) { std::longjmp(static_cast<JpegErrors *>(jpeg->err)->way_out, 1); };
        // Keeps the library's messages off the standard error output.
        output_message = [](j_common_ptr) {};
    }
};

Error decode_jpeg(const uint8_t *bytes, size_t size, int64_t largest, DecodedPicture &picture) {
    PackedByteArray pixels;
    JpegErrors errors;
    jpeg_decompress_struct jpeg{};
    jpeg_progress_mgr progress{};
    // Each scan in the file takes a pass over the whole picture, so a file with thousands of scans is an attack.
    progress.progress_monitor = [](j_common_ptr common) {
        constexpr int MOST_SCANS = 200;
        // Takes the same way out as the library's own errors, to the setjmp below.
        if (reinterpret_cast<j_decompress_ptr>(common)->input_scan_number > MOST_SCANS) common->err->error_exit(common);
    };
    jpeg.err = &errors;
    jpeg_create_decompress(&jpeg);
    // Gives 0 at first, and 1 when an error has jumped back here. Destroying the object also frees
    // what the library allocated from its pools.
    if (setjmp(errors.way_out)) {
        jpeg_destroy_decompress(&jpeg);
        return ERR_FILE_CORRUPT;
    }
    // Has to follow jpeg_create_decompress, which clears the struct except for a few fields such
    // as the error handler.
    jpeg.progress = &progress;
    jpeg_mem_src(&jpeg, bytes, static_cast<unsigned long>(size));
    jpeg_read_header(&jpeg, TRUE);
    Error error = check_size(jpeg.image_width, jpeg.image_height, largest, size);
    if (error == OK && !jpeg_is_whole(bytes, size)) error = ERR_FILE_CORRUPT;
    if (error != OK) {
        jpeg_destroy_decompress(&jpeg);
        return error;
    }
    bool printed = jpeg.num_components == 4; // cyan, magenta, yellow, black
    bool grey = jpeg.num_components == 1;
    // The library converts to RGB by itself, but not from four inks, so those rows are converted
    // in the loop below.
    jpeg.out_color_space = printed ? JCS_CMYK : grey ? JCS_GRAYSCALE : JCS_RGB;
    jpeg_start_decompress(&jpeg);
    int channels = grey ? 1 : 3;
    int64_t row = int64_t(jpeg.output_width) * channels;
    pixels.resize(row * jpeg.output_height);
    uint8_t *to = pixels.ptrw();
    // A CMYK row has 4 bytes per pixel where the result has 3, so rows are read into this buffer
    // first. It belongs to the library's pool and goes with the jpeg object.
    JSAMPARRAY line = jpeg.mem->alloc_sarray(reinterpret_cast<j_common_ptr>(&jpeg), JPOOL_IMAGE,
                                             jpeg.output_width * JDIMENSION(jpeg.output_components), 1);
    for (; jpeg.output_scanline < jpeg.output_height; to += row) {
        jpeg_read_scanlines(&jpeg, line, 1);
        if (!printed) {
            std::memcpy(to, line[0], size_t(row));
            continue;
        }
        for (int64_t i = 0; i < row; i++) { // programs store the CMYK values of a JPEG inverted: 255 means no ink
            // Byte 7 of a row is the green of pixel 2, whose inks start at byte 8. An ink value of
            // 200 with a black value of 128 gives 200 * 128 / 255 = 100.
            const uint8_t *inks = line[0] + i / 3 * 4;
            to[i] = uint8_t(inks[i % 3] * inks[3] / 255);
        }
    }
    picture.width = int(jpeg.output_width);
    picture.height = int(jpeg.output_height);
    picture.format = grey ? Image::FORMAT_L8 : Image::FORMAT_RGB8;
    picture.pixels = std::move(pixels);
    jpeg_finish_decompress(&jpeg);
    jpeg_destroy_decompress(&jpeg);
    return OK;
}

Error decode_webp(const uint8_t *bytes, size_t size, int64_t largest, DecodedPicture &picture) {
    WebPBitstreamFeatures features;
    // Reads only the header. The decoding calls below handle a single still picture, so animations
    // are refused.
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

} // namespace

// With PICTURE_ANY the bytes alone decide. Any other `kind` has to match them, so a JPEG announced
// as a PNG is refused.
Error decode_picture(const uint8_t *bytes, size_t size, PictureKind kind, int64_t largest, DecodedPicture &picture) {
    PictureKind real = kind_of(bytes, size);
    if (real == PICTURE_ANY || (kind != PICTURE_ANY && kind != real)) return ERR_FILE_UNRECOGNIZED;
    return real == PICTURE_PNG    ? decode_png(bytes, size, largest, picture)
           : real == PICTURE_JPEG ? decode_jpeg(bytes, size, largest, picture)
                                  : decode_webp(bytes, size, largest, picture);
}

PackedByteArray encode_png(const uint8_t *pixels, int width, int height, Image::Format format) {
    // The table ends at RGBA8, so `format` has to be one of the six formats from L8 to RGBA8.
    constexpr png_uint_32 formats[] = {PNG_FORMAT_GRAY, PNG_FORMAT_GA,  PNG_FORMAT_RGB,
                                       PNG_FORMAT_RGB,  PNG_FORMAT_RGB, PNG_FORMAT_RGBA}; // by Image::Format
    std::vector<uint8_t> widened;
    if (format == Image::FORMAT_R8 || format == Image::FORMAT_RG8) { // PNG has no format for these
        int channels = Image::get_format_pixel_size(format);
        // New elements are zero, so the missing channels are black: the RG pixel 10, 20 becomes
        // 10, 20, 0.
        widened.resize(size_t(width) * size_t(height) * 3);
        for (size_t i = 0; i < size_t(width) * size_t(height); i++)
            std::copy_n(pixels + i * size_t(channels), channels, &widened[i * 3]);
        pixels = widened.data();
    }
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = png_uint_32(width);
    png.height = png_uint_32(height);
    png.format = formats[format];
    // An upper bound for the file. The write call takes `size` as the room there is and returns
    // the length used, to which the array is then cut.
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(png);
    PackedByteArray file;
    file.resize(int64_t(size));
    if (!png_image_write_to_memory(&png, file.ptrw(), &size, 0, pixels, 0, nullptr)) return {};
    file.resize(int64_t(size));
    return file;
}

PackedByteArray encode_jpeg(const uint8_t *pixels, int width, int height, Image::Format format, int percent) {
    PackedByteArray file;
    JpegErrors errors;
    jpeg_compress_struct jpeg{};
    unsigned char *written = nullptr;
    unsigned long size = 0;
    jpeg.err = &errors;
    jpeg_create_compress(&jpeg);
    if (setjmp(errors.way_out)) {
        jpeg_destroy_compress(&jpeg);
        std::free(written);
        return PackedByteArray();
    }
    // The library allocates the output with malloc and enlarges it as needed. `written` and `size`
    // describe the whole file only after jpeg_finish_compress.
    jpeg_mem_dest(&jpeg, &written, &size);
    jpeg.image_width = JDIMENSION(width);
    jpeg.image_height = JDIMENSION(height);
    jpeg.input_components = Image::get_format_pixel_size(format);
    jpeg.in_color_space = format == Image::FORMAT_L8 ? JCS_GRAYSCALE : JCS_RGB;
    // Reads in_color_space, so that has to be set before, and resets the quality, so that has to
    // be set after.
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, percent, TRUE);
    // Fits the Huffman tables to this picture, which makes a smaller file for an extra pass over
    // the data.
    jpeg.optimize_coding = TRUE;
    jpeg_start_compress(&jpeg, TRUE);
    while (jpeg.next_scanline < jpeg.image_height) {
        auto *row =
            const_cast<uint8_t *>(pixels) + size_t(jpeg.next_scanline) * size_t(width) * size_t(jpeg.input_components);
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    file.resize(int64_t(size));
    std::memcpy(file.ptrw(), written, size);
    std::free(written);
    return file;
}

void halve_picture(const uint8_t *pixels, int width, int height, int channels, bool alpha, uint8_t *half) {
    // With a single column, the right-hand neighbour is the pixel itself, so nothing past the row
    // is read. `below` does the same for a single row.
    int right = width > 1 ? channels : 0;
    size_t row = size_t(width) * size_t(channels), below = height > 1 ? row : 0;
    int colors = alpha ? channels - 1 : channels;
    for (int y = 0; y < std::max(height / 2, 1); y++) {
        // Computed afresh for each pair of rows. An odd last row or column is left out: a width of
        // 5 gives 2.
        const uint8_t *p = pixels + size_t(y) * 2 * row;
        for (int x = 0; x < std::max(width / 2, 1); x++, p += channels * 2, half += channels) {
            const uint8_t *q[4] = {p, p + right, p + below, p + below + right};
            int weight = 0;
            if (alpha) {
                weight = q[0][colors] + q[1][colors] + q[2][colors] + q[3][colors];
                half[colors] = uint8_t((weight + 2) / 4);
            }
            for (int c = 0; c < colors; c++) {
                // One pixel of red 200 and alpha 255 among three transparent ones gives (200 * 255
                // + 127) / 255 = 200, so the hidden colours of transparent pixels don't show. If
                // all four are transparent, the plain average avoids a division by zero.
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
