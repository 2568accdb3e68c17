#include "noises.h"

#include "kit/filters.h"

namespace sounds {

Source hit(std::vector<Mode> modes, double click_db, double loose) {
    return [=](Take &take) {
        double longest_ms = 0;
        for (const Mode &mode : modes) longest_ms = std::max(longest_ms, mode.decay_ms);
        Wave blow(frames(0.003 + longest_ms * 1.4 / 1000), 0.0f), out(blow.size(), 0.0f);
        for (size_t i = 0; i < frames(0.003); i++) {
            double along = double(i) / double(frames(0.003));
            blow[i] = float((0.35 + 0.65 * take.rng.noise()) * std::sin(along * TAU / 2) * (1 - along));
        }
        for (const Mode &mode : modes) {
            double decay_s = mode.decay_ms / 1000 * take.rng.about(1, 0.08);
            Biquad body = resonator(take.rng.about(mode.hz, loose), decay_s);
            Wave tone(out.size());
            double peak = 1e-6;
            for (size_t i = 0; i < tone.size(); i++) {
                tone[i] = float(body(blow[i]));
                peak = std::max(peak, double(std::abs(tone[i])));
            }
            mix(out, tone, 0, gain(mode.db + 1.5 * take.rng.noise()) * 0.5 / peak);
        }
        Biquad click = band_pass(2600, 0.6);
        for (size_t i = 0; i < frames(0.006); i++) out[i] += float(click(blow[i]) * gain(click_db) * 2.5);
        fade_out(out, 0.01);
        return out;
    };
}

Source pop(double from_hz, double to_hz, double length_s) {
    return [=](Take &take) {
        Wave out(frames(length_s));
        double phase = 0, up = take.rng.about(1, 0.03);
        for (size_t i = 0; i < out.size(); i++) {
            double along = double(i) / double(out.size());
            phase += TAU * from_hz * up * std::pow(to_hz / from_hz, std::sqrt(along)) / RATE;
            out[i] = float(std::sin(phase) * std::exp(-3.5 * along));
        }
        fade_in(out, 0.001);
        fade_out(out, length_s / 2);
        return out;
    };
}

Source bubble(double hz, double rise) {
    return [=](Take &take) {
        double f = take.rng.about(hz, 0.04), radius = 3 / f; // metres
        double fade = 0.13 / radius + 0.0072 * std::pow(radius, -1.5), phase = 0;
        Wave out(frames(std::min(0.25, 5 / fade)));
        for (size_t i = 0; i < out.size(); i++) {
            double t = double(i) / RATE;
            phase += TAU * f * (1 + rise * fade * t) / RATE;
            out[i] = float(std::sin(phase) * std::exp(-fade * t) * (1 - std::exp(-t / 0.0012)));
        }
        fade_out(out, 0.004);
        return out;
    };
}

Source whoosh(Whoosh how) {
    return [=](Take &take) {
        Wave out(frames(how.length_s));
        MovingFilter first, second;
        for (size_t i = 0; i < out.size(); i++) {
            double along = double(i) / double(out.size());
            if (i % 16 == 0) {
                first.tune(how.hz(along), how.q);
                second.tune(how.hz(along) * 1.15, how.q);
            }
            first.step(take.rng.noise());
            second.step(first.band);
            out[i] = float(second.band * how.level(along));
        }
        return out;
    };
}

Source grains(Grains how) {
    return [=](Take &take) {
        double length_s = how.length_s > 0 ? how.length_s : take.length_s;
        bool ring = take.ring && how.length_s <= 0;
        Wave out(frames(length_s), 0.0f);
        size_t count = size_t(how.a_second * length_s);
        for (size_t g = 0; g < count; g++) {
            double along = (double(g) + take.rng.unit()) / double(count), level = how.level(along);
            if (level < 0.01) continue;
            level *= 0.3 + 0.7 * take.rng.unit() + how.rare * 3 * std::pow(take.rng.unit(), 12);
            double hz = take.rng.between_hz(how.band.low_hz, how.band.high_hz);
            double length = how.ms * RATE / 1000 * take.rng.range(0.5, 1.6), fade = std::exp(-4.5 / length);
            double turn = 2 * std::cos(TAU * hz / RATE), phase = take.rng.range(0, TAU);
            double last = std::sin(phase), next = std::sin(phase + TAU * hz / RATE), rough = 1 - how.tone;
            size_t at = size_t(along * double(out.size()));
            for (size_t i = 0; i < size_t(length * 1.3); i++) {
                double open = std::min(1.0, double(i) / 12.0);
                if (at >= out.size()) {
                    if (!ring) break;
                    at = 0;
                }
                out[at++] += float(last * (rough > 0 ? 1 + rough * take.rng.noise() : 1.0) * level * open);
                level *= fade;
                double after = turn * next - last;
                last = next;
                next = after;
            }
        }
        return out;
    };
}

Source rub(Rub how) {
    return [=](Take &take) {
        Wave ticks(frames(how.length_s), 0.0f), out(ticks.size(), 0.0f);
        const double speed = take.rng.about(1, 0.08), usual = how.a_second(0.5);
        for (double at = 0; at < double(ticks.size());) {
            double along = at / double(ticks.size()), strength = how.level(along) * take.rng.range(0.35, 1);
            for (size_t i = size_t(at); i < std::min(ticks.size(), size_t(at) + 70); i++)
                ticks[i] += float(strength * (0.4 + 0.6 * take.rng.noise()) * std::exp(-(double(i) - at) / 22));
            at += RATE / (how.a_second(along) * speed) * take.rng.about(1, how.uneven);
        }
        for (const Mode &mode : how.modes) {
            double hz = take.rng.about(mode.hz, 0.06);
            MovingFilter body;
            for (size_t i = 0; i < out.size(); i++) {
                if (i % 32 == 0) {
                    // The faster it turns, the higher it complains.
                    double now_hz = hz * std::pow(how.a_second(double(i) / double(out.size())) / usual, 0.22);
                    body.tune(now_hz, std::max(2.0, TAU * now_hz * mode.decay_ms / 1000 / 9.2));
                }
                body.step(ticks[i]);
                out[i] += float(body.band * gain(mode.db));
            }
        }
        fade_out(out, 0.05);
        return out;
    };
}

Source air(Air how) {
    return [=](Take &take) {
        Wave out(frames(take.length_s));
        for (float &sample : out) sample = float(take.rng.noise());
        Drift swell(take.weather, take.length_s, how.swells_a_second, 0, 1);
        Drift flutter(take.rng, take.length_s, how.swells_a_second * 7, -0.12, 0.12);
        MovingFilter low_cut, high_cut, high_cut_2;
        size_t at = out.size() - std::min(out.size(), frames(2.5)); // where run_filter begins
        auto step = [&](double in) {
            if (at == out.size()) at = 0;
            if (at % 64 == 0) {
                double lean = 1 + how.move * (2 * swell.at(double(at)) - 1 + flutter.at(double(at)));
                low_cut.tune(how.band.low_hz * lean, how.sharp);
                high_cut.tune(how.band.high_hz * lean, how.sharp);
                high_cut_2.tune(how.band.high_hz * 1.2 * lean, 0.6);
            }
            double full = std::clamp(swell.at(double(at)) + flutter.at(double(at)), 0.0, 1.0);
            at++;
            low_cut.step(in);
            high_cut.step(low_cut.high);
            high_cut_2.step(high_cut.low);
            return high_cut_2.low * gain(how.swell_db * (1 - full));
        };
        run_filter(out, step, true);
        return out;
    };
}

Source scattered(Scatter how, Source source) {
    return [=](Take &take) {
        Wave out(frames(take.length_s), 0.0f);
        size_t count = std::max<size_t>(1, size_t(std::lround(how.a_second * take.length_s)));
        for (size_t i = 0; i < count; i++) {
            double at = (double(i) + (1 - how.even) * take.rng.unit()) / double(count) * double(out.size());
            Wave one = source(take);
            double by = gain(-how.vary_db * take.rng.unit());
            if (!take.ring && size_t(at) + one.size() > out.size()) one.resize(out.size() - size_t(at));
            mix(out, one, size_t(at), by, take.ring);
        }
        return out;
    };
}

Source paced(int times, Curve level, Source source) {
    return [=](Take &take) {
        Wave out = source(take);
        for (size_t i = 0; i < out.size(); i++) {
            double along = double(i) / double(out.size()) * times;
            out[i] = float(out[i] * level(along - std::floor(along)));
        }
        return out;
    };
}

Source howl(Band band, double q) {
    return [=](Take &take) {
        Wave out(frames(take.length_s));
        for (float &sample : out) sample = float(take.rng.noise());
        Drift pitch(take.weather, take.length_s, 0.45, 0, 1), level(take.weather, take.length_s, 0.6, 0.15, 1);
        MovingFilter throat;
        size_t at = out.size() - std::min(out.size(), frames(2.5));
        auto step = [&](double in) {
            if (at == out.size()) at = 0;
            if (at % 64 == 0) throat.tune(band.low_hz * std::pow(band.high_hz / band.low_hz, pitch.at(double(at))), q);
            throat.step(in);
            return throat.band * level.at(double(at++));
        };
        run_filter(out, step, true);
        return out;
    };
}

Source engine(Engine how) {
    return [=](Take &take) {
        const bool ring = how.length_s <= 0;
        const double length_s = ring ? take.length_s : how.length_s;
        Wave strokes(frames(length_s), 0.0f), out(strokes.size(), 0.0f);
        constexpr std::array CYLINDERS = {1.0, 0.82, 0.93, 0.74}; // no two pull alike
        std::vector<double> starts;
        for (double at = 0; at < double(strokes.size());) {
            starts.push_back(at);
            at += RATE / how.strokes_a_second(at / double(strokes.size())) * take.rng.about(1, how.uneven);
        }
        if (ring) { // a whole number of turns of all four
            while (starts.size() % 4) starts.pop_back();
            double end = starts.back() + RATE / how.strokes_a_second(1);
            for (double &start : starts) start *= double(strokes.size()) / end;
        }
        Biquad clatter = band_pass(1700, 0.9);
        for (size_t s = 0; s < starts.size(); s++) {
            double force = CYLINDERS[s % 4] * take.rng.about(1, 0.1);
            Wave stroke(frames(0.03));
            for (size_t i = 0; i < stroke.size(); i++) {
                double t = double(i) / RATE;
                stroke[i] = float(force * ((t < 0.006 ? std::sin(t / 0.006 * TAU / 2) : 0.0) +
                                           0.3 * take.rng.noise() * std::exp(-t / 0.008) +
                                           how.clatter * clatter(take.rng.noise()) * std::exp(-t / 0.004)));
            }
            if (!ring && size_t(starts[s]) + stroke.size() > strokes.size()) break;
            mix(strokes, stroke, size_t(starts[s]), 1, ring);
        }
        MovingFilter pipe;
        Biquad chest = band_pass(90, 1.6), block = band_pass(180, 2), hood = band_pass(400, 1.6);
        Biquad low_cut = high_pass(75);
        size_t at = ring ? out.size() - std::min(out.size(), frames(2.5)) : 0;
        run_filter(
            strokes,
            [&](double in) {
                if (at == out.size()) at = 0;
                double along = double(at) / double(out.size());
                if (at % 32 == 0) pipe.tune(how.open_hz(along), 0.7);
                at++;
                pipe.step(0.3 * chest(in) + 1.2 * block(in) + 3 * hood(in) + 0.2 * in);
                return low_cut(pipe.low) * how.level(along);
            },
            ring);
        return strokes;
    };
}

} // namespace sounds
