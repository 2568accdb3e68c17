#pragma once

#include <godot_cpp/classes/flow_container.hpp>

namespace godot {

class HFlowContainer : public FlowContainer {
    GDCLASS(HFlowContainer, FlowContainer)

protected:
    static void _bind_methods() {}
};

} // namespace godot
