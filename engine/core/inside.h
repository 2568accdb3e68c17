#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <span>
#include <string>
#include <string_view>

// What the engine's own sources may do with its values beyond the public headers. Those offer nothing that the official
// binding lacks, so that whatever compiles here compiles there.

namespace engine {

struct Inside {
    static std::u32string_view view(const godot::String &text) { return text.view(); }
    static godot::String text(std::u32string_view view) { return godot::String(view); }
    static const godot::String &text(const godot::StringName &name) { return name.text(); }
    static const godot::String &text(const godot::NodePath &path) { return path.path; }
    static godot::String text(const godot::Callable &callable) { return callable; }
    static std::vector<godot::StringName> names(const godot::NodePath &path) { return path.names(); }
    static const void *address(const godot::StringName &name) { return name.entry; }
    static const std::string &bytes(const godot::CharString &text) { return text.bytes; }
    static std::span<const godot::Variant> values(const godot::Array &array) { return {array.first(), array.last()}; }
    static godot::DictionaryEntry *first(const godot::Dictionary &dictionary) {
        return dictionary.data ? dictionary.data->first : nullptr;
    }
    // Reads the String inside a Variant without copying it.
    static const godot::String &string(const godot::Variant &value) { return value.in_place<godot::String>(); }
    static bool same(const godot::Variant &a, const godot::Variant &b) { // the same content, not an equal one
        const bool shared = a.type == godot::Variant::ARRAY || a.type == godot::Variant::DICTIONARY;
        return shared ? a.type == b.type && a.pointer == b.pointer : a == b;
    }
    static uint64_t object_id(const godot::Variant &value) { return value.get_object_id(); } // also of a freed one
};

inline std::u32string_view view(const godot::String &text) { return Inside::view(text); }
inline std::string utf8(const godot::String &text) { return Inside::bytes(text.utf8()); }

// `for (const auto &entry : entries(dictionary))` goes through the entries in order, without a snapshot. The entry just
// visited may be erased, but no other.
class entries {
    godot::Dictionary dictionary; // held, as it may be a temporary

public:
    explicit entries(const godot::Dictionary &dictionary) : dictionary(dictionary) {}

    class Iterator {
        godot::DictionaryEntry *entry, *next;

    public:
        explicit Iterator(godot::DictionaryEntry *entry) : entry(entry), next(entry ? entry->next : nullptr) {}
        godot::DictionaryEntry &operator*() const { return *entry; }
        Iterator &operator++() { return *this = Iterator(next); }
        bool operator!=(const Iterator &other) const { return entry != other.entry; }
    };
    Iterator begin() const { return Iterator(Inside::first(dictionary)); }
    Iterator end() const { return Iterator(nullptr); }
};

} // namespace engine
