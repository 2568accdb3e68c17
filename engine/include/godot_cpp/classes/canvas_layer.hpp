#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// A layer of 2D drawing. Its controls are anchored to the viewport's visible rectangle.
class CanvasLayer : public Node {
    GDCLASS(CanvasLayer, Node)

    int layer = 1;
    bool visible = true;

protected:
    static void _bind_methods();
    void _notification(int what);

public:
    ~CanvasLayer() override;

    void set_layer(int to); // higher layers are drawn on top and get mouse events first
    int get_layer() const { return layer; }
    void set_visible(bool on); // off: its controls are hidden and get no input
    bool is_visible() const { return visible; }
    void show() { set_visible(true); }
    void hide() { set_visible(false); }
};

} // namespace godot
