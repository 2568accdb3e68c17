#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string>

// UTF-8, and the hashes of texts. An ASCII text has the same hash whether it is stored as bytes or as code points.

namespace engine {

constexpr char32_t REPLACEMENT = 0xFFFD;

constexpr bool is_code_point(uint32_t code) { return code < 0xD800 || (code > 0xDFFF && code <= 0x10FFFF); }

inline bool is_ascii(const char *text, size_t length) {
    uint64_t seen = 0, word;
    size_t i = 0;
    for (; i + 8 <= length; i += 8) {
        std::memcpy(&word, text + i, 8);
        seen |= word;
    }
    for (; i < length; i++) seen |= uint8_t(text[i]);
    return !(seen & 0x8080808080808080ull);
}

// Reads one code point and moves `at` past it. Each invalid byte gives one U+FFFD.
inline char32_t next_code_point(const char *&at, const char *end) {
    uint8_t lead = uint8_t(*at++);
    if (lead < 0x80) return lead;
    int more = lead >= 0xF0 && lead < 0xF5 ? 3 : lead >= 0xE0 && lead < 0xF0 ? 2 : lead >= 0xC2 && lead < 0xE0 ? 1 : 0;
    if (!more || end - at < more) return REPLACEMENT;
    uint32_t code = lead & (0x3Fu >> more);
    for (int i = 0; i < more; i++) {
        uint8_t byte = uint8_t(at[i]);
        if ((byte & 0xC0) != 0x80) return REPLACEMENT;
        code = code << 6 | (byte & 0x3F);
    }
    static constexpr uint32_t LOWEST[] = {0, 0x80, 0x800, 0x10000};
    if (code < LOWEST[more] || !is_code_point(code)) return REPLACEMENT;
    at += more;
    return code;
}

inline void append_utf8(std::string &out, char32_t code) {
    if (code < 0x80) {
        out += char(code);
        return;
    }
    if (!is_code_point(code)) code = REPLACEMENT;
    if (code < 0x800) {
        out += char(0xC0 | code >> 6);
    } else {
        if (code < 0x10000) {
            out += char(0xE0 | code >> 12);
        } else {
            out += char(0xF0 | code >> 18);
            out += char(0x80 | (code >> 12 & 0x3F));
        }
        out += char(0x80 | (code >> 6 & 0x3F));
    }
    out += char(0x80 | (code & 0x3F));
}

// hash = hash * 33 + code point, starting at 5381 and wrapping. Computed for four code points at a time, because single
// steps would each have to wait for the one before.
constexpr uint32_t EMPTY_HASH = 5381;
template <typename C> uint32_t hash_text(const C *text, size_t length) {
    using U = std::make_unsigned_t<std::conditional_t<sizeof(C) == 1, char, uint32_t>>;
    uint32_t hash = EMPTY_HASH;
    size_t i = 0;
    for (; i + 4 <= length; i += 4)
        hash =
            hash * 1185921u + (U(text[i]) * 35937u + U(text[i + 1]) * 1089u + (U(text[i + 2]) * 33u + U(text[i + 3])));
    for (; i < length; i++) hash = hash * 33u + U(text[i]);
    return hash;
}

inline uint32_t hash_int(uint64_t number) { return uint32_t((number * 0x9E3779B97F4A7C15ull) >> 32); }

inline bool equals_ascii(const char32_t *text, const char *ascii, size_t length) {
    typedef uint8_t Bytes __attribute__((vector_size(4)));
    typedef uint32_t Codes __attribute__((vector_size(16)));
    if (length < 4) {
        for (size_t i = 0; i < length; i++)
            if (text[i] != uint8_t(ascii[i])) return false;
        return true;
    }
    Codes difference = {};
    for (size_t i = 0;; i = i + 8 <= length ? i + 4 : length - 4) { // the last four may overlap the ones before
        Bytes bytes;
        Codes codes;
        std::memcpy(&bytes, ascii + i, 4);
        std::memcpy(&codes, text + i, 16);
        difference |= codes ^ __builtin_convertvector(bytes, Codes);
        if (i + 4 == length) break;
    }
    uint64_t halves[2];
    std::memcpy(halves, &difference, 16);
    return !(halves[0] | halves[1]);
}

} // namespace engine
