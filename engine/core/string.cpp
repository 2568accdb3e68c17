#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/packed_byte_array.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>
#include <godot_cpp/variant/string.hpp>

#include "engine/core/utf8.h"

#include <cstdlib>

// The memory of strings, conversion from and to UTF-8, searching and cutting. For numbers, upper and lower case, and
// paths, see string_parts.cpp.

namespace godot {

using engine::next_code_point;

String::Buffer *String::allocate(int64_t capacity) {
    // Large capacities are rounded up to a multiple of this, so that a text of similar length can reuse the memory.
    constexpr int64_t LARGE_STEP = 8192;
    if (capacity > LARGE_STEP) capacity += LARGE_STEP - 1 - (capacity - 1) % LARGE_STEP;
    Buffer *fresh =
        static_cast<Buffer *>(std::malloc(offsetof(Buffer, text) + size_t(capacity + 1) * sizeof(char32_t)));
    if (!fresh) std::abort();
    fresh->refs = 1;
    fresh->hash = 0;
    fresh->length = 0;
    fresh->capacity = capacity;
    fresh->text[0] = 0;
    return fresh;
}

void String::release() {
    if (--buffer->refs == 0) std::free(buffer);
    buffer = nullptr;
}

// Gives this text a buffer of its own, with room for `capacity` code points.
void String::own(int64_t capacity) {
    if (!buffer) {
        buffer = allocate(capacity);
        return;
    }
    if (buffer->refs == 1) {
        buffer->hash = 0;
        if (buffer->capacity >= capacity) return;
        capacity = std::max(capacity, buffer->capacity + buffer->capacity / 2);
        void *grown =
            std::realloc(static_cast<void *>(buffer), offsetof(Buffer, text) + size_t(capacity + 1) * sizeof(char32_t));
        if (!grown) std::abort();
        buffer = static_cast<Buffer *>(grown);
        buffer->capacity = capacity;
        return;
    }
    Buffer *fresh = allocate(std::max(capacity, buffer->length));
    std::memcpy(fresh->text, buffer->text, size_t(buffer->length + 1) * sizeof(char32_t));
    fresh->length = buffer->length;
    release();
    buffer = fresh;
}

String::String(const char *ascii) {
    if (!ascii || !*ascii) return;
    const size_t length = std::strlen(ascii);
    *this = String::utf8(ascii, int64_t(length));
#ifdef ENGINE_IS_STRICT
    if (unlikely(!engine::is_ascii(ascii, length)))
        ERR_PRINT(String("The binding garbles this text, so write U\"...\" or String::utf8(): ") + *this);
#endif
}

String::String(const char32_t *text) : String(text ? std::u32string_view(text) : std::u32string_view()) {}

String::String(std::u32string_view text) {
    if (text.empty()) return;
    buffer = allocate(int64_t(text.size()));
    std::memcpy(buffer->text, text.data(), text.size() * sizeof(char32_t));
    buffer->text[text.size()] = 0;
    buffer->length = int64_t(text.size());
}

String &String::operator=(const String &other) {
    internal::check_assignment(this, &other, buffer);
    Buffer *theirs = other.buffer; // may be this string's own buffer
    if (theirs) theirs->refs++;
    if (buffer) release();
    buffer = theirs;
    return *this;
}

String String::utf8(const char *text, int64_t length) {
    String result;
    if (!text) return result;
    size_t size = length < 0 ? std::strlen(text) : strnlen(text, size_t(length));
    if (size >= 3 && !std::memcmp(text, "\xEF\xBB\xBF", 3)) { // the byte order mark isn't part of the text
        text += 3;
        size -= 3;
    }
    if (!size) return result;
    const char *end = text + size;
    if (engine::is_ascii(text, size)) {
        result.buffer = allocate(int64_t(size));
        char32_t *out = result.buffer->text;
        for (size_t i = 0; i < size; i++) out[i] = uint8_t(text[i]);
        out[size] = 0;
        result.buffer->length = int64_t(size);
        return result;
    }
    int64_t count = 0;
    for (const char *at = text; at < end; count++) next_code_point(at, end);
    result.buffer = allocate(count);
    char32_t *out = result.buffer->text;
    for (const char *at = text; at < end;) *out++ = next_code_point(at, end);
    *out = 0;
    result.buffer->length = count;
    return result;
}

String String::chr(int64_t code) {
    if (code == 0) return String();
    char32_t one =
        code > 0 && code <= 0x10FFFF && engine::is_code_point(uint32_t(code)) ? char32_t(code) : engine::REPLACEMENT;
    return String(std::u32string_view(&one, 1));
}

CharString String::utf8() const {
    std::string bytes;
    bytes.reserve(size_t(length()));
    for (char32_t code : view()) engine::append_utf8(bytes, code);
    return CharString(std::move(bytes));
}

PackedByteArray String::to_utf8_buffer() const {
    CharString bytes = utf8();
    PackedByteArray result;
    result.resize(bytes.length());
    if (bytes.length()) std::memcpy(result.ptrw(), bytes.get_data(), size_t(bytes.length()));
    return result;
}

const char32_t &String::operator[](int64_t i) const {
    static constexpr char32_t NONE = 0;
    if (likely(uint64_t(i) < uint64_t(length()))) return buffer->text[i];
    if (i != length()) _err_print_index_error("operator[]", "string", 0, i, length());
    return NONE;
}

int64_t String::hash() const {
    if (!buffer) return engine::EMPTY_HASH;
    if (!buffer->hash) buffer->hash = engine::hash_text(buffer->text, size_t(buffer->length));
    return buffer->hash;
}

String String::substr(int64_t from, int64_t count) const {
    int64_t all = length();
    if (from < 0 || from >= all || count == 0) return String();
    if (count < 0 || count > all - from) count = all - from;
    if (count == all) return *this;
    return String(view().substr(size_t(from), size_t(count)));
}

String String::left(int64_t count) const {
    if (count < 0) count += length();
    return count <= 0 ? String() : substr(0, count);
}

String String::right(int64_t count) const {
    if (count < 0) count += length();
    return count <= 0 ? String() : substr(std::max<int64_t>(0, length() - count));
}

int64_t String::find(const String &what, int64_t from) const {
    if (from < 0 || what.is_empty()) return -1;
    size_t at = view().find(what.view(), size_t(from));
    return at == std::u32string_view::npos ? -1 : int64_t(at);
}

int64_t String::rfind(const String &what, int64_t from) const {
    if (what.is_empty()) return -1;
    size_t at = view().rfind(what.view(), from < 0 ? std::u32string_view::npos : size_t(from));
    return at == std::u32string_view::npos ? -1 : int64_t(at);
}

int64_t String::count(const String &what) const {
    int64_t found = 0;
    for (int64_t at = find(what); at >= 0; at = find(what, at + what.length())) found++;
    return found;
}

bool String::begins_with(const String &what) const { return view().starts_with(what.view()); }
bool String::ends_with(const String &what) const { return view().ends_with(what.view()); }

String String::replace(const String &what, const String &with) const {
    int64_t found = count(what);
    if (!found) return *this;
    String result;
    int64_t size = length() + found * (with.length() - what.length());
    if (!size) return result;
    result.buffer = allocate(size);
    char32_t *out = result.buffer->text;
    std::u32string_view rest = view(), old = what.view(), fresh = with.view();
    for (size_t at = rest.find(old); at != rest.npos; at = rest.find(old)) {
        out += rest.copy(out, at);
        out += fresh.copy(out, fresh.size());
        rest.remove_prefix(at + old.size());
    }
    out += rest.copy(out, rest.size());
    *out = 0;
    result.buffer->length = size;
    return result;
}

String String::insert(int64_t at, const String &what) const {
    at = std::clamp<int64_t>(at, 0, length());
    return left(at) + what + substr(at);
}

String String::repeat(int64_t times) const {
    String result;
    if (times <= 0 || is_empty()) return result;
    result.own(length() * times);
    for (int64_t i = 0; i < times; i++) result += *this;
    return result;
}

String String::operator+(const String &other) const {
    if (other.is_empty()) return *this;
    if (is_empty()) return other;
    String result;
    int64_t mine = length(), theirs = other.length();
    result.buffer = allocate(mine + theirs);
    std::memcpy(result.buffer->text, buffer->text, size_t(mine) * sizeof(char32_t));
    std::memcpy(result.buffer->text + mine, other.buffer->text, size_t(theirs + 1) * sizeof(char32_t));
    result.buffer->length = mine + theirs;
    return result;
}

String &String::operator+=(const String &other) {
    if (other.is_empty()) return *this;
    if (is_empty() && (!buffer || buffer->capacity < other.length())) return *this = other;
    String source = other; // `other` may be this very string
    int64_t mine = length(), theirs = source.length();
    own(mine + theirs);
    std::memcpy(buffer->text + mine, source.buffer->text, size_t(theirs + 1) * sizeof(char32_t));
    buffer->length = mine + theirs;
    return *this;
}

String &String::operator+=(char32_t code) {
    if (!code) return *this;
    int64_t mine = length();
    own(mine + 1);
    buffer->text[mine] = engine::is_code_point(code) ? code : engine::REPLACEMENT;
    buffer->text[mine + 1] = 0;
    buffer->length = mine + 1;
    return *this;
}

bool String::operator==(const char *utf8) const {
    if (!utf8) return is_empty();
    const char *end = utf8 + std::strlen(utf8);
    std::u32string_view mine = view();
    if (size_t(end - utf8) < mine.size()) return false;
    for (char32_t code : mine)
        if (utf8 == end || next_code_point(utf8, end) != code) return false;
    return utf8 == end;
}

PackedStringArray String::split(const String &delimiter, bool allow_empty, int64_t maximum) const {
    PackedStringArray parts;
    if (is_empty()) {
        if (allow_empty) parts.push_back(String());
        return parts;
    }
    int64_t from = 0, all = length(), step = delimiter.length();
    while (true) {
        int64_t to = step ? find(delimiter, from) : from + 1;
        if (to < 0 || to >= all || (maximum > 0 && parts.size() == maximum)) {
            String last = substr(from);
            if (allow_empty || !last.is_empty()) parts.push_back(last);
            return parts;
        }
        if (allow_empty || to > from) parts.push_back(substr(from, to - from));
        from = to + step;
    }
}

String String::get_slice(const String &delimiter, int64_t index) const {
    if (index < 0 || is_empty() || delimiter.is_empty()) return String();
    int64_t from = 0, to = find(delimiter);
    if (to < 0) return *this;
    for (; index > 0; index--) {
        if (to < 0) return String();
        from = to + delimiter.length();
        to = find(delimiter, from);
    }
    return to < 0 ? substr(from) : substr(from, to - from);
}

String String::join(const PackedStringArray &parts) const {
    String result;
    int64_t size = length() * std::max<int64_t>(0, parts.size() - 1);
    for (const String &part : parts) size += part.length();
    if (!size) return result;
    result.own(size);
    for (int64_t i = 0; i < parts.size(); i++) {
        if (i) result += *this;
        result += parts[i];
    }
    return result;
}

// "*" stands for any number of characters, "?" for exactly one. After a mismatch, the latest "*" takes in one more
// character, and matching goes on from there.
bool String::match(const String &pattern) const {
    std::u32string_view text = view(), wild = pattern.view();
    size_t at = 0, p = 0, star = wild.npos, star_at = 0;
    while (at < text.size()) {
        if (p < wild.size() && wild[p] == '*') {
            star = p++;
            star_at = at;
        } else if (p < wild.size() && (wild[p] == '?' || wild[p] == text[at])) {
            p++;
            at++;
        } else if (star != wild.npos) {
            p = star + 1;
            at = ++star_at;
        } else {
            return false;
        }
    }
    while (p < wild.size() && wild[p] == '*') p++;
    return p == wild.size();
}

} // namespace godot
