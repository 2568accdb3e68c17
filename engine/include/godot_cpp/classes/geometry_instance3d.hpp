#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/visual_instance3d.hpp>

namespace godot {

class GeometryInstance3D : public VisualInstance3D {
    GDCLASS(GeometryInstance3D, VisualInstance3D)

public:
    enum ShadowCastingSetting { SHADOW_CASTING_SETTING_OFF, SHADOW_CASTING_SETTING_ON };

private:
    AABB custom_aabb;
    float range_end = 0, range_end_margin = 0;

protected:
    static void _bind_methods();
    virtual void _custom_aabb_changed();

public:
    void set_material_override(const Ref<Material> &material); // for all surfaces; null: the mesh's own
    Ref<Material> get_material_override() const;
    void set_cast_shadows_setting(ShadowCastingSetting setting);
    ShadowCastingSetting get_cast_shadows_setting() const;

    // Both are for culling only: a margin in metres around the bounding box, and a box in local coordinates that
    // replaces the computed one (size 0: none).
    void set_extra_cull_margin(float metres);
    float get_extra_cull_margin() const;
    void set_custom_aabb(const AABB &box);
    AABB get_custom_aabb() const { return custom_aabb; }

    // Measured from the camera to the middle of the bounding box; 0: no limit. The node disappears beyond end + margin
    // and comes back within end - margin.
    void set_visibility_range_end(float metres);
    float get_visibility_range_end() const { return range_end; }
    void set_visibility_range_end_margin(float metres);
    float get_visibility_range_end_margin() const { return range_end_margin; }
};

} // namespace godot
