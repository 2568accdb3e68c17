#pragma once

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/global_constants.hpp>

namespace engine {
class Layout;
struct ControlAccess;
enum class ThemeKind : uint8_t;
struct ThemeItem;
struct ThemeOverrides;
} // namespace engine

namespace godot {

class Container;
class Font;
class InputEvent;
class StyleBox;
class Texture2D;
class Theme;

// A rectangle of the interface, placed by a container or by anchors and offsets within the parent's rectangle.
class Control : public CanvasItem {
    GDCLASS(Control, CanvasItem)

public:
    enum Anchor { ANCHOR_BEGIN = 0, ANCHOR_END = 1 };
    enum LayoutPreset {
        PRESET_TOP_LEFT,
        PRESET_TOP_RIGHT,
        PRESET_BOTTOM_LEFT,
        PRESET_BOTTOM_RIGHT,
        PRESET_CENTER_LEFT,
        PRESET_CENTER_TOP,
        PRESET_CENTER_RIGHT,
        PRESET_CENTER_BOTTOM,
        PRESET_CENTER,
        PRESET_LEFT_WIDE,
        PRESET_TOP_WIDE,
        PRESET_RIGHT_WIDE,
        PRESET_BOTTOM_WIDE,
        PRESET_VCENTER_WIDE,
        PRESET_HCENTER_WIDE,
        PRESET_FULL_RECT,
    };
    enum GrowDirection { GROW_DIRECTION_BEGIN, GROW_DIRECTION_END, GROW_DIRECTION_BOTH };
    enum SizeFlags {
        SIZE_SHRINK_BEGIN = 0,
        SIZE_FILL = 1,
        SIZE_EXPAND = 2,
        SIZE_EXPAND_FILL = 3,
        SIZE_SHRINK_CENTER = 4,
        SIZE_SHRINK_END = 8,
    };
    enum FocusMode { FOCUS_NONE, FOCUS_CLICK, FOCUS_ALL };
    enum MouseFilter { MOUSE_FILTER_STOP, MOUSE_FILTER_PASS, MOUSE_FILTER_IGNORE };
    enum LayoutDirection { LAYOUT_DIRECTION_INHERITED = 0, LAYOUT_DIRECTION_LTR = 2, LAYOUT_DIRECTION_RTL = 3 };
    enum TextDirection { TEXT_DIRECTION_AUTO, TEXT_DIRECTION_LTR, TEXT_DIRECTION_RTL, TEXT_DIRECTION_INHERITED };
    enum {
        NOTIFICATION_RESIZED = 40,
        NOTIFICATION_MOUSE_ENTER = 41,
        NOTIFICATION_MOUSE_EXIT = 42,
        NOTIFICATION_FOCUS_ENTER = 43,
        NOTIFICATION_FOCUS_EXIT = 44,
        NOTIFICATION_THEME_CHANGED = 45,
        NOTIFICATION_LAYOUT_DIRECTION_CHANGED = 49,
    };

private:
    friend class Container;
    friend class ScrollContainer;
    friend class engine::Layout;
    friend struct engine::ControlAccess;

    // The rectangle as it was set: before it grows to the minimum size and is mirrored for right-to-left layouts.
    real_t anchors[4] = {};
    real_t offsets[4] = {};
    // The resulting rectangle, relative to the parent. Outside the tree it is computed from the offsets alone.
    Vector2 position, size;
    Vector2 scale{1, 1}, pivot_offset;
    real_t rotation = 0;

    Vector2 custom_minimum_size;
    mutable Vector2 content_minimum; // cached; valid only if `minimum_valid` is set
    mutable bool minimum_valid = false;
    bool minimum_queued = false; // the layout has yet to apply the new minimum size
    Vector2 announced_minimum;   // the minimum size at the last "minimum_size_changed"

    GrowDirection h_grow = GROW_DIRECTION_END, v_grow = GROW_DIRECTION_END;
    uint8_t h_size_flags = SIZE_FILL, v_size_flags = SIZE_FILL;
    MouseFilter mouse_filter = MOUSE_FILTER_STOP;
    FocusMode focus_mode = FOCUS_NONE;
    LayoutDirection layout_direction = LAYOUT_DIRECTION_INHERITED;
    bool rtl = false; // the resolved direction: the control's own or that of the nearest control above
    bool clip_contents = false;

    String tooltip_text;
    engine::ThemeOverrides *overrides = nullptr; // created with the first override
    Ref<Theme> theme;
    Ref<Theme> nearest_theme; // the control's own theme, or the nearest one above it in the tree

    void _set_anchor(Side side, real_t anchor) { set_anchor(side, anchor, true); }
    template <Side SIDE> void _set_named_anchor(real_t anchor) { _set_anchor(SIDE, anchor); }
    template <Side SIDE> real_t _get_named_anchor() const { return anchors[SIDE]; }
    template <Side SIDE> void _set_named_offset(real_t offset) { set_offset(SIDE, offset); }
    template <Side SIDE> real_t _get_named_offset() const { return offsets[SIDE]; }

    Vector2 _parent_size() const;                // zero outside the tree
    void _store_rect(const Rect2 &rect);         // converts `rect` to offsets; the anchors stay
    void _apply_rect();                          // computes the real rectangle from anchors, offsets and minimum size
    void _place_in_container(const Rect2 &rect); // called by containers; moves all anchors to the top left corner
    void _was_resized();
    void _minimum_may_differ();
    void _apply_minimum(); // announces a new minimum size and grows the control if needed
    void _entered_tree();
    void _left_tree();
    void _visibility_changed();
    void _show_tooltip(int wait);
    Vector2 _to_parent(const Vector2 &point) const; // applies scale and rotation round the pivot, but not the position

    void _inherit_look(); // takes theme and direction from above and passes changes on to the children
    void _inherit_look_from(const Ref<Theme> &theme_above, bool rtl_above);
    void _hand_look_down(Node *node);
    engine::ThemeItem &_override(engine::ThemeKind kind, const StringName &name);
    void _override_edited();
    void _theme_edited();
    static void _redress(Node *node, const Ref<Theme> &worn);

protected:
    static void _bind_methods();
    void _notification(int what);
    void _on_parent_changed() override;
    void _on_visible_changed() override;
    void _copy_state(const Node *original) override;

    // The size that the content needs; `get_minimum_size` caches it until `update_minimum_size`.
    virtual Vector2 _get_minimum_size() const { return Vector2(); }
    // The class's own response to an event, after the signal "gui_input" and `_gui_input`.
    virtual void _handle_input(const Ref<InputEvent> & /* event */) {}
    // Called when a press ends without a release: a list began to scroll, the window lost the focus, the control was
    // hidden.
    virtual void _cancel_press() {}

    void _draw_box(const StringName &name);                                   // fills the rectangle with this style box
    HorizontalAlignment _seen_alignment(HorizontalAlignment alignment) const; // left and right swapped when mirrored

public:
    Control();
    ~Control() override;

    void set_anchors_preset(LayoutPreset preset, bool keep_offsets = false);
    void set_anchor(Side side, real_t anchor, bool keep_offset = false, bool push_opposite_anchor = true);
    real_t get_anchor(Side side) const { return anchors[side]; }
    void set_offset(Side side, real_t offset);
    real_t get_offset(Side side) const { return offsets[side]; }
    void set_h_grow_direction(GrowDirection direction);
    GrowDirection get_h_grow_direction() const { return h_grow; }
    void set_v_grow_direction(GrowDirection direction);
    GrowDirection get_v_grow_direction() const { return v_grow; }

    void set_position(const Vector2 &new_position);
    Vector2 get_position() const { return position; }
    void set_size(const Vector2 &new_size);
    Vector2 get_size() const { return size; }
    void reset_size(); // to the minimum size
    void set_global_position(const Vector2 &new_position);
    Vector2 get_global_position() const;
    Rect2 get_global_rect() const; // global position and scaled size
    void set_scale(const Vector2 &new_scale);
    Vector2 get_scale() const { return scale; }
    void set_rotation(real_t radians);
    real_t get_rotation() const { return rotation; }
    void set_pivot_offset(const Vector2 &pivot);
    Vector2 get_pivot_offset() const { return pivot_offset; }
    Transform2D get_transform() const override;
    Rect2 _get_rect() const override { return Rect2(Vector2(), size); }
    Control *get_parent_control() const;

    void set_custom_minimum_size(const Vector2 &new_size);
    Vector2 get_custom_minimum_size() const { return custom_minimum_size; }
    Vector2 get_minimum_size() const;          // the size that the content needs
    Vector2 get_combined_minimum_size() const; // get_minimum_size(), but at least the custom minimum size
    void update_minimum_size();                // call it when the content has changed

    void set_h_size_flags(int flags);
    int get_h_size_flags() const { return h_size_flags; }
    void set_v_size_flags(int flags);
    int get_v_size_flags() const { return v_size_flags; }

    void set_mouse_filter(MouseFilter filter);
    MouseFilter get_mouse_filter() const { return mouse_filter; }
    void set_focus_mode(FocusMode mode);
    FocusMode get_focus_mode() const { return focus_mode; }
    void grab_focus();
    void release_focus();
    bool has_focus() const;
    void accept_event(); // marks the event being delivered as handled, so that it goes no further
    virtual void _gui_input(const Ref<InputEvent> & /* event */) {}
    void set_tooltip_text(const String &text);
    String get_tooltip_text() const { return tooltip_text; }
    void set_clip_contents(bool clip);
    bool is_clipping_contents() const { return clip_contents; }

    void set_theme(const Ref<Theme> &new_theme);
    Ref<Theme> get_theme() const;
    void add_theme_stylebox_override(const StringName &name, const Ref<StyleBox> &box);
    void add_theme_color_override(const StringName &name, const Color &color);
    void add_theme_constant_override(const StringName &name, int constant);
    void add_theme_font_override(const StringName &name, const Ref<Font> &font);
    void add_theme_font_size_override(const StringName &name, int font_size);
    void add_theme_icon_override(const StringName &name, const Ref<Texture2D> &icon);
    // Looked up in the overrides, the nearest theme and the built-in defaults. `type` selects another class's item.
    Ref<StyleBox> get_theme_stylebox(const StringName &name, const StringName &type = StringName()) const;
    Color get_theme_color(const StringName &name) const;
    int get_theme_constant(const StringName &name) const;
    Ref<Font> get_theme_font(const StringName &name) const;
    int get_theme_font_size(const StringName &name) const;
    Ref<Texture2D> get_theme_icon(const StringName &name) const;

    void set_layout_direction(LayoutDirection direction);
    LayoutDirection get_layout_direction() const { return layout_direction; }
    bool is_layout_rtl() const { return rtl; }
    void set_auto_translate(bool on);
    bool is_auto_translating() const;
};

} // namespace godot
