#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <string>
#include <string_view>
#include <vector>

// A remote call as bytes: the lengths of path and name, the number of arguments, then path, name and arguments.
// Different versions of the game understand each other as long as their nodes and methods have the same names.

namespace engine {

constexpr size_t LARGEST_MESSAGE = 8 << 20; // bytes
constexpr int DEEPEST_ARGUMENT = 32;

struct RemoteCall {
    std::string_view path, method; // UTF-8; they point into the bytes given to read()
    int argument_count = 0;

private:
    const uint8_t *at = nullptr, *end = nullptr;

public:
    // False when the bytes aren't a valid call. Arguments are read separately, so a refused call costs next to nothing.
    bool read(const uint8_t *data, size_t size);
    bool read_arguments(std::vector<godot::Variant> &arguments);
};

// False when a value can't be sent or is too long.
bool write_call(std::string &bytes, std::string_view path, std::string_view method,
                const godot::Variant *const *arguments, int count);

} // namespace engine
