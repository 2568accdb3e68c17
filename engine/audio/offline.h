#pragma once

#include <string>
#include <vector>

// Sound without a sound card, for tests and for a mix in a file.

namespace engine {

enum class SoundOutput {
    CARD,    // the system's, or a clock in its place; the rule
    CLOCK,   // never a sound card nor a microphone; the rule without a window
    COMPUTE, // nothing happens by itself: render_sound() mixes at any speed
};
void choose_sound_output(SoundOutput output); // before the AudioServer is first used

// The next frames of the mix as they would reach the sound card: left, right, left …
std::vector<float> render_sound(int frames);

// From now on every frame of the game mixes exactly as much sound as it lasts, into this file. Before the AudioServer
// is first used; complete once that one is gone. False when the file can't be written.
bool record_sound(const std::string &wav_file);

} // namespace engine
