#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace godot {
class Container;
class Control;
class ScrollContainer;
} // namespace godot

namespace engine {

// Pending layout work: controls whose minimum size may have changed, containers to sort (they place their children),
// and lists whose scroll position must be clamped. It is all done together, and costs nothing if nothing has changed.
class Layout {
    // Instance ids, grouped by depth in the tree, so that one pass from the deepest controls up updates all minimum
    // sizes, and one pass from the root down sorts the containers.
    struct Queue {
        std::vector<std::vector<uint64_t>> levels;
        int count = 0;

        void add(size_t depth, uint64_t id);
    };
    Queue minimums, sorts;
    std::vector<uint64_t> scrolls;
    bool settling = false, deferred = false;

    static Layout &get();
    void wake();
    void apply_minimums();
    void run_sorts();
    void clamp_scrolls();
    void drop_rest();

public:
    static void queue_minimum(godot::Control *control);
    static void queue_sort(godot::Container *container);
    static void queue_scroll(godot::ScrollContainer *container);
    static bool is_settled();
    // Does all pending work, in several rounds if necessary, until the sizes no longer change.
    static void settle();
};

} // namespace engine
