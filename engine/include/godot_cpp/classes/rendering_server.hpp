#pragma once

#include <godot_cpp/classes/rendering_device.hpp>
#include <godot_cpp/core/class_db.hpp>

namespace godot {

class RenderingServer : public Object {
    GDCLASS(RenderingServer, Object)

public:
    enum ShadowQuality {
        SHADOW_QUALITY_HARD,
        SHADOW_QUALITY_SOFT_VERY_LOW,
        SHADOW_QUALITY_SOFT_LOW,
        SHADOW_QUALITY_SOFT_MEDIUM,
        SHADOW_QUALITY_SOFT_HIGH,
        SHADOW_QUALITY_SOFT_ULTRA,
    };

protected:
    static void _bind_methods();

public:
    static RenderingServer *get_singleton();

    // The node itself sets the same flag when it is shown, hidden or enters the tree: the last call wins.
    void instance_set_visible(const RID &instance, bool visible);

    void global_shader_parameter_set(const StringName &name, const Variant &value);
    Variant global_shader_parameter_get(const StringName &name) const; // nil: there is no such parameter

    void directional_shadow_atlas_set_size(int size, bool is_16bits);
    void directional_soft_shadow_filter_set_quality(ShadowQuality quality);

    // How long the viewport's latest measured frame took to draw, in milliseconds; 0 until measured.
    void viewport_set_measure_render_time(const RID &viewport, bool enable);
    double viewport_get_measured_render_time_cpu(const RID &viewport) const;
    double viewport_get_measured_render_time_gpu(const RID &viewport) const;
    double get_frame_setup_time_cpu() const; // time for work that all viewports share: movements, uploads

    String get_current_rendering_method() const; // "mobile", whose picture ours is like
    // These return "" without an OpenGL context.
    String get_video_adapter_name() const;
    String get_video_adapter_vendor() const;
    String get_video_adapter_api_version() const;
    RenderingDevice::DeviceType get_video_adapter_type() const; // only distinguishes software drivers from all others
};

} // namespace godot
