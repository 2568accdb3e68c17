#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

// Places its children. Sorts are deferred and run only for a cause; they write position and size, nothing else.
class Container : public Control {
    GDCLASS(Container, Control)

    friend class Control;
    friend class engine::Layout;
    bool sort_queued = false;
    bool sort_needed = false; // kept while the container is hidden

protected:
    static void _bind_methods();
    void _notification(int what);
    void _on_children_changed() override;

    // The children that take room, in order.
    template <typename F> void _each_child(const F &visit) const {
        for (int64_t i = 0, count = get_child_count(); i < count; i++) {
            Control *child = cast_to<Control>(get_child(i));
            if (child && child->is_visible()) visit(child);
        }
    }

public:
    enum { NOTIFICATION_SORT_CHILDREN = 51 };

    Container();
    void queue_sort();
    // The child fills the rectangle or stands in it at its minimum size, as its size flags say. Containers count from
    // the left; a right-to-left one is mirrored here.
    void fit_child_in_rect(Control *child, const Rect2 &rect);
};

} // namespace godot
