#pragma once

#include <godot_cpp/classes/resource.hpp>

#include <vector>

namespace godot {

// Colours on a line from 0 to 1. A new gradient goes from black to white.
class Gradient : public Resource {
    GDCLASS(Gradient, Resource)

    PackedFloat32Array offsets{0, 1};
    PackedColorArray colors{Color(0, 0, 0, 1), Color(1, 1, 1, 1)};
    mutable std::vector<int> order; // indexes of the points, sorted by offset; empty: not sorted yet
    uint32_t revision = 0;

    void changed();

protected:
    static void _bind_methods();

public:
    void add_point(float offset, const Color &color);
    int get_point_count() const { return int(offsets.size()); }
    void set_color(int point, const Color &color);
    Color get_color(int point) const;
    void set_offset(int point, float offset);
    float get_offset(int point) const;
    // Each of these setters resizes the other array to match.
    void set_offsets(const PackedFloat32Array &new_offsets);
    PackedFloat32Array get_offsets() const { return offsets; }
    void set_colors(const PackedColorArray &new_colors);
    PackedColorArray get_colors() const { return colors; }
    Color sample(float offset) const;

    uint32_t _get_revision() const { return revision; } // changes whenever the gradient does
};

} // namespace godot
