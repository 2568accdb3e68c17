#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <string>
#include <string_view>

// How values are written as text: for print, %s, JSON numbers and keys built from values. Equal content gives equal
// text.

namespace engine {

using Text = std::u32string;

inline void append_ascii(Text &out, std::string_view ascii) {
    for (const char c : ascii) out += char32_t(c); // append() would first build a temporary string
}

// Returns -1 if `c` isn't a hexadecimal digit.
constexpr int hex_value(char32_t c) {
    if (c >= '0' && c <= '9') return int(c - '0');
    if (c >= 'a' && c <= 'f') return int(c - 'a') + 10;
    return c >= 'A' && c <= 'F' ? int(c - 'A') + 10 : -1;
}

void append_int(Text &out, int64_t number);
// Writes the number with up to `digits` significant digits, without an exponent or trailing zeros. The digits before
// the decimal point are always written in full.
void append_number(Text &out, double number, int digits = 15);
// As String::num() writes it: by default with 15 digits, of which 14 or fewer are decimals.
void append_decimals(Text &out, double number, int decimals = -1);
// Like printf's "%.*f".
void append_fixed(Text &out, double number, int decimals);
void append_escaped(Text &out, std::u32string_view text); // like String::c_escape()

// Quotes texts only inside containers, unless `quoted` is set.
void append_value(Text &out, const godot::Variant &value, bool quoted = false, int depth = 0);

// A container may contain itself, so nothing descends deeper than this.
constexpr int MAX_DEPTH = 512;

} // namespace engine
