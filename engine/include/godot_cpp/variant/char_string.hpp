#pragma once

#include <godot_cpp/core/defs.hpp>

#include <string>

namespace godot {

// UTF-8 text with a terminator, for everything that takes a `const char *`.
class CharString {
    friend class String;
    friend struct engine::Inside;
    std::string bytes;
    explicit CharString(std::string bytes) : bytes(std::move(bytes)) {}

public:
    CharString() = default;
    const char *get_data() const { return bytes.c_str(); }
    const char *ptr() const { return bytes.c_str(); }
    int length() const { return int(bytes.size()); }
    int size() const { return int(bytes.size()) + 1; } // with the terminator
};

} // namespace godot
