/*
 * Lays out its children along one axis, chosen by a flag rather than by the class. The flag can
 * change at any time through `set_vertical`.
 */
#pragma once

#include <godot_cpp/classes/container.hpp>

namespace godot {

class BoxContainer : public Container {
    GDCLASS(BoxContainer, Container)

public:
    enum AlignmentMode { ALIGNMENT_BEGIN, ALIGNMENT_CENTER, ALIGNMENT_END };

private:
    bool vertical = false;
    AlignmentMode alignment = ALIGNMENT_BEGIN;

protected:
    static void _bind_methods();
    void _notification(int what);
    Vector2 _get_minimum_size() const override;
    // Lets a derived class choose its starting axis; the public default constructor leaves it
    // horizontal.
    explicit BoxContainer(bool vertical) : vertical(vertical) {}

public:
    BoxContainer() = default;
    void set_alignment(AlignmentMode mode);
    AlignmentMode get_alignment() const { return alignment; }
    void set_vertical(bool on);
    bool is_vertical() const { return vertical; }
};

} // namespace godot
