#include <godot_cpp/classes/sub_viewport.hpp>

#include "engine/core/names.h"
#include "engine/scene/frame_hooks.h"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/input_event_mouse.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>

namespace godot {

void Viewport::_bind_methods() {
    BIND_PROPERTY(Viewport, msaa_3d);
    BIND_PROPERTY(Viewport, scaling_3d_scale);
    BIND_PROPERTY_AS(Viewport, "own_world_3d", set_use_own_world_3d, is_using_own_world_3d);
    BIND_PROPERTY_AS(Viewport, "transparent_bg", set_transparent_background, has_transparent_background);
    ClassDB::bind_method(D_METHOD("get_visible_rect"), &Viewport::get_visible_rect);
    ClassDB::bind_method(D_METHOD("push_input", "event", "in_local_coords"), &Viewport::push_input, DEFVAL(false));
    ClassDB::bind_method(D_METHOD("set_input_as_handled"), &Viewport::set_input_as_handled);
    ADD_SIGNAL(MethodInfo("size_changed"));
}

Viewport::Viewport() { is_viewport = true; }
Viewport::~Viewport() = default;

Rect2 Viewport::get_visible_rect() const { return Rect2(Vector2(), Vector2(_get_picture_size())); }

// ---- worlds

Viewport *Viewport::_get_world_viewport() {
    Viewport *owner = this;
    while (!owner->own_world_3d && owner->get_parent() && owner->get_parent()->get_viewport())
        owner = owner->get_parent()->get_viewport();
    return owner;
}

void Viewport::set_use_own_world_3d(bool on) {
    if (own_world_3d == on) return;
    if (is_inside_tree()) spread_world(this, false);
    own_world_3d = on;
    if (is_inside_tree()) spread_world(this, true);
}

void Viewport::spread_world(Node *below, bool entered) const {
    for (Node *child : below->children) {
        if (!child || (child->is_viewport && static_cast<Viewport *>(child)->own_world_3d)) continue;
        if (child->is_3d) static_cast<Node3D *>(child)->_world_changed(entered);
        spread_world(child, entered);
    }
}

// ---- layers

const std::vector<CanvasLayer *> &Viewport::_get_canvas_layers() const {
    if (layers_unsorted) {
        layers_unsorted = false;
        std::sort(canvas_layers.begin(), canvas_layers.end(), [](const CanvasLayer *a, const CanvasLayer *b) {
            return a->get_layer() != b->get_layer() ? a->get_layer() < b->get_layer() : a->_comes_before(b);
        });
    }
    return canvas_layers;
}

// ---- input

void Viewport::push_input(const Ref<InputEvent> &original, bool in_local_coords) {
    if (original.is_null() || !is_inside_tree()) return;
    Ref<InputEvent> event = original;
    const Vector2 units = get_visible_rect().size, pixels = _get_picture_size();
    if (!in_local_coords && units.x > 0 && pixels.x > 0 && units != pixels) {
        // Uses the window's exact scale, since the visible rect is rounded down to whole units.
        const auto *window = cast_to<Window>(this);
        const Vector2 scale = window ? Vector2(1, 1) / real_t(window->_get_content_scale()) : units / pixels;
        event = event->xformed_by(Transform2D(Vector2(scale.x, 0), Vector2(0, scale.y), Vector2()));
    }
    const auto *mouse = cast_to<InputEventMouse>(event.ptr());
    if (mouse) pointer = mouse->get_position();

    if (!embedded_windows.empty()) { // the topmost embedded window gets all input
        Window *window = embedded_windows.back();
        window->push_input(event->xformed_by(Transform2D(0, -Vector2(window->get_position()))), true);
        return;
    }
    if (mouse) update_mouse_cursor_state();
    const uint64_t id = get_instance_id();
    input_handled = false;
    ask_nodes(event, false);
    if (!ObjectDB::get_instance(id) || !is_inside_tree() || input_handled) return;
    if (engine::frame_hooks.gui_input && engine::frame_hooks.gui_input(this, event)) return;
    if (!ObjectDB::get_instance(id) || !is_inside_tree() || input_handled) return;
    ask_nodes(event, true);
}

void Viewport::ask_nodes(const Ref<InputEvent> &event, bool unhandled) {
    const uint32_t wanted = unhandled ? internal::OVERRIDES_UNHANDLED_INPUT : internal::OVERRIDES_INPUT;
    std::vector<std::pair<Node *, uint64_t>> asked;
    for (Node *node : input_nodes)
        if (node->_get_overrides() & wanted) asked.emplace_back(node, node->get_instance_id());
    std::sort(asked.begin(), asked.end(), [](const auto &a, const auto &b) { return b.first->_comes_before(a.first); });
    const uint64_t id = get_instance_id();
    for (const auto &[node, node_id] : asked) {
        if (!ObjectDB::get_instance(node_id) || node->viewport != this || !node->can_process()) continue;
        if (unhandled)
            node->_unhandled_input(event);
        else
            node->_input(event);
        if (!ObjectDB::get_instance(id) || input_handled) return;
    }
}

// ---- SubViewport

void SubViewport::_bind_methods() {
    BIND_PROPERTY(SubViewport, size);
    BIND_PROPERTY(SubViewport, size_2d_override);
    BIND_PROPERTY_AS(SubViewport, "size_2d_override_stretch", set_size_2d_override_stretch,
                     is_size_2d_override_stretch_enabled);
    BIND_PROPERTY_AS(SubViewport, "render_target_update_mode", set_update_mode, get_update_mode);
}

Rect2 SubViewport::get_visible_rect() const {
    const bool overridden = size_2d_override_stretch && size_2d_override.x > 0 && size_2d_override.y > 0;
    return Rect2(Vector2(), Vector2(overridden ? size_2d_override : size));
}

void SubViewport::set_size(const Vector2i &pixels) {
    const Vector2i wanted(MAX(pixels.x, 1), MAX(pixels.y, 1));
    if (size == wanted) return;
    size = wanted;
    emit_signal(ENGINE_NAME("size_changed"));
}

void SubViewport::set_size_2d_override(const Vector2i &units) {
    if (size_2d_override == units) return;
    size_2d_override = units;
    if (size_2d_override_stretch) emit_signal(ENGINE_NAME("size_changed"));
}

void SubViewport::set_size_2d_override_stretch(bool on) {
    if (size_2d_override_stretch == on) return;
    size_2d_override_stretch = on;
    if (size_2d_override != Vector2i()) emit_signal(ENGINE_NAME("size_changed"));
}

} // namespace godot
