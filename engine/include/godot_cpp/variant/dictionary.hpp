#pragma once

#include <godot_cpp/variant/array.hpp>

#include <cstddef>
#include <string_view>

namespace godot {

class String;
class StringName;
class Variant;
struct DictionaryEntry; // in variant.hpp

struct DictionaryData {
    static constexpr uint32_t FEW = 8;

    uint32_t refs = 0;
    uint32_t size = 0;
    DictionaryEntry *first = nullptr, *last = nullptr; // in the order of their adding
    DictionaryEntry **buckets = few;
    uint32_t mask = FEW - 1;
    DictionaryEntry *few[FEW] = {}; // the buckets of a small one
};

// A shared handle like Array. Keeps the order in which keys were added. References to values stay good until their
// key is erased, so `d["a"] = d["b"]` is safe. Literal keys (`d["pos"]`) are looked up without making a String.
class Dictionary {
    friend class Variant;
    mutable DictionaryData *data = nullptr; // made when first written to or shared

    DictionaryData *share() const {
        if (!data) data = make_data();
        data->refs++;
        return data;
    }
    static DictionaryData *make_data();
    static void destroy(DictionaryData *data);
    explicit Dictionary(DictionaryData *data) : data(data) {}
    Variant &at_literal(std::string_view key);
    const Variant *find_literal(std::string_view key) const;

public:
    Dictionary() = default;
    Dictionary(const Dictionary &other) : data(other.share()) {}
    Dictionary(Dictionary &&other) noexcept : data(other.data) { other.data = nullptr; }
    ~Dictionary() {
        if (data && --data->refs == 0) destroy(data);
    }
    Dictionary &operator=(const Dictionary &other) {
        DictionaryData *old = data;
        data = other.share();
        if (old && --old->refs == 0) destroy(old);
        return *this;
    }
    Dictionary &operator=(Dictionary &&other) noexcept {
        DictionaryData *mine = data;
        data = other.data;
        other.data = mine;
        return *this;
    }

    int64_t size() const { return data ? data->size : 0; }
    bool is_empty() const { return size() == 0; }
    void clear();

    Variant &operator[](const Variant &key);             // creates the entry
    const Variant &operator[](const Variant &key) const; // nil when missing
    template <size_t N>
    Variant &operator[](const char (&key)[N]) { return at_literal(text_of(key)); }
    template <size_t N>
    const Variant &operator[](const char (&key)[N]) const { return value_or_nil(find_literal(text_of(key))); }

    const Variant *find(const Variant &key) const; // null when missing
    template <size_t N>
    const Variant *find(const char (&key)[N]) const { return find_literal(text_of(key)); }

    bool has(const Variant &key) const { return find(key) != nullptr; }
    template <size_t N>
    bool has(const char (&key)[N]) const { return find_literal(text_of(key)) != nullptr; }

    Variant get(const Variant &key, const Variant &fallback) const; // never creates
    template <size_t N>
    Variant get(const char (&key)[N], const Variant &fallback) const; // in variant.hpp
    Variant get(const Variant &key) const;
    template <size_t N>
    Variant get(const char (&key)[N]) const; // in variant.hpp
    void set(const Variant &key, const Variant &value);

    bool erase(const Variant &key);
    bool has_all(const Array &keys) const;
    Array keys() const; // snapshots
    Array values() const;
    void merge(const Dictionary &other, bool overwrite = false);
    Dictionary duplicate(bool deep = false) const;
    Variant find_key(const Variant &value) const;
    int64_t hash() const;

    bool operator==(const Dictionary &other) const; // by content, in any order
    bool operator!=(const Dictionary &other) const { return !(*this == other); }
    bool is_same_instance(const Dictionary &other) const;

    // Walks the entries in order without a snapshot. The entry just visited may be erased, others not.
    class Iterator {
        DictionaryEntry *entry = nullptr;
        DictionaryEntry *next = nullptr;

    public:
        Iterator() = default;
        inline explicit Iterator(DictionaryEntry *entry); // in variant.hpp
        inline const Variant &key() const;
        inline Variant &value() const;
        inline Iterator &operator++();
        const Iterator &operator*() const { return *this; }
        bool operator!=(const Iterator &other) const { return entry != other.entry; }
        bool operator==(const Iterator &other) const { return entry == other.entry; }
    };
    inline Iterator begin() const;
    Iterator end() const { return Iterator(); }

private:
    static const Variant &value_or_nil(const Variant *value);
    // Up to the zero: a literal's length is known when compiling, and a buffer may hold less than it could.
    template <size_t N>
    static std::string_view text_of(const char (&key)[N]) { return {key, __builtin_strlen(key)}; }
};

} // namespace godot
