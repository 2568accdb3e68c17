#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

#include <vector>

namespace godot {

// Positions are code points. A group that isn't part of the match has the text "" and the positions -1.
class RegExMatch : public RefCounted {
    GDCLASS(RegExMatch, RefCounted)
    friend class RegEx;

    struct Span {
        int64_t start = -1, end = -1;
    };
    String subject;
    std::vector<Span> groups; // 0 is the whole match

    Span group_at(int64_t group) const {
        return group >= 0 && group < int64_t(groups.size()) ? groups[size_t(group)] : Span();
    }

protected:
    static void _bind_methods();

public:
    String get_string(int64_t group = 0) const;
    int64_t get_start(int64_t group = 0) const { return group_at(group).start; }
    int64_t get_end(int64_t group = 0) const { return group_at(group).end; }
};

} // namespace godot
