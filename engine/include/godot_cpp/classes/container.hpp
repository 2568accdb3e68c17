#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

// Lays out its children. This "sorting" is deferred, happens only after a change and sets nothing but positions and
// sizes.
class Container : public Control {
    GDCLASS(Container, Control)

    friend class Control;
    friend class engine::Layout;
    bool sort_queued = false;
    bool sort_needed = false; // the layout is out of date; a hidden container is sorted once it is shown

protected:
    static void _bind_methods();
    void _notification(int what);
    void _on_children_changed() override;

    // The visible controls among the children, in order.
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
    // Depending on its size flags, the child fills the rectangle or gets its minimum size inside it. `rect` is always
    // measured from the left; in a right-to-left container it is mirrored here.
    void fit_child_in_rect(Control *child, const Rect2 &rect);
};

} // namespace godot
