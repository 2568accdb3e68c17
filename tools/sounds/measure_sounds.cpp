// measure_sounds FILE…: what the ear would say, in a table. For whoever changes a recipe.

#include "kit/files.h"
#include "kit/measure.h"

#include <algorithm>
#include <cstdio>

using namespace sounds;

int main(int count, char **paths) {
    std::printf("%-24s %7s %6s %6s %6s %6s %7s %5s %5s %6s %5s %5s\n", "sound", "s", "loud", "peak", "LUFS", "quiet",
                "centre", ">6k%", "<150%", "tone", "key%", "width");
    int missing = 0;
    for (int i = 1; i < count; i++) {
        std::string name = paths[i];
        std::optional<Clip> clip = read_clip(name);
        name = name.substr(name.rfind('/') + 1);
        if (!clip) {
            std::printf("%-24s can't be read\n", name.c_str());
            missing++;
            continue;
        }
        std::printf("%-24s %7.3f %6.1f %6.1f %6.1f %6.1f %7.0f %5.1f %5.1f %6.0f %5.0f %5.2f", name.c_str(),
                    clip->length_s(), loudest_db(*clip), peak_db(*clip), loudness_lufs(*clip), quietest_db(*clip, 0.1),
                    spectral_centre_hz(*clip), 100 * share_above(*clip, 6000), 100 - 100 * share_above(*clip, 150),
                    strongest_tone_hz(*clip, 60, 8000), 100 * share_in_key(*clip), stereo_width(*clip));
        if (clip->loop) std::printf("  seam %.2f, %.1f dB", seam_click(*clip), seam_step_db(*clip, 0.1));
        std::printf("\n");
    }
    return missing ? 1 : 0;
}
