/*
 * Puts the RenderingServer interface on top of this renderer, holding no state of its own. An RID
 * carries the ObjectDB id of the node behind it, so calls about instances and viewports look that
 * node up and go on to its render object. Shadow settings are written into the shared Renderer,
 * global shader parameters go to their own store, and questions about the adapter are answered by
 * the GL driver.
 */
#include <engine/core/names.h>
#include <engine/core/service.h>
#include <engine/render/gl_context.h>
#include <engine/render/renderer.h>
#include <engine/render/viewport_render.h>

#include <epoxy/gl.h>

#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/classes/visual_instance3d.hpp>

using namespace engine;

namespace godot {

RenderingServer *RenderingServer::get_singleton() { return engine::Service<RenderingServer>::get(); }

void RenderingServer::instance_set_visible(const RID &instance, bool visible) {
    // The lookup gives null for a node that is gone, and the cast gives null for an RID of another
    // kind, such as a viewport's. Both end in the error below.
    auto *node = Object::cast_to<VisualInstance3D>(ObjectDB::get_instance(instance.get_id()));
    ERR_FAIL_COND_MSG(!node, "No instance has this RID.");
    node->_get_instance().set_visible(visible);
}

void RenderingServer::global_shader_parameter_set(const StringName &name, const Variant &value) {
    set_global_parameter(name, value);
}
Variant RenderingServer::global_shader_parameter_get(const StringName &name) const {
    return get_global_parameter(name);
}

void RenderingServer::directional_shadow_atlas_set_size(int size, bool is_16bits) {
    // Sizes out of range are clamped and not refused: -1 becomes 0, and 20000 becomes 16384.
    Renderer::get().shadow_map_size = CLAMP(size, 0, 16384);
    Renderer::get().shadow_map_16_bits = is_16bits;
}

void RenderingServer::directional_soft_shadow_filter_set_quality(ShadowQuality quality) {
    // There is a single soft filter, so every quality except hard turns on the same one.
    Renderer::get().soft_shadows = quality != SHADOW_QUALITY_HARD;
}

// Finds the render state that belongs to a viewport's RID. Null means that the error has already
// been reported, so the callers only have to skip their work or return 0.
static ViewportRender *measured(const RID &rid) {
    auto *viewport = Object::cast_to<Viewport>(ObjectDB::get_instance(rid.get_id()));
    ERR_FAIL_COND_V_MSG(!viewport, nullptr, "No viewport has this RID.");
    return &ViewportRender::of(viewport);
}

void RenderingServer::viewport_set_measure_render_time(const RID &viewport, bool enable) {
    if (ViewportRender *render = measured(viewport)) render->measures = enable;
}
double RenderingServer::viewport_get_measured_render_time_cpu(const RID &viewport) const {
    ViewportRender *render = measured(viewport);
    return render ? render->cpu_ms : 0;
}
double RenderingServer::viewport_get_measured_render_time_gpu(const RID &viewport) const {
    ViewportRender *render = measured(viewport);
    return render ? render->gpu_ms : 0;
}
double RenderingServer::get_frame_setup_time_cpu() const { return get_setup_time_ms(); }

// glGetString() needs a context and may itself return null. In both cases the caller gets an empty
// string.
static String driver_text(GLenum what) {
    const GLubyte *text = has_context() ? glGetString(what) : nullptr;
    return text ? String(reinterpret_cast<const char *>(text)) : String();
}
String RenderingServer::get_video_adapter_name() const { return driver_text(GL_RENDERER); }
String RenderingServer::get_video_adapter_vendor() const { return driver_text(GL_VENDOR); }
String RenderingServer::get_video_adapter_api_version() const { return driver_text(GL_VERSION); }
String RenderingServer::get_current_rendering_method() const { return "mobile"; }
// Only software rendering is told apart; any other adapter, integrated or discrete, counts as
// OTHER.
RenderingDevice::DeviceType RenderingServer::get_video_adapter_type() const {
    return get_context_features().on_processor ? RenderingDevice::DEVICE_TYPE_CPU : RenderingDevice::DEVICE_TYPE_OTHER;
}

// Registers just the two signals and three of the methods by name. The other methods here get no
// binding from this function.
void RenderingServer::_bind_methods() {
    ADD_SIGNAL(MethodInfo("frame_pre_draw"));
    ADD_SIGNAL(MethodInfo("frame_post_draw"));
    ClassDB::bind_method(D_METHOD("instance_set_visible", "instance", "visible"),
                         &RenderingServer::instance_set_visible);
    ClassDB::bind_method(D_METHOD("global_shader_parameter_set", "name", "value"),
                         &RenderingServer::global_shader_parameter_set);
    ClassDB::bind_method(D_METHOD("get_video_adapter_name"), &RenderingServer::get_video_adapter_name);
}

} // namespace godot
