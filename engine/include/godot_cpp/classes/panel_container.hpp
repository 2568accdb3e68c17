#pragma once

#include <godot_cpp/classes/container.hpp>

namespace godot {

// Draws the style box "panel"; every child gets the whole area inside its content margins.
class PanelContainer : public Container {
    GDCLASS(PanelContainer, Container)

protected:
    static void _bind_methods() {}
    void _notification(int what);
    Vector2 _get_minimum_size() const override;

public:
    PanelContainer();
};

} // namespace godot
