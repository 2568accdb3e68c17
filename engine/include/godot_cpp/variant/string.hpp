#pragma once

#include <godot_cpp/core/strict.hpp>
#include <godot_cpp/variant/char_string.hpp>

#include <string_view>

namespace godot {

class PackedByteArray;
class PackedStringArray;
class StringName;
class Variant;

// Text as UTF-32 code points, with copy on write. `const char *` is UTF-8.
class String {
    friend class StringName;
    friend struct engine::Inside;

    struct Buffer {
        uint32_t refs;
        uint32_t hash; // 0: not computed yet
        int64_t length;
        int64_t capacity;
        char32_t text[1]; // `length` code points and a zero
    };
    Buffer *buffer = internal::no_content(); // null for the empty text

    static Buffer *allocate(int64_t capacity);
    void release();
    void own(int64_t capacity);
    explicit String(std::u32string_view text);
    std::u32string_view view() const {
        return buffer ? std::u32string_view(buffer->text, size_t(buffer->length)) : std::u32string_view();
    }

public:
    String() = default;
    String(const char *utf8);
    String(const char32_t *text);
    String(const String &other) : buffer(other.buffer) {
        if (buffer) buffer->refs++;
    }
    String(String &&other) noexcept : buffer(other.buffer) { other.buffer = nullptr; }
    String(const StringName &name);
    template <std::same_as<Variant> V> explicit String(const V &value) : String(value.operator godot::String()) {}
    ~String() {
        if (buffer) release();
    }
    String &operator=(const String &other);
    String &operator=(String &&other) noexcept {
        Buffer *mine = buffer;
        buffer = other.buffer;
        other.buffer = mine;
        return *this;
    }
    String &operator=(const char *utf8) { return *this = String(utf8); }

    static String utf8(const char *text, int64_t length = -1);
    static String chr(int64_t code);
    static String num(double number, int64_t decimals = -1);
    static String num_int64(int64_t number, int64_t base = 10, bool capitalize_hex = false);
    static String num_uint64(uint64_t number, int64_t base = 10, bool capitalize_hex = false);

    CharString utf8() const;
    CharString ascii() const { return utf8(); }
    PackedByteArray to_utf8_buffer() const; // no terminator
    const char32_t *ptr() const { return buffer ? buffer->text : U""; }

    int64_t length() const { return buffer ? buffer->length : 0; }
    bool is_empty() const { return !buffer || buffer->length == 0; }
    const char32_t &operator[](int64_t i) const;
    int64_t unicode_at(int64_t i) const { return (*this)[i]; }

    String substr(int64_t from, int64_t length = -1) const;
    String left(int64_t length) const; // negative: all but that many characters at the end
    String right(int64_t length) const;
    int64_t find(const String &what, int64_t from = 0) const;
    int64_t rfind(const String &what, int64_t from = -1) const;
    int64_t count(const String &what) const;
    bool contains(const String &what) const { return find(what) >= 0; }
    bool begins_with(const String &what) const;
    bool ends_with(const String &what) const;
    String replace(const String &what, const String &with) const;
    String insert(int64_t at, const String &what) const;
    String repeat(int64_t times) const;
    String to_upper() const;
    String to_lower() const;
    String strip_edges(bool left = true, bool right = true) const;
    String trim_prefix(const String &prefix) const;
    String trim_suffix(const String &suffix) const;
    String pad_zeros(int64_t digits) const;
    String c_escape() const;
    String get_file() const;
    String get_base_dir() const;
    String get_basename() const;
    String get_extension() const;
    String path_join(const String &file) const;
    PackedStringArray split(const String &delimiter = "", bool allow_empty = true, int64_t maximum = 0) const;
    String get_slice(const String &delimiter, int64_t index) const;
    String join(const PackedStringArray &parts) const; // this text is the separator
    bool match(const String &pattern) const;           // with "*" and "?"; case-sensitive

    int64_t to_int() const;
    double to_float() const;
    int64_t hex_to_int() const;
    bool is_valid_int() const;
    bool is_valid_hex_number(bool with_prefix = false) const;
    int64_t hash() const; // 32 bits
    String md5_text() const;

    String operator+(const String &other) const;
    String operator+(char32_t code) const { return *this + chr(code); }
    String &operator+=(const String &other);
    String &operator+=(const char *other) { return *this += String(other); }
    String &operator+=(char32_t code);
    String operator%(const Variant &values) const; // fills in the placeholders; an Array holds one value for each

    bool operator==(const String &other) const {
        return buffer == other.buffer || (length() == other.length() &&
                                          !__builtin_memcmp(ptr(), other.ptr(), size_t(length()) * sizeof(char32_t)));
    }
    bool operator!=(const String &other) const { return !(*this == other); }
    bool operator==(const char *utf8) const;
    bool operator!=(const char *utf8) const { return !(*this == utf8); }
    bool operator==(const StringName &name) const;
    bool operator!=(const StringName &name) const { return !(*this == name); }
    bool operator<(const String &other) const { return view() < other.view(); }
    bool operator>(const String &other) const { return other < *this; }
    bool operator<=(const String &other) const { return !(other < *this); }
    bool operator>=(const String &other) const { return !(*this < other); }
};

inline String operator+(const char *a, const String &b) { return String(a) + b; }
inline String operator+(char32_t a, const String &b) { return String::chr(a) + b; }
inline bool operator==(const char *a, const String &b) { return b == a; }
inline bool operator!=(const char *a, const String &b) { return b != a; }

String itos(int64_t number);

} // namespace godot

#include <godot_cpp/variant/string_name.hpp>
