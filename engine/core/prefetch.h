#pragma once

#include <cstddef>

namespace engine {

// A frame visits thousands of small objects all over the heap, and most of its time is waiting for them. A loop that
// knows who comes some turns later asks for that one now.
inline constexpr size_t TURNS_AHEAD = 4;

template <typename T> void prefetch(const T *object, size_t bytes = sizeof(T)) {
    constexpr size_t CACHE_LINE = 64;
    if (!object) return;
    for (size_t at = 0; at < bytes; at += CACHE_LINE) __builtin_prefetch(reinterpret_cast<const char *>(object) + at);
}

} // namespace engine
