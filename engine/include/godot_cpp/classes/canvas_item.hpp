#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/variant/packed_color_array.hpp>
#include <godot_cpp/variant/packed_vector2_array.hpp>
#include <godot_cpp/variant/transform2d.hpp>

#include <memory>

namespace engine {
struct CanvasPicture;
struct CanvasRoots;
struct TextBlock;
} // namespace engine

namespace godot {

class CanvasLayer;
class Font;
class InputEvent;
class Material;
class StyleBox;

// Anything drawn in 2D. The drawing is cached: the draw code runs only after queue_redraw() and when the item appears.
class CanvasItem : public Node {
    GDCLASS(CanvasItem, Node)

public:
    enum TextureFilter { TEXTURE_FILTER_PARENT_NODE, TEXTURE_FILTER_NEAREST, TEXTURE_FILTER_LINEAR };
    enum { NOTIFICATION_DRAW = 30, NOTIFICATION_VISIBILITY_CHANGED = 31 };

private:
    friend struct engine::CanvasRoots;
    friend struct engine::CanvasPicture;

    bool visible = true;
    bool clips = false;
    bool redraw_queued = false;
    bool redraw_missed = false; // a redraw was due while the item was hidden
    TextureFilter texture_filter = TEXTURE_FILTER_PARENT_NODE;
    int z_index = 0;
    Color modulate{1, 1, 1, 1};
    Color self_modulate{1, 1, 1, 1};
    Ref<Material> material;
    CanvasItem *parent_item = nullptr;              // null for topmost items and outside the tree
    engine::CanvasRoots *canvas = nullptr;          // all items of the same viewport; null outside the tree
    std::unique_ptr<engine::CanvasPicture> picture; // the cached drawing; null: nothing is drawn

    void _enter_canvas();
    void _exit_canvas();
    void _tell_visibility(bool now_visible);

protected:
    static void _bind_methods();
    void _notification(int what);
    // Overrides must call the base class's version.
    void _on_children_changed() override;
    void _on_layer_visibility() override;

public:
    CanvasItem();
    ~CanvasItem() override;

    void set_visible(bool on);
    bool is_visible() const { return visible; } // the item's own flag only
    // True if all ancestors and the canvas layer are visible, too; false outside the tree.
    bool is_visible_in_tree() const;
    void show() { set_visible(true); }
    void hide() { set_visible(false); }
    void set_modulate(const Color &color); // applies to the item and everything below it
    Color get_modulate() const { return modulate; }
    void set_self_modulate(const Color &color); // applies to this item only
    Color get_self_modulate() const { return self_modulate; }
    void set_z_index(int index); // relative to the parent's z index
    int get_z_index() const { return z_index; }
    void set_material(const Ref<Material> &new_material);
    Ref<Material> get_material() const;
    void set_texture_filter(TextureFilter filter);
    TextureFilter get_texture_filter() const { return texture_filter; }
    void queue_redraw();
    Ref<InputEvent> make_input_local(const Ref<InputEvent> &event) const; // a copy in the item's coordinates

    virtual void _draw() {}

    // Call these only inside _draw, "draw" handlers and NOTIFICATION_DRAW. Coordinates are local; width -1 is a
    // hairline.
    void draw_line(const Vector2 &from, const Vector2 &to, const Color &color, float width = -1,
                   bool antialiased = false);
    void draw_polyline(const PackedVector2Array &points, const Color &color, float width = -1,
                       bool antialiased = false);
    void draw_arc(const Vector2 &center, float radius, float start_angle, float end_angle, int point_count,
                  const Color &color, float width = -1, bool antialiased = false);
    void draw_circle(const Vector2 &position, float radius, const Color &color);
    void draw_rect(const Rect2 &rect, const Color &color, bool filled = true, float width = -1);
    void draw_polygon(const PackedVector2Array &points, const PackedColorArray &colors,
                      const PackedVector2Array &uvs = PackedVector2Array(), const Ref<Texture2D> &texture = nullptr);
    void draw_colored_polygon(const PackedVector2Array &points, const Color &color,
                              const PackedVector2Array &uvs = PackedVector2Array(),
                              const Ref<Texture2D> &texture = nullptr);
    void draw_texture_rect(const Ref<Texture2D> &texture, const Rect2 &rect, bool tile = false,
                           const Color &modulate = Color(1, 1, 1, 1));
    void draw_style_box(const Ref<StyleBox> &style_box, const Rect2 &rect);
    // `position` is the left end of the baseline. With a width above 0, the text is aligned within that width and
    // clipped to it.
    void draw_string(const Ref<Font> &font, const Vector2 &position, const String &text,
                     HorizontalAlignment alignment = HORIZONTAL_ALIGNMENT_LEFT, float width = -1, int font_size = 16,
                     const Color &modulate = Color(1, 1, 1, 1));
    void draw_string_outline(const Ref<Font> &font, const Vector2 &position, const String &text,
                             HorizontalAlignment alignment = HORIZONTAL_ALIGNMENT_LEFT, float width = -1,
                             int font_size = 16, int size = 1, const Color &modulate = Color(1, 1, 1, 1));

    // Converts from the item's coordinates to its parent item's. Only controls and 2D emitters have a position; other
    // items are at the origin.
    virtual Transform2D get_transform() const { return Transform2D(); }
    Transform2D get_global_transform() const; // converts to the units of the viewport's visible rectangle

    // --- for the engine's own classes
    CanvasItem *_get_parent_item() const { return parent_item; }
    CanvasLayer *_get_canvas_layer() const;             // null: the item is directly in the viewport
    virtual Rect2 _get_rect() const { return Rect2(); } // own rectangle in local coordinates; `_set_clip` clips to it
    virtual void _on_visible_changed() {} // called when set_visible() changes the item's flag, even outside the tree
    void _set_clip(bool on);              // clips the drawing of the item and all its descendants
    void _place_changed();                // call it when get_transform() or _get_rect() changes
    engine::CanvasPicture *_get_pen();    // records the drawing; outside draw code: null, and an error is printed
    // Laid-out text with its top left corner at `position`; outline_size 0 draws the glyphs, a larger one only their
    // outline.
    void _draw_text(const std::shared_ptr<const engine::TextBlock> &text, const Vector2 &position, const Color &color,
                    int outline_size = 0);
};

} // namespace godot
