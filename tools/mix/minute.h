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
    double share_above_1k = 0;           // of the power, 0 to 1
};

// Writes the mix, or one bus of it, into a WAV file. No chapters when that fails.
std::vector<Chapter> render_minute(const std::string &wav_file, const std::string &only_bus = "");
