#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

// Places its children. Sorts are deferred and run only for a cause; they write position and size, nothing else.
class Container : public Control {
    GDCLASS(Container, Control)

    friend class engine::Layout;
    bool sort_queued = false;
    bool sort_needed = false; // also while it can't be seen

    void _sort_children();

protected:
    static void _bind_methods();
    void _notification(int what);
    void _child_layout_changed() override;

    // Children that take room, in order. `place` is what `fit_child_in_rect` gets, unmirrored.
    template <typename F> void _each_child(const F &visit) const;
    int _constant(const StringName &name) const { return get_theme_constant(name); }

public:
    enum { NOTIFICATION_SORT_CHILDREN = 51 };

    Container();
    void queue_sort();
    // The child's place by its size flags: it fills the rectangle, or stands in it at its minimum size.
    void fit_child_in_rect(Control *child, const Rect2 &rect);
};

template <typename F> void Container::_each_child(const F &visit) const {
    for (int i = 0, count = int(get_child_count()); i < count; i++) {
        Control *child = cast_to<Control>(get_child(i));
        if (child && child->is_visible()) visit(child);
    }
}

} // namespace godot
