/*
 * Stores clips as 16-bit PCM WAV or Ogg Vorbis and turns both back into float samples. The WAV
 * side builds the whole file in a string, out of little-endian numbers and blocks of id, size and
 * body. The Ogg side takes libvorbis from setup to clearing and gathers its pages in a string too,
 * so both end in the same file writer. Reading picks the decoder by the first four bytes and
 * returns nothing when a check fails.
 */
#include "files.h"

#include <vorbis/vorbisenc.h>
#include <vorbis/vorbisfile.h>

#include <cstdint>
#include <cstring>
#include <fstream>
#include <iterator>

namespace sounds {

namespace {

// Lowest byte first: 0x0102 in 2 bytes gives 02 01. Bits above the asked-for bytes are dropped,
// and negative samples rely on that.
void put(std::string &out, uint32_t value, int bytes) {
    for (int i = 0; i < bytes; i++) out += char(value >> (8 * i));
}

uint32_t get(const std::string &in, size_t at, int bytes) {
    uint32_t value = 0;
    // Without the cast to uint8_t a byte over 127 could be a negative char and fill the upper bits
    // with ones.
    for (int i = 0; i < bytes; i++) value |= uint32_t(uint8_t(in[at + size_t(i)])) << (8 * i);
    return value;
}

// No pad byte is added, so a body must have an even length, as the blocks made here do.
void put_block(std::string &out, const char *id, const std::string &body) {
    out += id;
    put(out, uint32_t(body.size()), 4);
    out += body;
}

bool write_file(const std::string &path, const std::string &bytes) {
    std::ofstream file(path, std::ios::binary);
    file.write(bytes.data(), std::streamsize(bytes.size()));
    // The flush pushes out what is still buffered, so a full disk counts as failure, just like a
    // path that could not be opened.
    return bool(file.flush());
}

// Makes 60 bytes: 36 of header and 24 for the loop. `length` must be at least 1, as the last frame
// is length - 1.
std::string loop_mark(size_t length) {
    std::string body;
    // no maker, no product, frame time in ns, middle C, nothing fancy, one loop, no extra data
    for (uint32_t field : {0u, 0u, 1000000000u / RATE, 60u, 0u, 0u, 0u, 1u, 0u}) put(body, field, 4);
    // loop 0: forward from the first to the last frame, for ever
    for (uint32_t field : {0u, 0u, 0u, uint32_t(length - 1), 0u, 0u}) put(body, field, 4);
    return body;
}

std::optional<Clip> read_wav(const std::string &bytes) {
    if (bytes.size() < 44 || bytes.compare(0, 4, "RIFF") != 0 || bytes.compare(8, 4, "WAVE") != 0) return {};
    Clip clip;
    uint32_t channels = 0;
    // Walks the blocks in file order. `fmt ` has to come before `data`, which needs the channel
    // count, and `smpl` after `data`, as it is compared with the frames read so far.
    for (size_t at = 12; at + 8 <= bytes.size();) {
        std::string id = bytes.substr(at, 4);
        size_t size = get(bytes, at + 4, 4), body = at + 8;
        // The size comes from the file itself; a block that claims to run past the end voids the
        // whole clip.
        if (body + size > bytes.size()) return {};
        if (id == "fmt ") {
            channels = get(bytes, body + 2, 2);
            if (get(bytes, body, 2) != 1 || get(bytes, body + 4, 4) != RATE || get(bytes, body + 14, 2) != 16)
                return {};
        } else if (id == "data" && (channels == 1 || channels == 2)) {
            // A last frame that is not complete is left out.
            for (size_t i = body; i + 2 * channels <= body + size; i += 2 * channels) {
                // The cast to int16_t brings the sign back: 0xFFFF becomes -1. Dividing by 32768
                // maps the lowest value to exactly -1 and the highest to just under 1.
                clip.left.push_back(float(int16_t(get(bytes, i, 2))) / 32768.0f);
                if (channels == 2) clip.right.push_back(float(int16_t(get(bytes, i + 2, 2))) / 32768.0f);
            }
        } else if (id == "smpl" && size >= 60) {
            // Counts as a loop only if there is a single one and it spans the whole clip: with
            // 1000 frames, from 0 to 999.
            clip.loop = get(bytes, body + 28, 4) == 1 && get(bytes, body + 44, 4) == 0 &&
                        get(bytes, body + 48, 4) + 1 == clip.left.size();
        }
        // Blocks start at even places, so an odd size is followed by one pad byte.
        at = body + size + (size & 1);
    }
    // Also catches a file without a `data` block or with more than two channels, since no sample
    // was stored.
    if (clip.left.empty()) return {};
    return clip;
}

std::optional<Clip> read_ogg(const std::string &path) {
    OggVorbis_File file;
    if (ov_fopen(path.c_str(), &file) != 0) return {};
    Clip clip;
    vorbis_info *info = ov_info(&file, -1);
    bool good = info && info->rate == RATE && info->channels <= 2;
    while (good) {
        float **channels = nullptr;
        long count = ov_read_float(&file, &channels, 4096, nullptr);
        if (count <= 0) {
            // 0 is the proper end; a negative count means damage, and then the frames already read
            // are thrown away too.
            good = count == 0;
            break;
        }
        clip.left.insert(clip.left.end(), channels[0], channels[0] + count);
        if (info->channels == 2) clip.right.insert(clip.right.end(), channels[1], channels[1] + count);
    }
    ov_clear(&file);
    clip.loop = true; // beds and music all loop
    if (!good || clip.left.empty()) return {};
    return clip;
}

} // namespace

bool write_wav(const std::string &path, const Clip &clip) {
    const uint32_t channels = clip.stereo() ? 2 : 1;
    std::string format, data, body = "WAVE", out;
    put(format, 1, 2); // plain PCM
    put(format, channels, 2);
    put(format, RATE, 4);
    put(format, RATE * 2 * channels, 4);
    put(format, 2 * channels, 2);
    put(format, 16, 2);
    auto sample = [&](float value) {
        // Clamped first, as a value over 1 would wrap round to the other sign. -1.0 becomes
        // -32767, whose low 16 bits are 0x8001.
        put(data, uint32_t(std::lround(std::min(1.0f, std::max(-1.0f, value)) * 32767.0f)), 2);
    };
    for (size_t i = 0; i < clip.left.size(); i++) {
        sample(clip.left[i]);
        if (clip.stereo()) sample(clip.right[i]);
    }
    put_block(body, "fmt ", format);
    put_block(body, "data", data);
    if (clip.loop) put_block(body, "smpl", loop_mark(clip.left.size()));
    put_block(out, "RIFF", body);
    return write_file(path, out);
}

bool write_ogg(const std::string &path, const Clip &clip, float quality) {
    vorbis_info info;
    vorbis_info_init(&info);
    const int channels = clip.stereo() ? 2 : 1;
    if (vorbis_encode_init_vbr(&info, channels, RATE, quality) != 0) return false;
    vorbis_comment comment;
    vorbis_comment_init(&comment);
    vorbis_dsp_state coder;
    vorbis_analysis_init(&coder, &info);
    vorbis_block block;
    vorbis_block_init(&coder, &block);
    ogg_stream_state stream;
    ogg_stream_init(&stream, 1); // a fixed number: the same sound, the same file

    std::string out;
    ogg_page page;
    auto take_page = [&] {
        out.append(reinterpret_cast<char *>(page.header), size_t(page.header_len));
        out.append(reinterpret_cast<char *>(page.body), size_t(page.body_len));
    };
    ogg_packet head, head_comment, head_code;
    vorbis_analysis_headerout(&coder, &comment, &head, &head_comment, &head_code);
    // The three headers come first. The flush after them closes their last page, because audio has
    // to start on a fresh one.
    for (ogg_packet *packet : {&head, &head_comment, &head_code}) ogg_stream_packetin(&stream, packet);
    while (ogg_stream_flush(&stream, &page)) take_page();

    // The `<=` grants one more round with nothing left, which ends the stream: 5000 frames go in
    // as 4096, 904 and 0.
    for (size_t at = 0; at <= clip.left.size();) {
        size_t count = std::min<size_t>(4096, clip.left.size() - at);
        if (count) {
            float **buffer = vorbis_analysis_buffer(&coder, int(count));
            std::memcpy(buffer[0], &clip.left[at], count * sizeof(float));
            if (channels == 2) std::memcpy(buffer[1], &clip.right[at], count * sizeof(float));
        }
        vorbis_analysis_wrote(&coder, int(count)); // 0 ends the stream
        // One write may complete no block or several, and a block may yield packets later, so each
        // stage is drained before more samples go in.
        while (vorbis_analysis_blockout(&coder, &block) == 1) {
            vorbis_analysis(&block, nullptr);
            vorbis_bitrate_addblock(&block);
            ogg_packet packet;
            while (vorbis_bitrate_flushpacket(&coder, &packet)) {
                ogg_stream_packetin(&stream, &packet);
                while (ogg_stream_pageout(&stream, &page)) take_page();
            }
        }
        if (!count) break;
        at += count;
    }
    while (ogg_stream_flush(&stream, &page)) take_page();

    ogg_stream_clear(&stream);
    vorbis_block_clear(&block);
    vorbis_dsp_clear(&coder);
    vorbis_comment_clear(&comment);
    // Cleared last, because the coder and its block refer to it.
    vorbis_info_clear(&info);
    return write_file(path, out);
}

std::optional<Clip> read_clip(const std::string &path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) return {};
    std::string bytes{std::istreambuf_iterator<char>(file), {}};
    // For Ogg the bytes serve just to tell the kind; the decoder opens the path again. An empty
    // file goes to the WAV reader, which turns it down as too short.
    return bytes.compare(0, 4, "OggS") == 0 ? read_ogg(path) : read_wav(bytes);
}

} // namespace sounds
