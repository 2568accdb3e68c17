#pragma once

#include <string>
#include <vector>

// One minute of a farm that has only its sounds: everything that happens stands in the tables of minute.cpp. Always the
// same minute.

struct Chapter {
    const char *name;
    double from, to; // seconds
    int most_voices = 0;
    double loudness_db = 0, peak_db = 0; // RMS and highest sample
    double treble_db = 0;                // RMS of what lies above 4 kHz
};

enum class Filters { AS_IN_THE_GAME, WIDE_OPEN }; // those of pause and snow; open, they show what they take away

// Writes the mix, or one bus of it, into a WAV file. No chapters when that fails.
std::vector<Chapter> render_minute(const std::string &wav_file, const std::string &only_bus = "",
                                   Filters filters = Filters::AS_IN_THE_GAME);
