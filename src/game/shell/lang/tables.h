#pragma once

#include <iterator>

// The translation's tables, in UTF-8, English first. Keep the same spaces, line breaks and signs on both sides.
struct TextPair {
    const char *english;
    const char *arabic;
};

extern const TextPair WORDS_DATA[], PATTERNS_DATA[], LATE_DATA[];
extern const int WORDS_COUNT, PATTERNS_COUNT, LATE_COUNT;
