#pragma once

#include <godot_cpp/classes/resource.hpp>

#include <memory>

namespace engine {
struct MaterialState;
}

namespace godot {

class Material : public Resource {
    GDCLASS(Material, Resource)

    int render_priority = 0;

protected:
    std::unique_ptr<engine::MaterialState> state; // created when the material is first drawn

    static void _bind_methods();

public:
    enum { RENDER_PRIORITY_MIN = -128, RENDER_PRIORITY_MAX = 127 };

    Material();
    ~Material() override;

    // Higher priorities are drawn later. Only applies to transparent surfaces.
    void set_render_priority(int priority);
    int get_render_priority() const { return render_priority; }

    // Gives the renderer the shader and its current values. Null: surfaces with this material aren't drawn.
    virtual engine::MaterialState *_get_state() { return nullptr; }
};

} // namespace godot
