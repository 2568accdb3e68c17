/*
 * Centres its children; it keeps no settings of its own and only overrides the container's
 * notification and minimum size.
 */
#pragma once

#include <godot_cpp/classes/container.hpp>

namespace godot {

class CenterContainer : public Container {
    GDCLASS(CenterContainer, Container)

protected:
    static void _bind_methods() {}
    void _notification(int what);
    Vector2 _get_minimum_size() const override;
};

} // namespace godot
