#pragma once

#include <cstddef>

namespace engine {

// A frame visits thousands of small objects all over the heap and spends most of its time waiting for their memory. A
// loop that knows which object it will reach TURNS_AHEAD iterations later can request that object's memory early.
inline constexpr size_t TURNS_AHEAD = 4;

template <typename T> void prefetch(const T *object, size_t bytes = sizeof(T)) {
    constexpr size_t CACHE_LINE = 64;
    if (!object) return;
    for (size_t at = 0; at < bytes; at += CACHE_LINE) __builtin_prefetch(reinterpret_cast<const char *>(object) + at);
}

} // namespace engine
