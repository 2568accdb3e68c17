#pragma once

#include <godot_cpp/classes/slider.hpp>

namespace godot {

class HSlider : public Slider {
    GDCLASS(HSlider, Slider)

protected:
    static void _bind_methods() {}
};

} // namespace godot
