#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

// A PCG32 generator. The same seed gives the same numbers on every machine, in Godot as here. The shared map's scenery
// depends on that.
class RandomNumberGenerator : public RefCounted {
    GDCLASS(RandomNumberGenerator, RefCounted)

    int64_t seed = 0;
    uint64_t state = 0;

protected:
    static void _bind_methods();

public:
    RandomNumberGenerator() { randomize(); }

    void set_seed(int64_t new_seed);
    int64_t get_seed() const { return seed; }
    void randomize(); // takes a seed from the system

    int64_t randi(); // 0 to 4294967295
    double randf();  // 0 to 1
    double randf_range(double from, double to);
    int64_t randi_range(int64_t from, int64_t to); // both ends included
};

} // namespace godot
