#pragma once

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/strict.hpp>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <initializer_list>
#include <new>
#include <type_traits>

namespace godot {

class Array;
class Variant;

// The common base of all packed arrays. Copies share their memory until one of them is written to.
template <typename T> class PackedArray {
    struct Header {
        uint32_t refs;
        uint32_t padding;
        int64_t size;
        int64_t capacity;
        int64_t reserved;
    };
    static_assert(sizeof(Header) == 32);

    T *data = internal::no_content(); // the header is stored in front of the first entry

    static Header *header(T *data) { return reinterpret_cast<Header *>(data) - 1; }

    static T *allocate(int64_t capacity) {
        void *memory = std::malloc(sizeof(Header) + size_t(capacity) * sizeof(T));
        if (!memory) std::abort();
        Header *h = new (memory) Header{1, 0, 0, capacity, 0};
        return reinterpret_cast<T *>(h + 1);
    }
    void release() {
        if (!data) return;
        Header *h = header(data);
        if (--h->refs == 0) {
            if constexpr (!std::is_trivially_destructible_v<T>)
                for (int64_t i = 0; i < h->size; i++) data[i].~T();
            std::free(h);
        }
        data = nullptr;
    }
    [[gnu::cold, gnu::noinline]] static T &outside(int64_t i, int64_t size) {
        static T *nothing = new T; // never freed: it may still be needed while statics are destroyed
        *nothing = T();
        _err_print_index_error("operator[]", "packed array", 0, i, size);
        return *nothing;
    }
    // Gives this array memory that it shares with no other, with room for at least `capacity` entries.
    void own(int64_t capacity) {
        Header *h = data ? header(data) : nullptr;
        if (h && h->refs == 1 && h->capacity >= capacity) return;
        int64_t size = h ? h->size : 0;
        if (h && capacity > h->capacity) capacity = std::max<int64_t>(capacity, h->capacity + h->capacity / 2 + 4);
        T *fresh = allocate(std::max(capacity, size));
        if constexpr (std::is_trivially_copyable_v<T>) {
            if (size) std::memcpy(static_cast<void *>(fresh), data, size_t(size) * sizeof(T));
        } else {
            for (int64_t i = 0; i < size; i++) new (fresh + i) T(data[i]);
        }
        header(fresh)->size = size;
        release();
        data = fresh;
    }

public:
    PackedArray() = default;
    PackedArray(std::initializer_list<T> values) {
        if (!values.size()) return;
        own(int64_t(values.size()));
        for (const T &value : values) push_back(value);
    }
    PackedArray(const PackedArray &other) : data(other.data) {
        if (data) header(data)->refs++;
    }
    PackedArray(PackedArray &&other) noexcept : data(other.data) { other.data = nullptr; }
    PackedArray &operator=(const PackedArray &other) {
        internal::check_assignment(this, &other, data);
        T *theirs = other.data; // read before release(): an array may be assigned to itself
        if (theirs) header(theirs)->refs++;
        release();
        data = theirs;
        return *this;
    }
    PackedArray &operator=(PackedArray &&other) noexcept {
        std::swap(data, other.data);
        return *this;
    }
    ~PackedArray() { release(); }

    int64_t size() const { return data ? header(data)->size : 0; }
    bool is_empty() const { return size() == 0; }
    const T *ptr() const { return data; }
    T *ptrw() {
        if (data) own(size());
        return data;
    }
    const T *begin() const { return data; }
    const T *end() const { return data + size(); }

    // An index outside the array gives an empty value and an error line, so that packets from strangers are safe to
    // read.
    const T &operator[](int64_t i) const {
        if (unlikely(uint64_t(i) >= uint64_t(size()))) return outside(i, size());
        return data[i];
    }
    T &operator[](int64_t i) {
        if (unlikely(uint64_t(i) >= uint64_t(size()))) return outside(i, size());
        own(size());
        return data[i];
    }
    const T &get(int64_t i) const { return (*this)[i]; }
    void set(int64_t i, const T &value) { (*this)[i] = value; }

    void clear() { release(); }
    int64_t resize(int64_t count) { // new entries are zero
        if (count < 0) return 31;   // ERR_INVALID_PARAMETER
        int64_t old = size();
        if (count == old) return 0;
        if (count == 0) {
            release();
            return 0;
        }
        own(std::max(count, old));
        if constexpr (std::is_trivially_copyable_v<T>) {
            if (count > old) std::memset(static_cast<void *>(data + old), 0, size_t(count - old) * sizeof(T));
        } else {
            for (int64_t i = old; i < count; i++) new (data + i) T();
            for (int64_t i = count; i < old; i++) data[i].~T();
        }
        header(data)->size = count;
        return 0;
    }
    void reserve(int64_t capacity) {
        if (capacity > size()) own(capacity);
    }
    bool push_back(const T &value) {
        T copy = value; // `value` may be an entry of this array
        int64_t count = size();
        own(count + 1);
        new (data + count) T(std::move(copy));
        header(data)->size = count + 1;
        return false;
    }
    bool append(const T &value) { return push_back(value); }
    void append_array(const PackedArray &other) {
        PackedArray source = other;
        int64_t count = size(), more = source.size();
        if (!more) return;
        if (!count) {
            *this = source;
            return;
        }
        own(count + more);
        if constexpr (std::is_trivially_copyable_v<T>)
            std::memcpy(static_cast<void *>(data + count), source.data, size_t(more) * sizeof(T));
        else
            for (int64_t i = 0; i < more; i++) new (data + count + i) T(source.data[i]);
        header(data)->size = count + more;
    }
    int64_t insert(int64_t at, const T &value) {
        if (at < 0 || at > size()) return 31;
        push_back(value);
        std::rotate(data + at, data + size() - 1, data + size());
        return 0;
    }
    void remove_at(int64_t i) {
        if (uint64_t(i) >= uint64_t(size())) return;
        own(size());
        std::move(data + i + 1, data + size(), data + i);
        resize(size() - 1);
    }
    void fill(const T &value) {
        own(size());
        std::fill(data, data + size(), value);
    }
    int64_t find(const T &value, int64_t from = 0) const {
        for (int64_t i = std::max<int64_t>(from, 0); i < size(); i++)
            if (data[i] == value) return i;
        return -1;
    }
    bool has(const T &value) const { return find(value) >= 0; }
    void reverse() {
        own(size());
        std::reverse(data, data + size());
    }
    void sort() {
        own(size());
        std::stable_sort(data, data + size());
    }
    bool operator==(const PackedArray &other) const {
        return data == other.data || (size() == other.size() && std::equal(begin(), end(), other.begin()));
    }
    bool operator!=(const PackedArray &other) const { return !(*this == other); }

protected:
    // `from` and `to` as in Array::slice: negative ones count from the end.
    template <typename A> A sliced(int64_t from, int64_t to) const {
        int64_t count = size();
        if (from < 0) from += count;
        if (to < 0) to += count;
        from = std::clamp<int64_t>(from, 0, count);
        to = std::clamp<int64_t>(to, 0, count);
        A result;
        if (from >= to) return result;
        result.reserve(to - from);
        for (int64_t i = from; i < to; i++) result.push_back(data[i]);
        return result;
    }
};

// Declares a packed array class under its public name.
#define PACKED_ARRAY_CLASS(Name, T)                                                                                    \
    class Name : public PackedArray<T> {                                                                               \
    public:                                                                                                            \
        using PackedArray<T>::PackedArray;                                                                             \
        Name() = default;                                                                                              \
        Name(const Array &from); /* converts each element */                                                           \
        template <std::same_as<Variant> V> explicit Name(const V &value) : Name(value.operator godot::Name()) {}       \
        Name slice(int64_t from, int64_t to = INT64_MAX) const { return sliced<Name>(from, to); }                      \
        Name duplicate() const { return *this; }                                                                       \
    }

} // namespace godot
