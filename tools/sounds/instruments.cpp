/*
 * Turns pitches and strokes into waves of float samples by arithmetic alone. An instrument's call
 * operator only copies its settings into a lambda; the work is done when that Source is called
 * with a Take. Struck things then hand a list of partials to ring_modes, plucked ones run a loop
 * in pluck, and the blown ones and the kick step an oscillator frame by frame. Variation is drawn
 * from the generator in the Take, so adding, dropping or reordering a draw changes what the later
 * draws get.
 */
#include "instruments.h"

#include "kit/filters.h"
#include "noises.h"

#include <complex>

namespace sounds {

Wave ring_modes(const std::vector<Mode> &modes, double bend_cents) {
    double longest_ms = 0;
    // A partial runs for 1.4 times its decay plus its bloom, so it's at least 56 dB down when cut.
    // 220 ms without bloom makes 308 ms.
    for (const Mode &mode : modes) longest_ms = std::max(longest_ms, mode.decay_ms * 1.4 + mode.bloom_ms);
    Wave out(frames(longest_ms / 1000), 0.0f);
    for (const Mode &mode : modes) {
        // Above half the sample rate a sine folds back as a wrong, lower tone; 0.45 leaves a
        // margin. High notes simply lose their top partials.
        if (mode.hz > 0.45 * RATE) continue;
        // Multiplies up to 1/100, which is -40 dB, over decay_ms.
        const double fade = std::exp(-std::log(100.0) / (mode.decay_ms * RATE / 1000));
        // The time constant is bloom_ms / 2.5, so a partial stands at 92% after bloom_ms. The
        // floor of 0.25 ms avoids a division by zero and softens the attack of partials without
        // bloom.
        const double rise = 1 - std::exp(-1.0 / (RATE * std::max(0.25, mode.bloom_ms / 2.5) / 1000));
        // An arm of length 1, turned by one complex multiplication per frame; its imaginary part
        // is the sine, so no sin call is needed in the loop.
        std::complex<double> turn = std::polar(1.0, TAU * mode.hz / RATE), arm = 1;
        double level = gain(mode.db), bloom = 0;
        size_t length = std::min(out.size(), frames((mode.decay_ms * 1.4 + mode.bloom_ms) / 1000));
        for (size_t i = 0; i < length; i++) {
            // The bend is over at 30 ms but is refreshed until 40, so that a step of 16 frames
            // lands after its end and sets the exact pitch. Only the turn changes, never the arm,
            // so the wave runs on without a click.
            if (bend_cents != 0 && i % 16 == 0 && i < frames(0.04)) {
                double cents = -bend_cents * std::max(0.0, 1 - double(i) / double(frames(0.03)));
                turn = std::polar(1.0, TAU * mode.hz * std::pow(2.0, cents / 1200) / RATE);
            }
            arm *= turn;
            bloom += rise * (1 - bloom);
            level *= fade;
            out[i] += float(arm.imag() * level * bloom);
        }
    }
    fade_out(out, 0.006);
    return out;
}

// A touch: the same tone is never struck quite the same way twice.
static double touch_db(Take &take) { return 1.2 * take.rng.noise(); }

static Wave knock_noise(Take &take, double length_s, double hz, double level) { // the mallet's or finger's own sound
    Wave noise(frames(length_s * 4), 0.0f);
    Biquad colour = band_pass(take.rng.about(hz, 0.15), 0.8);
    // Down to e^-3, about 5%, after length_s and to e^-12 at the end of the buffer, which is four
    // times as long, so the cut needs no fade.
    double fade = std::exp(-3 / (length_s * RATE)), loud = level;
    for (float &sample : noise) {
        sample = float(colour(take.rng.noise()) * loud);
        loud *= fade;
    }
    return noise;
}

Source Mar::operator()(Pitch pitch) const {
    // The instrument is copied into the lambda because it's often a temporary, as in Mar{.ring =
    // 2}("G5"), and gone by the time the Source runs.
    return [=, *this](Take &take) {
        // Force 0.8 is the neutral point, 0 dB. At 0.4 it's -6 dB, which takes the second partial
        // from -14 to -23 and the third from -24 to -36, before the random touch.
        double f = pitch.hz, hard_db = 20 * std::log10(force / 0.8);
        Wave out = ring_modes({{f, 0, 220 * ring},
                               {3.93 * f, -14 + 1.5 * hard_db + touch_db(take), 70 * ring},
                               {9.6 * f, -24 + 2 * hard_db + touch_db(take), 25}},
                              bend_cents);
        // The mallet's noise follows the note: G5 at 784 Hz gives about 2509 Hz. From 1312.5 Hz
        // upwards the cap holds it at 4200.
        mix(out, knock_noise(take, 0.002, std::min(4200.0, 3.2 * f), 0.35 * force), 0);
        scale(out, 0.7 * force);
        return out;
    };
}

Source Pan::operator()(Pitch pitch) const {
    return [=, *this](Take &take) {
        double f = pitch.hz, hard_db = 20 * std::log10(force / 0.8);
        std::vector<Mode> modes;
        for (double beat : {0.0, 3.0}) { // a copy 3 Hz off makes it shimmer
            // The copy lies 8 dB lower and the same 3 Hz up on each partial, so they all beat
            // three times a second, whatever the pitch.
            double below_db = beat > 0 ? -8 : 0;
            modes.push_back({f + beat, below_db, 500 * ring});
            modes.push_back({2 * f + beat, below_db - 5 + hard_db + touch_db(take), 350 * ring, 20});
            modes.push_back({3.01 * f + beat, below_db - 16 + 1.5 * hard_db + touch_db(take), 200 * ring, 6});
            modes.push_back({4.02 * f + beat, below_db - 21 + 2 * hard_db + touch_db(take), 120 * ring, 3});
        }
        Wave out = ring_modes(modes, 9);
        mix(out, knock_noise(take, 0.003, 2600, 0.12 * force), 0);
        scale(out, 0.5 * force);
        return out;
    };
}

Source Bell::operator()(Pitch pitch) const {
    return [=, *this](Take &take) {
        double f = pitch.hz, hard_db = 20 * std::log10(force / 0.8);
        // The second partial beats with the first at 0.12% of the pitch, about 1.9 Hz at G6 (1568
        // Hz), so unlike the pan's shimmer this one quickens on higher notes.
        Wave out = ring_modes({{f, 0, 900 * ring},
                               {f * 1.0012, -9, 760 * ring},
                               {2.76 * f, -11 + hard_db + touch_db(take), 500 * ring},
                               {5.4 * f, -19 + 1.5 * hard_db + touch_db(take), 250 * ring},
                               {8.93 * f, -27 + 2 * hard_db + touch_db(take), 120 * ring}});
        scale(out, 0.55 * force);
        return out;
    };
}

Source HandBell::operator()(Pitch pitch) const {
    return [=, *this](Take &take) {
        double f = pitch.hz;
        Wave out = ring_modes({{f, -3, 700 * ring},
                               {1.004 * f, -8, 650 * ring},
                               {2.0 * f, -2 + touch_db(take), 600 * ring},
                               {2.41 * f, -9 + touch_db(take), 420 * ring},
                               {3.01 * f, -8 + touch_db(take), 320 * ring},
                               {4.17 * f, -13 + touch_db(take), 200 * ring},
                               {5.43 * f, -18, 130 * ring}});
        mix(out, knock_noise(take, 0.002, 3800, 0.3), 0);
        scale(out, 0.4);
        return out;
    };
}

namespace {

// Settings for one call of pluck. pluck_at has to lie between 0 and 1. Uke uses one of these for
// both its strings and changes only last_s in between.
struct StringMake {
    double last_s;    // until it has lost 60 dB
    double dull_hz;   // the string's own damping of its overtones
    double finger_hz; // a soft finger rounds the pluck
    double pluck_at;  // share of the string's length
};

// A plucked string: one wave running round a loop that takes a little off its overtones at every turn.
Wave pluck(double hz, double length_s, const StringMake &make, Rng &rng) {
    // The loop's delay has to add up to one period: whole frames in line, lag in the damping
    // filter and the rest in the all-pass.
    const double period = RATE / hz, w = TAU / period;
    const double damp = std::exp(-TAU * make.dull_hz / RATE); // one pole inside the loop
    // The damping filter's delay at the fundamental, in frames. Left out of the sum, it would make
    // the string sound flat.
    const double lag = std::atan2(damp * std::sin(w), 1 - damp * std::cos(w)) / w;
    // The inverse of the filter's gain at the fundamental, so that last_s decides how long the
    // fundamental rings and the filter only shortens the overtones.
    const double loss = std::sqrt(1 - 2 * damp * std::cos(w) + damp * damp) / (1 - damp);
    // Spreads 60 dB over the turns: 440 Hz for 1.4 s is 616 turns of about 0.989 each, times loss.
    // The filter passes the lowest frequencies whole, so keep must stay under 1 or they would grow
    // at every turn.
    const double keep = std::min(0.99999, std::pow(10.0, -3 * period / (make.last_s * RATE)) * loss);
    // A loop of 100.3 frames gives whole 99, rest 1.3 and a coefficient of -0.13. whole must come
    // out as at least 1, which limits how high hz may be, since the loop below indexes into line.
    const size_t whole = size_t(period - lag - 0.5);
    const double rest = period - lag - double(whole); // 0.5 to 1.5 frames, by an all-pass
    const double all_pass = (1 - rest) / (1 + rest);

    // Pulled aside at one point and let go: the string starts as a step, rounded by the finger.
    Wave line(whole);
    // The two levels cancel over the whole string, for example 0.78 on 22% of it and -0.22 on the
    // other 78%, so no constant offset is left to linger in the loop.
    for (size_t i = 0; i < whole; i++) {
        double along = double(i) / double(whole);
        line[i] = float((along < make.pluck_at ? 1 - make.pluck_at : -make.pluck_at) + 0.06 * rng.noise());
    }
    // Two passes round the step more strongly than one. Each has a fresh filter, whose first turn
    // only settles its state and leaves line alone.
    for (int pass = 0; pass < 2; pass++) {
        Softener finger(make.finger_hz);
        for (int turn = 0; turn < 2; turn++) // round once first, so that the ends meet
            for (float &sample : line) {
                double soft = finger(sample);
                if (turn) sample = float(soft);
            }
    }

    Wave out(frames(length_s));
    double soft = 0, last_in = 0, last_out = 0;
    size_t at = 0;
    for (float &sample : out) {
        double in = line[at];
        soft = (1 - damp) * in + damp * soft;
        // The all-pass delays by a fraction of a frame without changing any level, so the tuning
        // doesn't disturb the decay.
        double turned = all_pass * soft + last_in - all_pass * last_out;
        last_in = soft;
        last_out = turned;
        line[at] = float(turned * keep);
        if (++at == whole) at = 0;
        sample = float(in);
    }
    return out;
}

} // namespace

Source Uke::operator()(Pitch pitch) const {
    return [=, *this](Take &take) {
        // At the default force the finger lies around 2400 + 4200 * 0.8 = 5760 Hz; a harder pluck
        // lets more overtones through.
        StringMake make = {1.4, 9000, 2400 + 4200 * force * take.rng.about(1, 0.12), take.rng.range(0.17, 0.25)};
        // The string swings across and up and down; the bridge holds the two ways a little differently.
        Wave out = pluck(pitch.hz * std::pow(2.0, take.rng.noise() * 2 / 1200), length_s, make, take.rng);
        // The second string is 1.6 cents sharp, dies twice as fast and is mixed in at 0.45, so the
        // tone drops quickly at first and then rings on.
        make.last_s = 0.7;
        mix(out, pluck(pitch.hz * 1.0009, length_s, make, take.rng), 0, 0.45);

        // The two band passes stand beside the dry string, and their sum goes through low_cut and
        // shine. Filters carry state from frame to frame, so each take makes its own.
        Biquad air = band_pass(420, 2.2), top = band_pass(860, 2.5), low_cut = high_pass(190),
               shine = bell_curve(2700, 0.7, 7);
        run_filter(out, [&](double in) { return shine(low_cut(0.7 * in + 0.6 * air(in) + 0.5 * top(in))); });
        // The finger's noise comes after the body filters so that they don't colour it. The
        // fade-in then rounds the step with which a plucked string starts.
        mix(out, knock_noise(take, 0.004, 1500, 0.12 * force), 0);
        fade_in(out, 0.0012);
        fade_out(out, std::min(0.04, length_s / 3));
        scale(out, 0.9 * force);
        return out;
    };
}

Source Bass::operator()(Pitch pitch) const {
    return [=, *this](Take &take) {
        // Only force moves these values, to 500 + 700 * 0.8 = 1060 Hz by default. Takes differ
        // just through the noise in pluck and the knock.
        StringMake make = {1.3, 3600, 500 + 700 * force, 0.22};
        Wave out = pluck(pitch.hz, length_s, make, take.rng);
        Biquad low_cut = high_pass(50), soft = low_pass(1300);
        run_filter(out, [&](double in) { return soft(low_cut(in)); });
        mix(out, knock_noise(take, 0.005, 320, 0.1 * force), 0);
        fade_in(out, 0.004);
        fade_out(out, std::min(0.06, length_s / 3));
        scale(out, 1.1 * force);
        return out;
    };
}

Source Brass::operator()(Pitch pitch) const {
    return [=, *this](Take &take) {
        // The extra 90 ms hold the release: falling with a time constant of 22 ms, the level is
        // below 2% by then.
        Wave out(frames(length_s + 0.09));
        std::array<Saw, 3> saws;
        MovingFilter tube;
        Biquad bell = bell_curve(1250, 1.0, 4), low_cut = high_pass(140);
        double drift_cents = 3 * take.rng.noise();
        for (size_t i = 0; i < out.size(); i++) {
            double t = double(i) / RATE, gone = std::max(0.0, t - length_s);
            double open = 1 - std::exp(-t / 0.028), level = (1 - std::exp(-t / 0.012)) * std::exp(-gone / 0.022);
            level *= 0.8 + 0.35 * std::exp(-t / 0.09); // a bright start, then held back
            // Brightness lags behind loudness, 28 ms against 12, and settles at 400 + 0.75 * 2100
            // = 1975 Hz for the default bright_hz. Frame 0 is among the retuned ones, so the
            // filter is set before its first step.
            if (i % 16 == 0) tube.tune(400 + (bright_hz - 400) * open * (0.75 + 0.35 * std::exp(-t / 0.12)), 0.8);
            // Vibrato waits for 0.22 s, so a note of 0.12 s, which is over after 0.21, has none.
            double sway = 9 * std::sin(TAU * 5.4 * t) * std::clamp((t - 0.22) / 0.2, 0.0, 1.0);
            double slide = -45 * std::exp(-t / 0.018), sum = 0;
            for (size_t s = 0; s < 3; s++)
                sum += saws[s](pitch.hz * std::pow(2.0, (slide + sway + drift_cents + 6 * (double(s) - 1)) / 1200));
            tube.step(sum + 0.12 * take.rng.noise());
            out[i] = float(low_cut(bell(tube.low)) * level * 0.25);
        }
        fade_out(out, 0.02);
        return out;
    };
}

Source Hollow::operator()(Pitch pitch) const {
    return [=, *this](Take &take) {
        Wave out(frames(length_s + 0.2));
        double phase = 0;
        Biquad breath = band_pass(pitch.hz * 2, 1.5);
        for (size_t i = 0; i < out.size(); i++) {
            double t = double(i) / RATE, gone = std::max(0.0, t - length_s);
            double level = (1 - std::exp(-t / 0.018)) * std::exp(-gone / 0.05);
            double sway = std::sin(TAU * 5 * t) * std::clamp((t - 0.12) / 0.2, 0.0, 1.0);
            // Adding up steps, rather than taking the sine of hz * t, keeps the wave unbroken
            // while the pitch moves: it starts 2% flat and later sways by 0.4%.
            phase += TAU * pitch.hz * (1 + 0.004 * sway - 0.02 * std::exp(-t / 0.015)) / RATE;
            // The fifth harmonic is weighted by level here and again below, so it comes in later
            // and goes sooner than the others.
            double tone = std::sin(phase) + 0.28 * std::sin(3 * phase) + 0.09 * std::sin(5 * phase) * level;
            out[i] = float((tone + 0.25 * breath(take.rng.noise())) * level * 0.5);
        }
        fade_out(out, 0.03);
        return out;
    };
}

Wave whistle(const std::vector<WhistledTone> &tune, Rng &rng) {
    // The tune needs at least one tone, and its tones in order of at_s. The last one sets the
    // length, with 0.15 s more for the breath to die away.
    const WhistledTone &last = tune.back();
    Wave out(frames(last.at_s + last.length_s + 0.15));
    Drift waver(rng, double(out.size()) / RATE, 9, -7, 7), air(rng, double(out.size()) / RATE, 6, 0.88, 1.0);
    MovingFilter lips;
    double phase = 0, level = 0, cents_off = 0, hz = tune.front().hz;
    size_t now = 0;
    bool fresh = true; // after a breath the tone is scooped from below
    double scoop = -70;
    for (size_t i = 0; i < out.size(); i++) {
        double t = double(i) / RATE;
        if (now + 1 < tune.size() && t >= tune[now + 1].at_s) {
            // More than 10 ms between tones counts as a breath. A tone at 0 s lasting 0.24 and the
            // next at 0.27 leave 30 ms, so the second starts from its own pitch and the scoop
            // instead of gliding over.
            fresh = tune[now + 1].at_s > tune[now].at_s + tune[now].length_s + 0.01;
            now++;
            if (fresh) scoop = -70, hz = tune[now].hz;
        }
        const WhistledTone &tone = tune[now];
        double since = t - tone.at_s, left = tone.at_s + tone.length_s - t;
        if (since < 0 && now == 0) continue;
        // Legato: the pitch slides over in 40 ms, and the breath eases while it does.
        hz *= std::pow(tone.hz / hz, 1 - std::exp(-1 / (0.016 * RATE)));
        scoop *= std::exp(-1 / (0.03 * RATE));
        double sway = 16 * std::clamp((since - 0.2) / 0.25, 0.0, 1.0) * std::sin(TAU * 5 * since);
        cents_off = scoop + sway + waver.at(double(i));
        double wanted = left < 0 ? 0.0 : gain(tone.db) * air.at(double(i)) * (fresh || since > 0.05 ? 1.0 : 0.6);
        if (left > 0) wanted *= 0.82 + 0.18 * std::exp(-since / 0.3);
        // Smooths the jumps in wanted, and lets the sound die gradually in the tail after the last
        // tone.
        level += (wanted - level) * (1 - std::exp(-1 / ((wanted > level ? 0.018 : 0.028) * RATE)));
        double real_hz = hz * std::pow(2.0, cents_off / 1200);
        phase += TAU * real_hz / RATE;
        if (i % 32 == 0) lips.tune(real_hz, 3);
        lips.step(rng.noise());
        out[i] =
            float(level * (std::sin(phase) + 0.05 * std::sin(2 * phase + 0.6) + 0.11 * lips.band + 0.012 * lips.high));
    }
    fade_out(out, 0.02);
    return out;
}

Source strum(std::string_view strings, double length_s, double force) {
    // Strings sound in the order given, so listing them from high to low makes an upstroke. Four
    // of them spread over 42 ms.
    return run(Uke{length_s, force}, strings, {.gap_s = 0.014});
}

Source shaker_stroke(double length_s, double force) {
    return [=](Take &take) {
        Wave out(frames(length_s));
        Biquad low_cut = high_pass(5200), beads = bell_curve(7400, 1.2, 6), soft = low_pass(11500);
        double rise = take.rng.about(0.014, 0.2);
        for (size_t i = 0; i < out.size(); i++) {
            double t = double(i) / RATE;
            // A squared rise, then a decay that force lengthens: 26 ms at force 1, about 21 at
            // 0.55.
            double level = t < rise ? std::pow(t / rise, 2) : std::exp(-(t - rise) / (0.014 + 0.012 * force));
            double rattle = take.rng.chance(0.35) ? take.rng.noise() : 0.25 * take.rng.noise(); // beads, not a hiss
            out[i] = float(soft(beads(low_cut(rattle))) * level * force);
        }
        fade_out(out, length_s / 4);
        return out;
    };
}

Source shaker(int strokes, double gap_s) {
    return [=](Take &take) {
        Wave out;
        // Strokes last 1.2 gaps, so each runs into the next, and the odd ones are weaker. out can
        // start empty because mix lengthens it as needed.
        for (int i = 0; i < strokes; i++)
            mix(out, shaker_stroke(gap_s * 1.2, i % 2 ? 0.55 : 1.0)(take), frames(i * gap_s), 1);
        return out;
    };
}

Source kick() {
    return [](Take &take) {
        Wave out(frames(0.26));
        double phase = 0;
        for (size_t i = 0; i < out.size(); i++) {
            double t = double(i) / RATE;
            // Falls from 110 Hz towards 50 and passes 72 after 28 ms.
            phase += TAU * (50 + 60 * std::exp(-t / 0.028)) / RATE;
            out[i] = float(std::sin(phase) * std::exp(-t / 0.075));
        }
        mix(out, knock_noise(take, 0.003, 900, 0.12), 0);
        fade_in(out, 0.002);
        fade_out(out, 0.05);
        return out;
    };
}

Source snap() {
    return [](Take &take) {
        Wave out = knock_noise(take, 0.004, 2900, 0.3);               // the finger leaves the thumb
        mix(out, knock_noise(take, 0.018, 1750, 0.8), frames(0.006)); // and meets the palm
        fade_in(out, 0.002);
        return out;
    };
}

Source clap() {
    return [](Take &take) {
        Wave out;
        for (int hand = 0; hand < 6; hand++) {
            const double force = take.rng.range(0.6, 1), at_s = take.rng.range(0, 0.02);
            const double hz = take.rng.range(950, 1900), length_s = take.rng.range(0.006, 0.014);
            mix(out, knock_noise(take, length_s, hz, 0.7), frames(at_s), force);
        }
        return out;
    };
}

Source drum(double hz) {
    return [=](Take &take) {
        double f = take.rng.about(hz, 0.02);
        // The bend is negative, so the tone starts above its pitch: 160 Hz begins near 175 and
        // drops into place within 30 ms.
        Wave out = ring_modes({{f, 0, 260}, {1.59 * f, -7, 150}, {2.14 * f, -12, 110}, {2.65 * f, -16, 80}}, -160);
        mix(out, knock_noise(take, 0.006, 900, 0.3), 0);
        return out;
    };
}

Source drum_roll(double length_s) {
    return [=](Take &take) {
        Wave out;
        double at_s = 0;
        for (int stroke = 0; at_s < length_s; stroke++) {
            double along = at_s / length_s;
            // Swells with the square of the time: 0.25 at first, 0.44 half way and close to 1 at
            // the end. Two pitches in turn keep it from sounding like one hit repeated.
            mix(out, drum(stroke % 2 ? 168 : 160)(take), frames(at_s), 0.25 + 0.75 * along * along);
            at_s += take.rng.about(0.052, 0.08);
        }
        return out;
    };
}

Source cymbal(double length_s) {
    return [=](Take &take) {
        Wave out(frames(length_s));
        std::vector<Mode> modes;
        for (int i = 0; i < 46; i++) {
            double hz = take.rng.between_hz(900, 9500);
            // High partials die sooner: up to 2600 Hz they get the full length, at 5200 half of
            // it, and never less than 0.35.
            modes.push_back({hz, -9 + 5 * take.rng.noise(), length_s * 1000 * std::clamp(2600 / hz, 0.35, 1.0),
                             take.rng.range(2, 30)});
        }
        mix(out, ring_modes(modes), 0, 0.25);
        Biquad low_cut = high_pass(3500), soft = low_pass(9000);
        // The partials may have stretched out beyond length_s, and the noise then fills that too;
        // resize has to cut it back before the fade, or the fade would sit in the wrong place.
        for (size_t i = 0; i < out.size(); i++) {
            double t = double(i) / RATE;
            out[i] += float(soft(low_cut(take.rng.noise())) * 0.6 * (1 - std::exp(-t / 0.004)) *
                            std::exp(-t * 4.5 / length_s));
        }
        out.resize(frames(length_s));
        fade_out(out, length_s / 3);
        return out;
    };
}

Source sleigh_bells(int shakes, double gap_s) {
    return [=](Take &take) {
        Wave out;
        for (int shake = 0; shake < shakes; shake++)
            for (int jingle = 0; jingle < 12; jingle++) {
                double hz = take.rng.between_hz(3300, 6200);
                Wave one = ring_modes({{hz, 0, 90}, {1.51 * hz, -7, 60}});
                double force = take.rng.range(0.2, 1) * (shake % 2 ? 0.6 : 1.0);
                // abs keeps each jingle at or after its shake. It also keeps the time from going
                // negative, which an unsigned count of frames couldn't hold.
                mix(out, one, frames(shake * gap_s + std::abs(take.rng.noise() + take.rng.noise()) * 0.016), force);
            }
        return out;
    };
}

} // namespace sounds
