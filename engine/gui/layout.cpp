#include "engine/gui/layout.h"

#include "engine/core/main_thread.h"

#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/scroll_container.hpp>

namespace engine {

using namespace godot;

namespace {

// The height of a wrapped text follows from its width, so two or three rounds are common. Sizes that still change after
// this many rounds never settle.
constexpr int MAX_ROUNDS = 10;

size_t depth_of(const Node *node) {
    size_t depth = 0;
    while ((node = node->get_parent())) depth++;
    return depth;
}

template <typename T> T *living(uint64_t id) { return static_cast<T *>(ObjectDB::get_instance(id)); }

} // namespace

void Layout::Queue::add(size_t depth, uint64_t id) {
    if (levels.size() <= depth) levels.resize(depth + 8);
    levels[depth].push_back(id);
    count++;
}

Layout &Layout::get() {
    static Layout layout;
    return layout;
}

// The frame's first request schedules the layout as a deferred call. Calls that are deferred later see the new sizes.
void Layout::wake() {
    if (settling || deferred) return;
    deferred = true;
    defer([] { settle(); });
}

void Layout::queue_minimum(Control *control) {
    if (control->minimum_queued) return;
    control->minimum_queued = true;
    get().minimums.add(depth_of(control), control->get_instance_id());
    get().wake();
}

void Layout::queue_sort(Container *container) {
    if (container->sort_queued) return;
    container->sort_queued = true;
    get().sorts.add(depth_of(container), container->get_instance_id());
    get().wake();
}

void Layout::queue_scroll(ScrollContainer *container) {
    std::vector<uint64_t> &waiting = get().scrolls;
    for (uint64_t id : waiting)
        if (id == container->get_instance_id()) return;
    waiting.push_back(container->get_instance_id());
    get().wake();
}

bool Layout::is_settled() {
    const Layout &layout = get();
    return !layout.minimums.count && !layout.sorts.count && layout.scrolls.empty();
}

// Children first: a parent joins the queue only if a child's minimum size has really changed.
void Layout::apply_minimums() {
    for (size_t depth = minimums.levels.size(); depth--;) {
        for (size_t i = 0; i < minimums.levels[depth].size(); i++) {
            Control *control = living<Control>(minimums.levels[depth][i]);
            if (!control) continue;
            control->minimum_queued = false;
            control->_apply_minimum();
        }
        minimums.count -= int(minimums.levels[depth].size());
        minimums.levels[depth].clear();
    }
}

// Parents first: child containers that get a new size place their own children later in the same sweep.
void Layout::run_sorts() {
    for (size_t depth = 0; depth < sorts.levels.size(); depth++) {
        size_t count = sorts.levels[depth].size(); // containers that handlers add at this level wait for the next round
        for (size_t i = 0; i < count; i++) {
            Container *container = living<Container>(sorts.levels[depth][i]);
            if (!container) continue;
            container->sort_queued = false;
            if (!container->sort_needed || !container->is_visible_in_tree()) continue; // sorted when it is shown
            container->sort_needed = false;
            container->notification(Container::NOTIFICATION_SORT_CHILDREN);
        }
        std::vector<uint64_t> &level = sorts.levels[depth];
        level.erase(level.begin(), level.begin() + ptrdiff_t(count));
        sorts.count -= int(count);
    }
}

void Layout::clamp_scrolls() {
    std::vector<uint64_t> due;
    due.swap(scrolls);
    for (uint64_t id : due)
        if (ScrollContainer *container = living<ScrollContainer>(id)) container->_layout_settled();
}

void Layout::drop_rest() {
    for (std::vector<uint64_t> &level : minimums.levels) {
        for (uint64_t id : level)
            if (Control *control = living<Control>(id)) control->minimum_queued = false;
        level.clear();
    }
    for (std::vector<uint64_t> &level : sorts.levels) {
        for (uint64_t id : level)
            if (Container *container = living<Container>(id)) container->sort_queued = false;
        level.clear();
    }
    minimums.count = sorts.count = 0;
}

void Layout::settle() {
    Layout &layout = get();
    if (layout.settling) return; // called by a handler of the running layout
    layout.deferred = false;
    if (is_settled()) return;
    layout.settling = true;
    for (int round = 0; round < MAX_ROUNDS && !is_settled(); round++) {
        layout.apply_minimums();
        layout.run_sorts();
        if (!layout.minimums.count && !layout.sorts.count) layout.clamp_scrolls();
    }
    layout.drop_rest();
    layout.settling = false;
}

} // namespace engine
