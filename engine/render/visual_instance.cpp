#include <engine/render/viewport_render.h>

#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/classes/visual_instance3d.hpp>

namespace godot {

VisualInstance3D::VisualInstance3D() : instance(std::make_unique<engine::Instance>(this)) { _watch_transform(true); }
VisualInstance3D::~VisualInstance3D() = default;

void VisualInstance3D::_enter_world() {
    instance->set_visible(is_visible_in_tree());
    instance->set_world(engine::get_world_3d(get_viewport()));
}

void VisualInstance3D::_exit_world() { instance->set_world(nullptr); }

void VisualInstance3D::_on_moved() { instance->mark_moved(); }

void VisualInstance3D::_notification(int what) {
    if (what == NOTIFICATION_VISIBILITY_CHANGED) instance->set_visible(is_visible_in_tree());
}

AABB VisualInstance3D::get_aabb() const { return instance->get_box(); }
void VisualInstance3D::set_layer_mask(uint32_t mask) { instance->set_layers(mask); }
uint32_t VisualInstance3D::get_layer_mask() const { return instance->get_layers(); }

void VisualInstance3D::_bind_methods() {
    BIND_PROPERTY_AS(VisualInstance3D, "layers", set_layer_mask, get_layer_mask);
    ClassDB::bind_method(D_METHOD("get_aabb"), &VisualInstance3D::get_aabb);
    ClassDB::bind_method(D_METHOD("get_instance"), &VisualInstance3D::get_instance);
}

} // namespace godot
