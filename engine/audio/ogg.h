#pragma once

#include "engine/audio/source.h"

#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>

namespace engine {

struct OggSound {               // a sound that stays compressed until it is played
    std::string path;           // the file that is read during playback; empty: `bytes` is used
    std::vector<uint8_t> bytes; // the whole compressed file, if there is no `path`
    int channels = 0;
    int rate = 0;
    int64_t frames = 0;
};

// Both return null if the data is damaged.
std::shared_ptr<const OggSound> open_ogg(const std::string &path);
std::shared_ptr<const OggSound> read_ogg(std::vector<uint8_t> bytes);

class OggUnpacker;

// Decodes the playing Ogg sounds a little ahead, so that neither the main thread nor the mixer ever waits for them.
class UnpackAhead {
    std::mutex guard;
    std::condition_variable wake;
    std::vector<std::shared_ptr<OggUnpacker>> unpackers;
    bool fresh = false; // a sound has been added
    bool ending = false;
    std::thread thread;

    void work();

public:
    explicit UnpackAhead(bool on_a_thread);
    ~UnpackAhead();

    std::unique_ptr<Source> play(std::shared_ptr<const OggSound> sound, int64_t from, bool loops);
    void catch_up(); // decodes ahead for all playing sounds; without a thread, call it before each block is mixed
};

} // namespace engine
