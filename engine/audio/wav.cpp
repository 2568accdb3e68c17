#include "engine/audio/wav.h"

#include <algorithm>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace engine {

namespace {

constexpr int FRACTIONS = 1, FLOATS = 3, EXTENDED = 0xFFFE; // format codes

// All numbers in the file are little-endian, as are the machines that the game runs on.
template <typename T> T number(const uint8_t *at) {
    T value;
    std::memcpy(&value, at, sizeof value);
    return value;
}

struct Chunk {
    const uint8_t *data = nullptr;
    size_t size = 0;
};

struct Format {
    int kind = 0, channels = 0, bits = 0;
    uint32_t rate = 0;
};

bool read_format(const Chunk &chunk, Format &format) {
    if (chunk.size < 16) return false;
    format.kind = number<uint16_t>(chunk.data);
    format.channels = number<uint16_t>(chunk.data + 2);
    format.rate = number<uint32_t>(chunk.data + 4);
    format.bits = number<uint16_t>(chunk.data + 14);
    if (format.kind == EXTENDED) {
        if (chunk.size < 26) return false;
        format.kind = number<uint16_t>(chunk.data + 24);
    }
    const int bits = format.bits;
    const bool known = format.kind == FRACTIONS ? bits == 8 || bits == 16 || bits == 24 || bits == 32
                                                : format.kind == FLOATS && (bits == 32 || bits == 64);
    return known && (format.channels == 1 || format.channels == 2) && format.rate >= 1000 && format.rate <= 768000;
}

void read_samples(const uint8_t *from, size_t count, const Format &format, WavSound &sound) {
    if (format.kind == FRACTIONS && format.bits <= 16) {
        sound.narrow.resize(count);
        if (format.bits == 16) {
            std::memcpy(sound.narrow.data(), from, count * 2);
        } else {
            for (size_t i = 0; i < count; i++) sound.narrow[i] = int16_t((from[i] - 128) * 256);
        }
        return;
    }
    sound.wide.resize(count);
    for (size_t i = 0; i < count; i++) {
        float sample = 0;
        if (format.kind == FLOATS) {
            sample = format.bits == 32 ? number<float>(from + i * 4) : float(number<double>(from + i * 8));
        } else if (format.bits == 24) {
            const uint8_t *at = from + i * 3;
            sample =
                float(int32_t(uint32_t(at[0]) << 8 | uint32_t(at[1]) << 16 | uint32_t(at[2]) << 24)) / 2147483648.f;
        } else {
            sample = float(number<int32_t>(from + i * 4)) / 2147483648.f;
        }
        sound.wide[i] = clean_sample(sample);
    }
}

// Reads the first loop from the "smpl" chunk, if it plays forward. The chunk stores the last frame inside the loop, not
// the one after it.
void read_loop(const Chunk &chunk, WavSound &sound) {
    if (chunk.size < 36 + 24 || number<uint32_t>(chunk.data + 28) == 0) return;
    const uint8_t *loop = chunk.data + 36;
    const int64_t begin = number<uint32_t>(loop + 8), last = number<uint32_t>(loop + 12);
    if (number<uint32_t>(loop + 4) != 0 || begin > last || last >= sound.frames) return;
    sound.loops = true;
    sound.loop_begin = begin;
    sound.loop_end = last + 1;
}

class WavSource final : public Source {
    std::shared_ptr<const WavSound> sound;
    int64_t at;
    Loop loop;

    void copy(float *left, float *right, int64_t count) const {
        const int64_t first = at * channels;
        auto spread = [&](const auto *from, float scale) {
            if (channels == 1) {
                for (int64_t i = 0; i < count; i++) left[i] = float(from[i]) * scale;
            } else {
                for (int64_t i = 0; i < count; i++) {
                    left[i] = float(from[2 * i]) * scale;
                    right[i] = float(from[2 * i + 1]) * scale;
                }
            }
        };
        if (sound->narrow.empty())
            spread(sound->wide.data() + first, 1);
        else
            spread(sound->narrow.data() + first, 1 / 32768.f);
    }

public:
    WavSource(std::shared_ptr<const WavSound> sound, double rate, int64_t from, Loop loop)
        : Source(sound->channels, rate), sound(std::move(sound)), at(from), loop(loop) {}

    int read(float *left, float *right, int count) override {
        int done = 0;
        while (done < count) {
            const int64_t end = loop.end > 0 ? loop.end : sound->frames;
            const int64_t part = std::min<int64_t>(count - done, end - at);
            if (part > 0) {
                copy(left + done, right + done, part);
                at += part;
                done += int(part);
            } else if (loop.end > 0) {
                at = loop.begin;
            } else {
                break;
            }
        }
        return done;
    }
};

} // namespace

std::shared_ptr<const WavSound> read_wav(const uint8_t *bytes, size_t size, bool with_samples) {
    if (size < 12 || std::memcmp(bytes, "RIFF", 4) != 0 || std::memcmp(bytes + 8, "WAVE", 4) != 0) return nullptr;
    Chunk format_chunk, data, marks;
    for (size_t at = 12; size - at >= 8;) {
        const uint8_t *name = bytes + at;
        const size_t length = number<uint32_t>(bytes + at + 4);
        at += 8;
        if (length > size - at) return nullptr; // truncated
        const Chunk chunk{bytes + at, length};
        if (std::memcmp(name, "fmt ", 4) == 0) format_chunk = chunk;
        if (std::memcmp(name, "data", 4) == 0 && !data.data) data = chunk;
        if (std::memcmp(name, "smpl", 4) == 0) marks = chunk;
        at += std::min(length + (length & 1), size - at);
    }
    Format format;
    if (!data.data || !read_format(format_chunk, format)) return nullptr;
    auto sound = std::make_shared<WavSound>();
    sound->channels = format.channels;
    sound->rate = int(format.rate);
    sound->frames = int64_t(data.size / size_t(format.channels * format.bits / 8));
    if (sound->frames == 0) return nullptr;
    if (with_samples) read_samples(data.data, size_t(sound->frames * format.channels), format, *sound);
    read_loop(marks, *sound);
    return sound;
}

// The file is mapped, not read: only the pages that are needed get loaded.
static std::shared_ptr<const WavSound> read_wav_file(const std::string &path, bool with_samples) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return nullptr;
    struct stat info{};
    const size_t size = fstat(file, &info) == 0 ? size_t(info.st_size) : 0;
    void *bytes = size ? mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0) : MAP_FAILED;
    std::shared_ptr<const WavSound> sound;
    if (bytes != MAP_FAILED) {
        sound = read_wav(static_cast<const uint8_t *>(bytes), size, with_samples);
        munmap(bytes, size);
    }
    if (!with_samples) posix_fadvise(file, 0, 0, POSIX_FADV_WILLNEED); // so that playing won't wait for the disk
    close(file);
    return sound;
}

std::shared_ptr<WavFile> open_wav(const std::string &path) {
    auto sound = read_wav_file(path, false);
    return sound ? std::make_shared<WavFile>(WavFile{std::move(sound), path}) : nullptr;
}

const std::shared_ptr<const WavSound> &WavFile::get_samples() {
    if (!path.empty()) {
        sound = read_wav_file(path, true);
        path.clear();
    }
    return sound;
}

std::unique_ptr<Source> play_wav(std::shared_ptr<const WavSound> sound, double rate, int64_t from, Loop loop) {
    loop.begin = std::max<int64_t>(loop.begin, 0);
    loop.end = std::min(loop.end, sound->frames);
    if (loop.end <= loop.begin) loop = {};
    if (loop.end > 0 && from >= loop.end) from = loop.begin + (from - loop.begin) % (loop.end - loop.begin);
    from = std::clamp<int64_t>(from, 0, sound->frames);
    return std::make_unique<WavSource>(std::move(sound), rate, from, loop);
}

std::vector<uint8_t> wav_header(uint32_t frames, int rate) {
    std::vector<uint8_t> header(44);
    auto put = [&](size_t at, uint32_t value, size_t size) { std::memcpy(header.data() + at, &value, size); };
    std::memcpy(header.data(), "RIFF    WAVEfmt ", 16);
    std::memcpy(header.data() + 36, "data", 4);
    put(4, 36 + frames * 4, 4);
    put(16, 16, 4);
    put(20, FRACTIONS, 2);
    put(22, 2, 2);
    put(24, uint32_t(rate), 4);
    put(28, uint32_t(rate) * 4, 4);
    put(32, 4, 2);
    put(34, 16, 2);
    put(40, frames * 4, 4);
    return header;
}

} // namespace engine
