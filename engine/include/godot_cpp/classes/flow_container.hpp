#pragma once

#include <godot_cpp/classes/container.hpp>

#include <vector>

namespace godot {

// Places its children in lines, like words in a text. Its height depends on its width.
class FlowContainer : public Container {
    GDCLASS(FlowContainer, Container)

public:
    enum AlignmentMode { ALIGNMENT_BEGIN, ALIGNMENT_CENTER, ALIGNMENT_END };

private:
    struct Line;
    AlignmentMode alignment = ALIGNMENT_BEGIN;

    std::vector<Line> _break_lines(real_t width) const;

protected:
    static void _bind_methods();
    void _notification(int what);
    Vector2 _get_minimum_size() const override;

public:
    void set_alignment(AlignmentMode mode);
    AlignmentMode get_alignment() const { return alignment; }
};

} // namespace godot
