#include <godot_cpp/variant/string.hpp>

#include "engine/core/inside.h"
#include "engine/core/text_forms.h"
#include "engine/core/utf8.h"

#include <openssl/evp.h>

#include <charconv>

// Upper and lower case, padding, paths, and conversions between numbers and texts.

namespace godot {

namespace {

bool is_digit(char32_t c) { return c >= '0' && c <= '9'; }

// Unicode blocks where capital and small letters alternate; the capitals are the even or the odd codes.
struct Alternating {
    char32_t from, to;
    char32_t capital_parity;
};
constexpr Alternating ALTERNATING[] = {
    {0x100, 0x12F, 0}, {0x132, 0x137, 0}, {0x139, 0x148, 1},   {0x14A, 0x177, 0},
    {0x179, 0x17E, 1}, {0x1CD, 0x1DC, 1}, {0x1DE, 0x1EF, 0},   {0x1F8, 0x21F, 0},
    {0x222, 0x233, 0}, {0x3D8, 0x3EF, 0}, {0x460, 0x481, 0},   {0x48A, 0x4BF, 0},
    {0x4C1, 0x4CE, 1}, {0x4D0, 0x52F, 0}, {0x1E00, 0x1E95, 0}, {0x1EA0, 0x1EFF, 0},
};
const Alternating *alternating(char32_t c) {
    for (const Alternating &block : ALTERNATING)
        if (c >= block.from && c <= block.to) return &block;
    return nullptr;
}

char32_t upper(char32_t c) {
    if (c < 0x80) return c >= 'a' && c <= 'z' ? c - 32 : c;
    if ((c >= 0xE0 && c <= 0xFE && c != 0xF7) || (c >= 0x3B1 && c <= 0x3CB && c != 0x3C2) || (c >= 0x430 && c <= 0x44F))
        return c - 32;
    if (c >= 0x450 && c <= 0x45F) return c - 80;
    if (c >= 0x561 && c <= 0x586) return c - 48;
    switch (c) {
    case 0xFF: return 0x178;
    case 0x3AC: return 0x386;
    case 0x3AD:
    case 0x3AE:
    case 0x3AF: return c - 37;
    case 0x3C2: return 0x3A3;
    case 0x3CC: return 0x38C;
    case 0x3CD:
    case 0x3CE: return c - 63;
    }
    const Alternating *block = alternating(c);
    return block && (c & 1) != block->capital_parity ? c - 1 : c;
}

char32_t lower(char32_t c) {
    if (c < 0x80) return c >= 'A' && c <= 'Z' ? c + 32 : c;
    if ((c >= 0xC0 && c <= 0xDE && c != 0xD7) || (c >= 0x391 && c <= 0x3AB && c != 0x3A2) || (c >= 0x410 && c <= 0x42F))
        return c + 32;
    if (c >= 0x400 && c <= 0x40F) return c + 80;
    if (c >= 0x531 && c <= 0x556) return c + 48;
    switch (c) {
    case 0x130: return 'i';
    case 0x178: return 0xFF;
    case 0x386: return 0x3AC;
    case 0x388:
    case 0x389:
    case 0x38A: return c + 37;
    case 0x38C: return 0x3CC;
    case 0x38E:
    case 0x38F: return c + 63;
    }
    const Alternating *block = alternating(c);
    return block && (c & 1) == block->capital_parity ? c + 1 : c;
}

template <typename F> String mapped(const String &text, F change) {
    std::u32string_view old = engine::view(text);
    size_t first = 0;
    while (first < old.size() && change(old[first]) == old[first]) first++;
    if (first == old.size()) return text;
    engine::Text fresh(old);
    for (size_t i = first; i < fresh.size(); i++) fresh[i] = change(fresh[i]);
    return engine::Inside::text(fresh);
}

} // namespace

String String::to_upper() const { return mapped(*this, upper); }
String String::to_lower() const { return mapped(*this, lower); }

String String::strip_edges(bool left, bool right) const {
    std::u32string_view text = view();
    size_t from = 0, to = text.size();
    while (left && from < to && text[from] <= 32) from++;
    while (right && to > from && text[to - 1] <= 32) to--;
    return from == 0 && to == text.size() ? *this : String(text.substr(from, to - from));
}

String String::trim_prefix(const String &prefix) const { return begins_with(prefix) ? substr(prefix.length()) : *this; }
String String::trim_suffix(const String &suffix) const {
    return ends_with(suffix) ? left(length() - suffix.length()) : *this;
}

String String::pad_zeros(int64_t digits) const {
    int64_t sign = length() && (buffer->text[0] == '-' || buffer->text[0] == '+');
    int64_t whole = find(".");
    if (whole < 0) whole = length();
    return digits <= whole - sign ? *this : left(sign) + String("0").repeat(digits - (whole - sign)) + substr(sign);
}

String String::c_escape() const {
    engine::Text out;
    engine::append_escaped(out, view());
    return String(out);
}

String String::get_file() const {
    size_t slash = view().find_last_of(U"/\\");
    return slash == std::u32string_view::npos ? *this : substr(int64_t(slash) + 1);
}

String String::get_base_dir() const {
    size_t slash = view().find_last_of(U"/\\");
    if (slash == std::u32string_view::npos) return String();
    size_t scheme = view().find(U"://");
    size_t root = scheme != std::u32string_view::npos ? scheme + 3 : view()[0] == '/' ? 1 : 0;
    return String(view().substr(0, std::max(slash, root)));
}

String String::get_extension() const {
    size_t dot = view().rfind('.'), slash = view().find_last_of(U"/\\");
    if (dot == std::u32string_view::npos || (slash != std::u32string_view::npos && slash > dot)) return String();
    return substr(int64_t(dot) + 1);
}

String String::get_basename() const {
    size_t dot = view().rfind('.'), slash = view().find_last_of(U"/\\");
    if (dot == std::u32string_view::npos || (slash != std::u32string_view::npos && slash > dot)) return *this;
    return String(view().substr(0, dot));
}

String String::path_join(const String &file) const {
    if (is_empty()) return file;
    return ends_with("/") || file.begins_with("/") ? *this + file : *this + "/" + file;
}

// Reads digits and a leading "-", stops at a decimal point and skips everything else: "join_12" is 12.
int64_t String::to_int() const {
    uint64_t number = 0;
    bool negative = false;
    for (char32_t c : view()) {
        if (is_digit(c)) {
            if (number > (uint64_t(INT64_MAX) - (c - '0')) / 10) return negative ? INT64_MIN : INT64_MAX;
            number = number * 10 + (c - '0');
        } else if (c == '-' && number == 0) {
            negative = !negative;
        } else if (c == '.') {
            break;
        }
    }
    return negative ? -int64_t(number) : int64_t(number);
}

double String::to_float() const {
    std::u32string_view text = view();
    size_t at = 0;
    while (at < text.size() && text[at] <= 32) at++;
    bool negative = at < text.size() && text[at] == '-';
    if (negative || (at < text.size() && text[at] == '+')) at++;
    // Copies only characters that can belong to a number, so that neither "inf" nor a long text reaches
    // std::from_chars.
    std::string ascii;
    for (; at < text.size(); at++) {
        char32_t c = text[at];
        bool sign = (c == '-' || c == '+') && !ascii.empty() && ascii.back() == 'e';
        if (c == 'E') c = 'e';
        if (!is_digit(c) && c != '.' && c != 'e' && !sign) break;
        ascii += char(c);
    }
    double number = 0;
    auto [end, fault] = std::from_chars(ascii.data(), ascii.data() + ascii.size(), number);
    if (fault == std::errc::result_out_of_range) number = std::strtod(ascii.c_str(), nullptr); // gives 0 or infinity
    return negative ? -number : number;
}

int64_t String::hex_to_int() const {
    std::u32string_view text = view();
    bool negative = text.starts_with('-');
    if (negative) text.remove_prefix(1);
    if (text.starts_with(U"0x") || text.starts_with(U"0X")) text.remove_prefix(2);
    uint64_t number = 0;
    for (char32_t c : text) {
        int digit = engine::hex_value(c);
        if (digit < 0) return 0;
        number = number << 4 | uint64_t(digit);
    }
    return int64_t(negative ? 0 - number : number);
}

bool String::is_valid_int() const {
    std::u32string_view text = view();
    if (text.starts_with('-') || text.starts_with('+')) text.remove_prefix(1);
    for (char32_t c : text)
        if (!is_digit(c)) return false;
    return !text.empty();
}

// Digits only, no sign: the game checks signatures from other players with this.
bool String::is_valid_hex_number(bool with_prefix) const {
    std::u32string_view text = view();
    if (with_prefix) {
        if (!text.starts_with(U"0x") && !text.starts_with(U"0X")) return false;
        text.remove_prefix(2);
    }
    for (char32_t c : text)
        if (engine::hex_value(c) < 0) return false;
    return !text.empty();
}

String String::md5_text() const {
    CharString bytes = utf8();
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned int size = 0;
    EVP_Digest(bytes.get_data(), size_t(bytes.length()), digest, &size, EVP_md5(), nullptr);
    engine::Text out;
    for (unsigned int i = 0; i < size; i++) {
        out += U"0123456789abcdef"[digest[i] >> 4];
        out += U"0123456789abcdef"[digest[i] & 15];
    }
    return String(out);
}

String String::num(double number, int64_t decimals) {
    engine::Text out;
    engine::append_decimals(out, number, int(std::min<int64_t>(decimals, 32)));
    return String(out);
}

String String::num_uint64(uint64_t number, int64_t base, bool capitalize_hex) {
    char digits[64];
    char *end = std::to_chars(digits, digits + sizeof(digits), number, int(std::clamp<int64_t>(base, 2, 36))).ptr;
    String text = utf8(digits, end - digits);
    return capitalize_hex ? text.to_upper() : text;
}

String String::num_int64(int64_t number, int64_t base, bool capitalize_hex) {
    String digits = num_uint64(number < 0 ? 0 - uint64_t(number) : uint64_t(number), base, capitalize_hex);
    return number < 0 ? "-" + digits : digits;
}

String itos(int64_t number) { return String::num_int64(number); }

} // namespace godot
