#pragma once

#include <godot_cpp/classes/container.hpp>

namespace godot {

class GridContainer : public Container {
    GDCLASS(GridContainer, Container)

    int columns = 1;

protected:
    static void _bind_methods();
    void _notification(int what);
    Vector2 _get_minimum_size() const override;

public:
    void set_columns(int count);
    int get_columns() const { return columns; }
};

} // namespace godot
