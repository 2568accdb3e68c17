#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// Anchors of its controls refer to the viewport's visible rect.
class CanvasLayer : public Node {
    GDCLASS(CanvasLayer, Node)

    int layer = 1;
    bool visible = true;

protected:
    static void _bind_methods();
    void _notification(int what);

public:
    ~CanvasLayer() override;

    void set_layer(int to); // higher ones are drawn later and get the mouse first
    int get_layer() const { return layer; }
    void set_visible(bool on); // hides its controls and takes them out of input
    bool is_visible() const { return visible; }
    void show() { set_visible(true); }
    void hide() { set_visible(false); }
};

} // namespace godot
