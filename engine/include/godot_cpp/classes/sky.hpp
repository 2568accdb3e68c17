#pragma once

#include <godot_cpp/classes/material.hpp>

namespace godot {

class Sky : public Resource {
    GDCLASS(Sky, Resource)

    Ref<Material> sky_material;

protected:
    static void _bind_methods();

public:
    void set_material(const Ref<Material> &material) { sky_material = material; }
    Ref<Material> get_material() const { return sky_material; }
};

} // namespace godot
