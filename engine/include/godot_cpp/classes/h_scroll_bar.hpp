#pragma once

#include <godot_cpp/classes/scroll_bar.hpp>

namespace godot {

class HScrollBar : public ScrollBar {
    GDCLASS(HScrollBar, ScrollBar)

protected:
    static void _bind_methods() {}

public:
    HScrollBar() : ScrollBar(false) {}
};

} // namespace godot
