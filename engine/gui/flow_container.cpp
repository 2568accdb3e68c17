/*
 * Lays out children from left to right and starts a new line when the next one no longer fits.
 * _break_lines makes that decision for both _get_minimum_size and the sorting in _notification, so
 * the reserved height and the actual layout follow the same rule. The minimum height depends on
 * the current width, which is why a resize has to update it.
 */
#include "engine/core/names.h"
#include "engine/gui/shares.h"

#include <godot_cpp/classes/flow_container.hpp>

namespace godot {

struct FlowContainer::Line {
    std::vector<engine::Track> places;
    // `width` includes the separations between the children; `height` is that of the tallest
    // child.
    real_t width = 0, height = 0;
};

void FlowContainer::_bind_methods() { BIND_PROPERTY(FlowContainer, alignment); }

void FlowContainer::set_alignment(AlignmentMode mode) {
    if (alignment == mode) return;
    alignment = mode;
    queue_sort();
}

std::vector<FlowContainer::Line> FlowContainer::_break_lines(real_t width) const {
    real_t separation = real_t(get_theme_constant(ENGINE_NAME("h_separation")));
    std::vector<Line> lines;
    _each_child([&](const Control *child) {
        Vector2 minimum = child->get_combined_minimum_size();
        // With a width of 100, a separation of 4 and three children 40 wide, the first two take
        // 84; the third would need 128 and starts a new line. A child wider than the container
        // gets a line to itself. The 0.01 absorbs rounding errors.
        if (lines.empty() || lines.back().width + separation + minimum.x > width + 0.01f)
            lines.emplace_back();
        else
            lines.back().width += separation;
        Line &line = lines.back();
        line.places.push_back({minimum.x, bool(child->get_h_size_flags() & SIZE_EXPAND)});
        line.width += minimum.x;
        line.height = MAX(line.height, minimum.y);
    });
    return lines;
}

Vector2 FlowContainer::_get_minimum_size() const {
    Vector2 size;
    _each_child([&](const Control *child) { size.x = MAX(size.x, child->get_combined_minimum_size().x); });
    // Before the first layout the size may still be 0, so lines are at least as wide as the widest
    // child.
    std::vector<Line> lines = _break_lines(MAX(MAX(get_size().x, get_custom_minimum_size().x), size.x));
    for (const Line &line : lines) size.y += line.height;
    if (!lines.empty()) size.y += real_t(get_theme_constant(ENGINE_NAME("v_separation"))) * real_t(lines.size() - 1);
    return size;
}

void FlowContainer::_notification(int what) {
    if (what == NOTIFICATION_RESIZED) update_minimum_size(); // a new width may change the line breaks
    if (what != NOTIFICATION_SORT_CHILDREN) return;
    Vector2 separation(real_t(get_theme_constant(ENGINE_NAME("h_separation"))),
                       real_t(get_theme_constant(ENGINE_NAME("v_separation"))));
    std::vector<Line> lines = _break_lines(get_size().x);
    size_t row = 0, column = 0;
    Vector2 at;
    auto begin_line = [&] {
        Line &line = lines[row];
        bool something_expands = false;
        for (const engine::Track &place : line.places) something_expands |= place.expands;
        real_t free = get_size().x - line.width;
        at.x = 0;
        // Expanding children use up the free room, so the alignment counts only for lines without
        // any. With 16 left over, centering starts at 8 and end alignment at 16.
        if (something_expands)
            engine::share_room(line.places, get_size().x - separation.x * real_t(line.places.size() - 1));
        else if (alignment != ALIGNMENT_BEGIN)
            at.x = alignment == ALIGNMENT_CENTER ? Math::floor(free / 2) : free;
    };
    // Children must come in the same order as in _break_lines, since `row` and `column` pair them
    // with their places by counting.
    _each_child([&](Control *child) {
        if (row < lines.size() && column == lines[row].places.size()) {
            at.y += lines[row++].height + separation.y;
            column = 0;
        }
        if (row == lines.size()) return; // a handler showed this child during this sort, so the next one places it
        if (column == 0) begin_line();
        real_t width = lines[row].places[column++].length;
        fit_child_in_rect(child, Rect2(at, {width, lines[row].height}));
        at.x += width + separation.x;
    });
}

} // namespace godot
