#include <godot_cpp/variant/node_path.hpp>
#include <godot_cpp/variant/string_name.hpp>

#include "engine/core/inside.h"
#include "engine/core/utf8.h"

#include <cstdlib>

// The table of all interned names. It is never destroyed: names in statics are released after the engine has stopped.

namespace godot {

namespace {

struct Table {
    internal::NameEntry **buckets = nullptr;
    size_t mask = 0;
    size_t count = 0;
};
constinit Table table;

// Most names are made from the same literals again and again. A literal's tag, computed at compile time, leads straight
// to the entry. Each Literal keeps its entry alive.
struct Literal {
    uint64_t tag;
    internal::NameEntry *entry;
};
constexpr int LITERAL_BITS = 12;
constinit Literal literals[1 << LITERAL_BITS] = {};

size_t slot_of(uint32_t hash) { return size_t(hash * 0x9E3779B1u >> 7); }

void grow() {
    size_t size = table.buckets ? (table.mask + 1) * 2 : 4096;
    auto **buckets = static_cast<internal::NameEntry **>(std::calloc(size, sizeof(void *)));
    if (!buckets) std::abort();
    for (size_t i = 0; table.buckets && i <= table.mask; i++) {
        for (internal::NameEntry *entry = table.buckets[i], *next; entry; entry = next) {
            next = entry->next;
            internal::NameEntry *&bucket = buckets[slot_of(entry->hash) & (size - 1)];
            entry->next = bucket;
            bucket = entry;
        }
    }
    std::free(table.buckets);
    table.buckets = buckets;
    table.mask = size - 1;
}

} // namespace

StringName::Entry *StringName::intern(const String &text) {
    if (text.is_empty()) return nullptr;
    if (table.count >= table.mask) grow();
    uint32_t hash = uint32_t(text.hash());
    Entry *&bucket = table.buckets[slot_of(hash) & table.mask];
    for (Entry *entry = bucket; entry; entry = entry->next) {
        if (entry->hash == hash && entry->text == text) {
            entry->refs++;
            return entry;
        }
    }
    table.count++;
    return bucket = new Entry{text, hash, 1, bucket};
}

StringName::Entry *StringName::intern(const char *utf8) {
    size_t length = std::strlen(utf8);
    if (!engine::is_ascii(utf8, length)) return intern(String::utf8(utf8, int64_t(length)));
    uint32_t hash = engine::hash_text(utf8, length);
    for (Entry *entry = table.buckets ? table.buckets[slot_of(hash) & table.mask] : nullptr; entry;
         entry = entry->next) {
        if (entry->hash == hash && size_t(entry->text.length()) == length &&
            engine::equals_ascii(entry->text.ptr(), utf8, length)) {
            entry->refs++;
            return entry;
        }
    }
    return intern(String(utf8));
}

StringName::Entry *StringName::intern(const char *utf8, uint64_t tag) {
    Literal &slot = literals[tag >> (64 - LITERAL_BITS)];
    if (likely(slot.tag == tag && slot.entry)) {
        slot.entry->refs++;
        return slot.entry;
    }
    Entry *entry = intern(utf8);
    if (!entry) return nullptr;
    entry->refs++;
    if (slot.entry && --slot.entry->refs == 0) forget(slot.entry);
    slot = {tag, entry};
    return entry;
}

void StringName::forget(Entry *entry) {
    Entry **link = &table.buckets[slot_of(entry->hash) & table.mask];
    while (*link != entry) link = &(*link)->next;
    *link = entry->next;
    table.count--;
    delete entry;
}

std::vector<StringName> NodePath::names() const {
    std::vector<StringName> parts;
    const String nodes = path.get_slice(":", 0);
    std::u32string_view rest = engine::view(nodes);
    while (!rest.empty()) {
        size_t to = std::min(rest.find(U'/'), rest.size());
        if (to) parts.emplace_back(engine::Inside::text(rest.substr(0, to)));
        rest.remove_prefix(std::min(to + 1, rest.size()));
    }
    return parts;
}

} // namespace godot
