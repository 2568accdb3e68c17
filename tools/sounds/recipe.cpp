/*
 * Builds sounds out of other sounds. The combinators return a Source that holds its parts and
 * settings by value and renders nothing until it is called with a Take. Wrapped sources get that
 * same Take, so they draw from one random stream and the order of calls shapes the result. Names
 * of tones are turned into Hz here too.
 */
#include "recipe.h"

#include "kit/filters.h"

namespace sounds {

Pitch::Pitch(std::string_view name) {
    constexpr std::string_view KEYS = "C D EF G A B"; // a place a semitone
    // The place in KEYS is the semitone over C. For F#5, F is at 5 and the sharp makes it 6, so
    // 440 * 2^(1 - 3/12) gives about 740 Hz.
    int semitone = int(KEYS.find(name[0]));
    if (name[1] == '#') semitone++;
    int octave = name.back() - '0';
    hz = 440.0 * std::pow(2.0, octave - 4 + (semitone - 9) / 12.0);
}

std::vector<Pitch> read_pitches(std::string_view names) {
    std::vector<Pitch> pitches;
    for (size_t at = 0; at < names.size();) {
        size_t end = std::min(names.find(' ', at), names.size());
        if (end > at) pitches.emplace_back(names.substr(at, end - at));
        at = end + 1;
    }
    return pitches;
}

Source again(int times, double gap_s, Source source, double uneven, double each_db) {
    return [=](Take &take) {
        Wave out;
        for (int i = 0; i < times; i++) {
            double at_s = gap_s * (i + (i ? uneven * take.rng.noise() : 0));
            double force = gain(each_db * i + 20 * uneven * take.rng.noise());
            mix(out, source(take), frames(at_s), force);
        }
        return out;
    };
}

Source together(std::vector<Layer> layers) {
    return [=](Take &take) {
        Wave out;
        for (const Layer &layer : layers) {
            Wave wave = layer.play(take);
            mix(out, wave, frames(layer.at_s), gain(layer.db) * 0.1 / std::max(1e-6, loudest_rms(wave, 0.05)));
        }
        return out;
    };
}

Source muffled(double hz, Source source) {
    return [=](Take &take) {
        Wave wave = source(take);
        run_filter(wave, low_pass(hz), take.ring);
        return wave;
    };
}

Source echoed(double delay_s, double db, Source source) {
    return [=](Take &take) {
        Wave wave = source(take), back = wave;
        // `back` is filtered again each round, so the dullness adds up: 2200, then 1100, then 733
        // Hz. The echoes come 1.13, 2.52 and 4.17 delays after the sound.
        for (int i = 1; i <= 3; i++) {
            run_filter(back, low_pass(2200.0 / i));
            mix(wave, back, frames(delay_s * (i + 0.13 * i * i)), gain(db * i));
        }
        return wave;
    };
}

} // namespace sounds
