#pragma once

#include <godot_cpp/classes/scroll_bar.hpp>

namespace godot {

class VScrollBar : public ScrollBar {
    GDCLASS(VScrollBar, ScrollBar)

protected:
    static void _bind_methods() {}

public:
    VScrollBar() : ScrollBar(true) {}
};

} // namespace godot
