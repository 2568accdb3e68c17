#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

class HashingContext : public RefCounted {
    GDCLASS(HashingContext, RefCounted)

    void *context = nullptr;

protected:
    static void _bind_methods();

public:
    enum HashType { HASH_MD5, HASH_SHA1, HASH_SHA256 };

    ~HashingContext() override;
    Error start(HashType type);
    Error update(const PackedByteArray &chunk);
    PackedByteArray finish();
};

} // namespace godot
