#pragma once

#include <godot_cpp/core/strict.hpp>
#include <godot_cpp/core/walker.hpp>

#include <cstdint>
#include <initializer_list>

namespace godot {

class Callable;
class Variant;

struct ArrayData {
    uint32_t refs = 0;
    Variant *values = nullptr;
    int64_t size = 0;
    int64_t gap = 0;  // free places in front of `values`, left by pop_front
    int64_t room = 0; // capacity, counted from `values`
};

// A handle to shared content: assigning it, or passing it as an argument or in a Variant, never copies the content.
// Only duplicate() does.
class Array {
    friend class Variant;
    friend struct engine::Inside;
    mutable ArrayData *data = internal::no_content(); // created when first written to or shared

    ArrayData *share() const { // returns the content, created if missing, with one more reference
        if (!data) data = make_data();
        data->refs++;
        return data;
    }
    static ArrayData *make_data();
    static void destroy(ArrayData *data);
    static Variant &outside(int64_t i, int64_t size);
    explicit Array(ArrayData *data) : data(data) {}
    const Variant *first() const { return data ? data->values : nullptr; }
    inline const Variant *last() const; // in variant.hpp

public:
    Array() = default;
    Array(std::initializer_list<Variant> values);
    Array(const Array &other) : data(other.share()) {}
    Array(Array &&other) noexcept : data(other.data) { other.data = nullptr; }
    ~Array() {
        if (data && --data->refs == 0) destroy(data);
    }
    Array &operator=(const Array &other) {
        internal::check_assignment(this, &other, data);
        ArrayData *old = data;
        data = other.share();
        if (old && --old->refs == 0) destroy(old);
        return *this;
    }
    Array &operator=(Array &&other) noexcept {
        ArrayData *mine = data;
        data = other.data;
        other.data = mine;
        return *this;
    }
    template <typename... A> static Array make(const A &...values); // in variant.hpp

    int64_t size() const { return data ? data->size : 0; }
    bool is_empty() const { return size() == 0; }
    void clear();
    // An index outside the array returns nil and logs an error.
    inline Variant &operator[](int64_t i); // in variant.hpp
    inline const Variant &operator[](int64_t i) const;
    inline const Variant &get(int64_t i) const;
    void set(int64_t i, const Variant &value);
    const Variant &front() const;
    const Variant &back() const;

    void push_back(const Variant &value);
    void append(const Variant &value) { push_back(value); }
    void append_array(const Array &values);
    void push_front(const Variant &value);
    int64_t insert(int64_t at, const Variant &value);
    Variant pop_back(); // nil when empty
    Variant pop_front();
    void remove_at(int64_t i);
    void erase(const Variant &value); // removes only the first equal entry
    int64_t resize(int64_t count);    // new entries are nil
    void fill(const Variant &value);

    bool has(const Variant &value) const { return find(value) >= 0; }
    int64_t find(const Variant &value, int64_t from = 0) const;
    int64_t count(const Variant &value) const;
    Array slice(int64_t from, int64_t to = INT64_MAX, int64_t step = 1, bool deep = false) const;
    Array duplicate(bool deep = false) const;
    void reverse();
    void sort();                              // stable; numbers by value, texts by code point
    void sort_custom(const Callable &before); // stable; an inconsistent comparison does no harm
    void shuffle();
    Variant pick_random() const;
    int64_t hash() const;

    bool operator==(const Array &other) const; // compares the contents
    bool operator!=(const Array &other) const { return !(*this == other); }

    // The array must not change its size inside a loop over it.
    internal::Walker<Variant> begin() const { return internal::Walker<Variant>(first()); }
    internal::Walker<Variant> end() const { return internal::Walker<Variant>(last()); }
};

} // namespace godot
