#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

class Crypto : public RefCounted {
    GDCLASS(Crypto, RefCounted)

protected:
    static void _bind_methods();

public:
    PackedByteArray generate_random_bytes(int64_t size);
};

} // namespace godot
