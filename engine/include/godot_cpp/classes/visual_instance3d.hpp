#pragma once

#include <godot_cpp/classes/node3d.hpp>

#include <memory>

namespace engine {
class Instance;
}

namespace godot {

// A node that is drawn in the 3D world that it has entered. See engine/render/instances.h.
class VisualInstance3D : public Node3D {
    GDCLASS(VisualInstance3D, Node3D)

    std::unique_ptr<engine::Instance> instance;

protected:
    static void _bind_methods();
    void _notification(int what);
    void _on_moved() override;
    void _enter_world() override;
    void _exit_world() override;

public:
    VisualInstance3D();
    ~VisualInstance3D() override;

    virtual AABB get_aabb() const; // bounds of what is drawn, in local coordinates; always up to date
    RID get_instance() const { return RID(get_instance_id()); }
    void set_layer_mask(uint32_t mask);
    uint32_t get_layer_mask() const;

    engine::Instance &_get_instance() const { return *instance; }
};

} // namespace godot
