#pragma once

#include <godot_cpp/core/literal.hpp>
#include <godot_cpp/variant/string.hpp>

namespace godot {

namespace internal {
struct NameHash;
struct NameEntry {
    String text;
    uint32_t hash; // the same as String::hash() of the text
    uint32_t refs;
    NameEntry *next; // next entry in the same bucket of the table
};
} // namespace internal

// An interned string: compared and hashed by pointer.
class StringName {
    friend struct internal::NameHash;
    friend class String;
    friend class Variant;
    friend struct engine::Inside;

    using Entry = internal::NameEntry;
    Entry *entry = internal::no_content(); // null for the empty name

    static Entry *intern(const String &text);
    static Entry *intern(const char *utf8);
    static Entry *intern(const char *utf8, uint64_t tag); // for literals; `tag`: a hash made at compile time
    static void forget(Entry *entry);
    const String &text() const {
        static const String empty;
        return entry ? entry->text : empty;
    }

public:
    StringName() = default;
    template <typename T>
        requires(std::is_pointer_v<T> && std::is_convertible_v<T, const char *>)
    StringName(const T &utf8) : entry(utf8 ? intern(utf8) : nullptr) {}
    template <size_t N> [[gnu::always_inline]] StringName(const char (&utf8)[N]) {
        uint64_t tag = internal::tag_of_literal(utf8, std::make_index_sequence<N - 1>());
        entry = __builtin_constant_p(tag) ? intern(utf8, tag) : intern(utf8);
    }
    StringName(const char *utf8, bool /* is_static */) : StringName(utf8) {}
    StringName(const String &text) : entry(intern(text)) {}
    template <std::same_as<Variant> V>
    explicit StringName(const V &value) : StringName(value.operator godot::StringName()) {}
    StringName(const StringName &other) : entry(other.entry) {
        if (entry) entry->refs++;
    }
    StringName(StringName &&other) noexcept : entry(other.entry) { other.entry = nullptr; }
    ~StringName() {
        if (entry && --entry->refs == 0) forget(entry);
    }
    StringName &operator=(const StringName &other) {
        internal::check_assignment(this, &other, entry);
        if (other.entry) other.entry->refs++;
        if (entry && --entry->refs == 0) forget(entry);
        entry = other.entry;
        return *this;
    }
    StringName &operator=(StringName &&other) noexcept {
        Entry *mine = entry;
        entry = other.entry;
        other.entry = mine;
        return *this;
    }

    bool is_empty() const { return !entry; }
    int64_t length() const { return text().length(); }
    int64_t hash() const { return entry ? entry->hash : 5381; }

    bool operator==(const StringName &other) const { return entry == other.entry; }
    bool operator!=(const StringName &other) const { return entry != other.entry; }
    bool operator==(const String &other) const { return text() == other; }
    bool operator!=(const String &other) const { return !(text() == other); }
    bool operator<(const StringName &other) const { return text() < other.text(); }
    String operator+(const String &other) const { return text() + other; }
    String operator+(const StringName &other) const { return text() + other.text(); }
    bool begins_with(const String &what) const { return text().begins_with(what); }
    bool contains(const String &what) const { return text().contains(what); }
};

inline String::String(const StringName &name) : String(name.text()) {}
inline bool String::operator==(const StringName &name) const { return *this == name.text(); }
inline String operator+(const char *a, const StringName &b) { return String(a) + String(b); }

namespace internal {
struct NameHash { // for an unordered_map with names as its keys
    size_t operator()(const StringName &name) const noexcept {
        return size_t(reinterpret_cast<uintptr_t>(name.entry) >> 4) * 0x9E3779B97F4A7C15ull >> 16;
    }
};
} // namespace internal

} // namespace godot
