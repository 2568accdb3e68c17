#include "engine/core/names.h"
#include "engine/gui/shares.h"

#include <godot_cpp/classes/grid_container.hpp>

namespace godot {

namespace {

struct Grid {
    std::vector<engine::Track> columns, rows;
};

real_t length_of(const std::vector<engine::Track> &tracks, real_t separation) {
    real_t length = tracks.empty() ? 0 : separation * real_t(tracks.size() - 1);
    for (const engine::Track &track : tracks) length += track.length;
    return length;
}

void add_cell(Grid &grid, size_t index, size_t columns, const Control *child) {
    size_t row = index / columns, column = index % columns;
    if (grid.columns.size() <= column) grid.columns.emplace_back();
    if (grid.rows.size() <= row) grid.rows.emplace_back();
    Vector2 minimum = child->get_combined_minimum_size();
    engine::Track &across = grid.columns[column], &down = grid.rows[row];
    across.length = MAX(across.length, minimum.x);
    down.length = MAX(down.length, minimum.y);
    across.expands |= bool(child->get_h_size_flags() & Control::SIZE_EXPAND);
    down.expands |= bool(child->get_v_size_flags() & Control::SIZE_EXPAND);
}

} // namespace

void GridContainer::_bind_methods() { BIND_PROPERTY(GridContainer, columns); }

void GridContainer::set_columns(int count) {
    ERR_FAIL_COND(count < 1);
    if (columns == count) return;
    columns = count;
    update_minimum_size();
    queue_sort();
}

Vector2 GridContainer::_get_minimum_size() const {
    Grid grid;
    size_t count = 0;
    _each_child([&](const Control *child) { add_cell(grid, count++, size_t(columns), child); });
    return {length_of(grid.columns, real_t(get_theme_constant(ENGINE_NAME("h_separation")))),
            length_of(grid.rows, real_t(get_theme_constant(ENGINE_NAME("v_separation"))))};
}

void GridContainer::_notification(int what) {
    if (what != NOTIFICATION_SORT_CHILDREN) return;
    Grid grid;
    size_t count = 0;
    _each_child([&](const Control *child) { add_cell(grid, count++, size_t(columns), child); });
    if (!count) return;
    Vector2 separation(real_t(get_theme_constant(ENGINE_NAME("h_separation"))),
                       real_t(get_theme_constant(ENGINE_NAME("v_separation"))));
    engine::share_room(grid.columns, get_size().x - separation.x * real_t(grid.columns.size() - 1));
    engine::share_room(grid.rows, get_size().y - separation.y * real_t(grid.rows.size() - 1));

    size_t i = 0;
    Vector2 at;
    _each_child([&](Control *child) {
        if (i == count) return; // a handler showed this child during this layout: the next layout places it
        size_t column = i % size_t(columns), row = i / size_t(columns);
        if (column == 0) {
            at.x = 0;
            if (row) at.y += grid.rows[row - 1].length + separation.y;
        }
        fit_child_in_rect(child, Rect2(at, {grid.columns[column].length, grid.rows[row].length}));
        at.x += grid.columns[column].length + separation.x;
        i++;
    });
}

} // namespace godot
