#pragma once

#include <godot_cpp/classes/image.hpp>

// Picture files. The bytes may come from anybody, so sizes are checked before memory is allocated.

namespace engine {

enum PictureKind { PICTURE_ANY, PICTURE_PNG, PICTURE_JPEG, PICTURE_WEBP };

constexpr int64_t LARGEST_SENT_PICTURE = 4096 * 4096;      // pixels; what team-mates send is 1500 x 1500 at most
constexpr int64_t LARGEST_OWN_PICTURE = 128 * 1024 * 1024; // pixels; for the player's own photos

struct DecodedPicture {
    int width = 0, height = 0;
    godot::Image::Format format = godot::Image::FORMAT_RGBA8;
    godot::PackedByteArray pixels;
};

godot::Error decode_picture(const uint8_t *bytes, size_t size, PictureKind kind, int64_t largest,
                            DecodedPicture &picture);
godot::PackedByteArray encode_png(const uint8_t *pixels, int width, int height, godot::Image::Format format);
// `format` must be L8 or RGB8.
godot::PackedByteArray encode_jpeg(const uint8_t *pixels, int width, int height, godot::Image::Format format,
                                   int percent);

// Averages blocks of 2 x 2 into `half`, which has half the size (at least 1 x 1). With `alpha`, the last channel is
// alpha, and the colours are weighted by it.
void halve_picture(const uint8_t *pixels, int width, int height, int channels, bool alpha, uint8_t *half);

} // namespace engine
