#include "tools/mix/minute.h"

#include <cstdio>
#include <cstring>

static const char HELP[] = R"(sound_mix FILE.wav [BUS]

Renders a busy minute on the farm as the game would play it, without a sound card and much faster than it lasts: the
player's work, a crowd, jingles, a friend talking, a pause, a storm that frightens the whole yard, and snow. Prints the
sound manager's log and what can be measured of each chapter. With a name (Music, Ambience, Animals, Feedback, UI,
Jingles) only that bus is heard.

To see it: sox FILE.wav -n spectrogram -o FILE.png
)";

int main(int count, char **arguments) {
    if (count < 2 || count > 3 || !std::strncmp(arguments[1], "--", 2)) {
        std::fputs(HELP, stdout);
        return count == 2 && !std::strcmp(arguments[1], "--help") ? 0 : 2;
    }
    const std::vector<Chapter> chapters = render_minute(arguments[1], count > 2 ? arguments[2] : "");
    if (chapters.empty()) return 1;
    std::printf("\n%-20s %5s %7s %6s %6s %6s\n", "chapter", "from", "voices", "RMS", "peak", ">4kHz");
    for (const Chapter &c : chapters)
        std::printf("%-20s %5.0f %7d %6.1f %6.1f %6.1f\n", c.name, c.from, c.most_voices, c.loudness_db, c.peak_db,
                    c.treble_db);
    return 0;
}
