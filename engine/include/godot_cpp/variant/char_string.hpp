#pragma once

#include <string>

namespace godot {

// UTF-8 text with a terminator, for everything that takes a `const char *`.
class CharString {
    std::string bytes;

public:
    CharString() = default;
    explicit CharString(std::string bytes) : bytes(std::move(bytes)) {}
    const char *get_data() const { return bytes.c_str(); }
    const char *ptr() const { return bytes.c_str(); }
    int64_t length() const { return int64_t(bytes.size()); }
    int64_t size() const { return int64_t(bytes.size()) + 1; } // with the terminator
    const std::string &str() const { return bytes; }
};

} // namespace godot
