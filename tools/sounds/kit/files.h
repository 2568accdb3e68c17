#pragma once

#include "wave.h"

#include <optional>
#include <string>

namespace sounds {

// 16-bit WAV; a looping clip gets a `smpl` block that marks the whole file.
bool write_wav(const std::string &path, const Clip &clip);
bool write_ogg(const std::string &path, const Clip &clip, float quality);

// Reads either kind; nothing if the file is missing, damaged or not at our rate.
std::optional<Clip> read_clip(const std::string &path);

} // namespace sounds
