#pragma once

#include <string>
#include <vector>

// Sound without a sound card, for tests and for recording the mix to a file.

namespace engine {

enum class SoundOutput {
    CARD,    // the system's sound card, or a clock if there is none; the default
    CLOCK,   // neither a sound card nor a microphone; the default with --headless
    COMPUTE, // no clock either: sound is mixed only when render_sound() asks for it
};
void choose_sound_output(SoundOutput output); // call it before the AudioServer is first used

// The next frames of the mix as they would reach the sound card: left, right, left …
std::vector<float> render_sound(int frames);

// From now on, each frame of the game appends its own duration of sound to this file. Call it before the AudioServer is
// first used; the file is complete once the server is gone. False when the file can't be written.
bool record_sound(const std::string &wav_file);

} // namespace engine
