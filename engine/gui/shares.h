#pragma once

#include <godot_cpp/core/math.hpp>

#include <vector>

namespace engine {

// The length of one child, row or column among which a container divides its space.
struct Track {
    float length = 0; // the minimum length, which share_room() replaces with the final one
    bool expands = false;
};

// Expanding tracks end up equally long. A track whose minimum exceeds its share keeps the minimum, and the others share
// the rest.
inline void share_room(std::vector<Track> &tracks, float room) {
    int sharing = 0;
    for (const Track &track : tracks) {
        if (track.expands)
            sharing++;
        else
            room -= track.length;
    }
    std::vector<Track *> open;
    open.reserve(size_t(sharing));
    for (Track &track : tracks)
        if (track.expands) open.push_back(&track);
    for (bool changed = true; changed && !open.empty();) {
        changed = false;
        float share = room / float(open.size());
        for (size_t i = 0; i < open.size(); i++) {
            if (open[i]->length <= share) continue;
            room -= open[i]->length;
            open.erase(open.begin() + ptrdiff_t(i));
            changed = true;
            break;
        }
    }
    for (Track *track : open) track->length = room / float(open.size());
}

} // namespace engine
