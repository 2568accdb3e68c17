/*
 * Supplies random numbers from two separate sources. A RandomNumberGenerator is repeatable: each
 * draw builds a Pcg32 from the stored state and must write the advanced state back, or the same
 * number would come again. The UtilityFunctions share one global generator, which hands out the
 * system's numbers until seed() switches it to a PCG.
 */
#include <godot_cpp/classes/random_number_generator.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include "engine/core/random.h"

#include <chrono>
#include <unistd.h>

namespace engine {

int64_t seed_from_system() {
    int64_t seed;
    if (getentropy(&seed, sizeof(seed)) != 0) seed = std::chrono::steady_clock::now().time_since_epoch().count();
    return seed;
}

} // namespace engine

namespace godot {

void RandomNumberGenerator::set_seed(int64_t new_seed) {
    // Keeps the seed as given, while draws advance only the state. Setting the same seed again
    // therefore restarts the same sequence.
    seed = new_seed;
    engine::Pcg32 generator;
    generator.seed(seed);
    state = generator.state;
}

void RandomNumberGenerator::randomize() { set_seed(engine::seed_from_system()); }

int64_t RandomNumberGenerator::randi() {
    engine::Pcg32 generator{state};
    uint32_t draw = generator.next();
    state = generator.state;
    // Widened from unsigned 32 bits, so the result is never negative.
    return draw;
}

double RandomNumberGenerator::randf() {
    engine::Pcg32 generator{state};
    // unit() takes two draws, so randf() moves the state two steps where randi() moves it one.
    // Changing that would shift all later numbers of a seed.
    const float number = generator.unit();
    state = generator.state;
    return number;
}

double RandomNumberGenerator::randf_range(double from, double to) {
    // Calculated in float on purpose: double would round differently and give other numbers for
    // the same seed.
    return float(randf()) * (float(to) - float(from)) + float(from);
}

int64_t RandomNumberGenerator::randi_range(int64_t from, int64_t to) {
    // Equal bounds return without a draw and leave the state alone. For 1 to 6, a draw of 10 gives
    // 1 + 10 % 6 = 5.
    return from == to ? from : engine::between(uint32_t(randi()), from, to);
}

void RandomNumberGenerator::_bind_methods() {
    BIND_PROPERTY(RandomNumberGenerator, seed);
    ClassDB::bind_method(D_METHOD("randomize"), &RandomNumberGenerator::randomize);
    ClassDB::bind_method(D_METHOD("randi"), &RandomNumberGenerator::randi);
    ClassDB::bind_method(D_METHOD("randf"), &RandomNumberGenerator::randf);
    ClassDB::bind_method(D_METHOD("randf_range", "from", "to"), &RandomNumberGenerator::randf_range);
    ClassDB::bind_method(D_METHOD("randi_range", "from", "to"), &RandomNumberGenerator::randi_range);
}

namespace {

// The game's session ids and device tokens are drawn here, so the numbers come straight from the system's generator: a
// PCG's next numbers can be worked out from a few earlier ones. After seed(), a PCG supplies the numbers instead.
struct GlobalGenerator {
    engine::Pcg32 seeded;
    bool is_seeded = false;
    // The unused numbers are block[0] to block[left - 1]; they are taken from the end, and 0 means
    // that the block must be refilled.
    uint32_t left = 0;
    uint32_t block[64]; // 256 bytes: the most that the system gives at once

    uint32_t next() {
        if (is_seeded) return seeded.next();
        if (!left) {
            if (getentropy(block, sizeof(block)) != 0) {
                seed(engine::seed_from_system());
                return seeded.next();
            }
            left = uint32_t(std::size(block));
        }
        uint32_t draw = block[--left];
        // A number that has been handed out doesn't stay in memory.
        block[left] = 0;
        return draw;
    }
    void seed(int64_t seed) {
        seeded.seed(seed);
        is_seeded = true;
    }
};
// Initialised at compile time, so static initialisers elsewhere can already draw from it.
constinit GlobalGenerator global = {};

} // namespace

// Returns to the system's numbers, beginning with those still unused in the block.
void UtilityFunctions::randomize() { global.is_seeded = false; }
void UtilityFunctions::seed(int64_t seed) { global.seed(seed); }
int64_t UtilityFunctions::randi() { return global.next(); }
// Takes one draw, unlike RandomNumberGenerator::randf(). A draw of 2147483648 gives 0.5, and the
// largest draw stays just below 1.
double UtilityFunctions::randf() { return double(global.next()) / 0x1p32; }
double UtilityFunctions::randf_range(double from, double to) { return from + (to - from) * randf(); }
int64_t UtilityFunctions::randi_range(int64_t from, int64_t to) { return engine::between(global.next(), from, to); }

} // namespace godot
