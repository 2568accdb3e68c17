#pragma once

#include <godot_cpp/classes/reg_ex_match.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot {

class RegEx : public RefCounted {
    GDCLASS(RegEx, RefCounted)

    void *code = nullptr;
    mutable int searches = 0; // searches so far; after many, the pattern is compiled to machine code

    bool match(const String &text, int64_t from, Ref<RegExMatch> &result) const;

protected:
    static void _bind_methods();

public:
    ~RegEx() override;

    static Ref<RegEx> create_from_string(const String &pattern, bool show_error = true);
    Error compile(const String &pattern, bool show_error = true);
    void clear();
    bool is_valid() const { return code; }
    Ref<RegExMatch> search(const String &text, int64_t from = 0) const; // null: no match
    // From left to right; matches don't overlap.
    TypedArray<RegExMatch> search_all(const String &text, int64_t from = 0) const;
};

} // namespace godot
