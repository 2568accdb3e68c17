#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>

// The engine library exports everything that the game links to; the game exports only its entry point.
#define GDE_EXPORT __attribute__((visibility("default")))

#define likely(condition) __builtin_expect(!!(condition), 1)
#define unlikely(condition) __builtin_expect(!!(condition), 0)

using real_t = float;

namespace engine {
struct Inside; // engine/core/inside.h
}
