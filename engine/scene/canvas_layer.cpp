#include <godot_cpp/classes/canvas_layer.hpp>

#include <godot_cpp/classes/viewport.hpp>

namespace godot {

void CanvasLayer::_bind_methods() {
    BIND_PROPERTY(CanvasLayer, layer);
    BIND_BOOL_PROPERTY(CanvasLayer, visible);
    ClassDB::bind_method(D_METHOD("show"), &CanvasLayer::show);
    ClassDB::bind_method(D_METHOD("hide"), &CanvasLayer::hide);
    ADD_SIGNAL(MethodInfo("visibility_changed"));
}

CanvasLayer::~CanvasLayer() = default;

void CanvasLayer::_notification(int what) {
    if (what == NOTIFICATION_ENTER_TREE) {
        get_viewport()->canvas_layers.push_back(this);
        get_viewport()->layers_unsorted = true;
    } else if (what == NOTIFICATION_EXIT_TREE) {
        std::erase(get_viewport()->canvas_layers, this);
    }
}

void CanvasLayer::set_layer(int to) {
    if (layer == to) return;
    layer = to;
    if (is_inside_tree()) get_viewport()->layers_unsorted = true;
}

void CanvasLayer::set_visible(bool on) {
    if (visible == on) return;
    visible = on;
    emit_signal("visibility_changed");
    walks++;
    for (size_t i = 0; i < children.size(); i++)
        if (Node *child = children[i]) child->_on_layer_visibility();
    walks--;
}

} // namespace godot
