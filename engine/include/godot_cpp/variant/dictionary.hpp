#pragma once

#include <godot_cpp/variant/array.hpp>

#include <cstddef>
#include <string_view>

namespace godot {

class String;
class StringName;
class Variant;
struct DictionaryData;

// A shared handle like Array. Keeps the order in which keys were added. References to values stay good until their
// key is erased, so `d["a"] = d["b"]` is safe. Literal keys (`d["pos"]`) are looked up without making a String.
class Dictionary {
    friend class Variant;
    mutable DictionaryData *data = nullptr; // made when first written to or shared

    DictionaryData *share() const;
    explicit Dictionary(DictionaryData *data) : data(data) {}
    Variant &at_literal(std::string_view key);
    const Variant *find_literal(std::string_view key) const;

public:
    Dictionary() = default;
    Dictionary(const Dictionary &other) : data(other.share()) {}
    Dictionary(Dictionary &&other) noexcept : data(other.data) { other.data = nullptr; }
    ~Dictionary();
    Dictionary &operator=(const Dictionary &other);
    Dictionary &operator=(Dictionary &&other) noexcept;

    int64_t size() const;
    bool is_empty() const { return size() == 0; }
    void clear();

    Variant &operator[](const Variant &key);             // creates the entry
    const Variant &operator[](const Variant &key) const; // nil when missing
    template <size_t N>
    Variant &operator[](const char (&key)[N]) { return at_literal({key, N - 1}); }
    template <size_t N>
    const Variant &operator[](const char (&key)[N]) const { return value_or_nil(find_literal({key, N - 1})); }

    const Variant *find(const Variant &key) const; // null when missing
    template <size_t N>
    const Variant *find(const char (&key)[N]) const { return find_literal({key, N - 1}); }

    bool has(const Variant &key) const { return find(key) != nullptr; }
    template <size_t N>
    bool has(const char (&key)[N]) const { return find_literal({key, N - 1}) != nullptr; }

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
    struct Entry;
    class Iterator {
        Entry *entry;

    public:
        explicit Iterator(Entry *entry) : entry(entry) {}
        const Variant &key() const;
        Variant &value() const;
        Iterator &operator++();
        const Iterator &operator*() const { return *this; }
        bool operator!=(const Iterator &other) const { return entry != other.entry; }
        bool operator==(const Iterator &other) const { return entry == other.entry; }
    };
    Iterator begin() const;
    Iterator end() const { return Iterator(nullptr); }

private:
    static const Variant &value_or_nil(const Variant *value);
};

} // namespace godot
