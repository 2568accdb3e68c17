#pragma once

#include <godot_cpp/classes/resource.hpp>

#include <memory>

namespace engine {
class BusEffect;
}

namespace godot {

class AudioEffect : public Resource {
    GDCLASS(AudioEffect, Resource)

protected:
    static void _bind_methods() {}

public:
    virtual std::unique_ptr<engine::BusEffect>
    _make_bus_effect() const = 0; // makes the part that runs in the mixer; each slot on a bus has its own
};

} // namespace godot
