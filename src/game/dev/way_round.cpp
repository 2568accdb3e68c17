#include "src/game/dev/way_round.h"

#include "src/game/places.h"
#include "src/game/player.h"

#include <deque>

static constexpr float CELL_M = .4f, CLEARANCE_M = .4f, AT_TARGET_M = 1;
static constexpr float SIDE_ROOM_M = 24; // the search extends one area to the west and east of the start and the target

namespace {

// Remembers for each cell the one from which the search reached it.
class Grid {
public:
    static constexpr int FREE = -1, BLOCKED = -2;

    explicit Grid(const Rect2 &ground)
        : origin(ground.position), columns(int(ground.size.x / CELL_M) + 1), rows(int(ground.size.y / CELL_M) + 1),
          came_from(size_t(columns * rows), FREE) {}

    int cell_at(const Vector2 &p) const {
        const Vector2 cells = ((p - origin) / CELL_M).round();
        return CLAMP(int(cells.y), 0, rows - 1) * columns + CLAMP(int(cells.x), 0, columns - 1);
    }
    Vector2 middle(int cell) const { return origin + Vector2(float(cell % columns), float(cell / columns)) * CELL_M; }

    void block(const Rect2 &solid) {
        const int first = cell_at(solid.position), last = cell_at(solid.get_end());
        for (int row = first / columns; row <= last / columns; row++)
            for (int column = first % columns; column <= last % columns; column++)
                if (const int cell = row * columns + column; solid.has_point(middle(cell))) came_from[cell] = BLOCKED;
    }

    // In a corner between two solids the player's own cell is blocked, so the search starts from a free one beside it.
    int free_cell_near(const Vector2 &p) const {
        for (const float down : {0.f, CELL_M, -CELL_M})
            for (const float across : {0.f, CELL_M, -CELL_M})
                if (const int cell = cell_at(p + Vector2(across, down)); came_from[cell] == FREE) return cell;
        return cell_at(p);
    }

    // Searches breadth first. Returns the cell at the target, or FREE if there is no way to it.
    int search(int start, const Vector2 &target) {
        came_from[start] = start;
        for (std::deque<int> open = {start}; !open.empty(); open.pop_front()) {
            const int cell = open.front();
            if (middle(cell).distance_to(target) < AT_TARGET_M) return cell;
            for (const Vector2 &step : {Vector2(0, -1), Vector2(0, 1), Vector2(-1, 0), Vector2(1, 0)}) {
                const int next = cell_at(middle(cell) + step * CELL_M);
                if (came_from[next] != FREE) continue;
                came_from[next] = cell;
                open.push_back(next);
            }
        }
        return FREE;
    }

    Array corners_to(int cell) const {
        Array corners;
        for (int heading = 0; came_from[cell] != cell; cell = came_from[cell])
            if (const int step = cell - came_from[cell]; std::exchange(heading, step) != step)
                corners.push_front(on_ground(middle(cell)));
        return corners;
    }

private:
    Vector2 origin;
    int columns, rows;
    std::vector<int> came_from;
};

} // namespace

Array way_round(const Player &player, const Vector3 &target) {
    const Vector2 from(player.get_position().x, player.get_position().z), to(target.x, target.z);
    const Rect2 &land = player.is_apart(player.get_position()) ? player.service_rect : player.home_rect;
    const float west = MAX(MIN(from.x, to.x) - SIDE_ROOM_M, land.position.x);
    const float east = MIN(MAX(from.x, to.x) + SIDE_ROOM_M, land.get_end().x);
    if (east <= west) return Array();

    Grid grid(Rect2(west, land.position.y, east - west, land.size.y));
    for (const Rect2 solid : player.solids) grid.block(solid.grow(CLEARANCE_M));
    const int end = grid.search(grid.free_cell_near(from), to);
    return end == Grid::FREE ? Array() : grid.corners_to(end);
}
