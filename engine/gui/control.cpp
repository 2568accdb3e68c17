#include "engine/core/names.h"
#include "engine/gui/gui_state.h"
#include "engine/gui/layout.h"
#include "engine/gui/theme_items.h"

#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/theme.hpp>

using engine::Layout;

namespace godot {

Control::Control() = default;
Control::~Control() { delete overrides; }

void Control::_bind_methods() {
    // Only anchors and offsets are stored: position and size follow from them.
    constexpr uint32_t SHOWN_ONLY = PROPERTY_USAGE_EDITOR;
#define BIND_SIDE(m_name, m_side)                                                                                      \
    internal::bind_property("anchor_" m_name, &Control::_set_named_anchor<m_side>, "_set_anchor_" m_name,              \
                            &Control::_get_named_anchor<m_side>, "_get_anchor_" m_name)
    BIND_SIDE("left", SIDE_LEFT);
    BIND_SIDE("top", SIDE_TOP);
    BIND_SIDE("right", SIDE_RIGHT);
    BIND_SIDE("bottom", SIDE_BOTTOM);
#undef BIND_SIDE
#define BIND_SIDE(m_name, m_side)                                                                                      \
    internal::bind_property("offset_" m_name, &Control::_set_named_offset<m_side>, "_set_offset_" m_name,              \
                            &Control::_get_named_offset<m_side>, "_get_offset_" m_name)
    BIND_SIDE("left", SIDE_LEFT);
    BIND_SIDE("top", SIDE_TOP);
    BIND_SIDE("right", SIDE_RIGHT);
    BIND_SIDE("bottom", SIDE_BOTTOM);
#undef BIND_SIDE
    BIND_PROPERTY_AS(Control, "grow_horizontal", set_h_grow_direction, get_h_grow_direction);
    BIND_PROPERTY_AS(Control, "grow_vertical", set_v_grow_direction, get_v_grow_direction);
    internal::bind_property("position", &Control::set_position, "set_position", &Control::get_position, "get_position",
                            SHOWN_ONLY);
    internal::bind_property("size", &Control::set_size, "set_size", &Control::get_size, "get_size", SHOWN_ONLY);
    internal::bind_property("global_position", &Control::set_global_position, "set_global_position",
                            &Control::get_global_position, "get_global_position", PROPERTY_USAGE_NONE);
    BIND_PROPERTY(Control, scale);
    BIND_PROPERTY(Control, rotation);
    BIND_PROPERTY(Control, pivot_offset);
    BIND_PROPERTY(Control, custom_minimum_size);
    BIND_PROPERTY_AS(Control, "size_flags_horizontal", set_h_size_flags, get_h_size_flags);
    BIND_PROPERTY_AS(Control, "size_flags_vertical", set_v_size_flags, get_v_size_flags);
    BIND_PROPERTY(Control, mouse_filter);
    BIND_PROPERTY(Control, focus_mode);
    BIND_PROPERTY(Control, tooltip_text);
    BIND_PROPERTY_AS(Control, "clip_contents", set_clip_contents, is_clipping_contents);
    BIND_PROPERTY(Control, theme);
    BIND_PROPERTY(Control, layout_direction);
    internal::bind_property("auto_translate", &Control::set_auto_translate, "set_auto_translate",
                            &Control::is_auto_translating, "is_auto_translating", PROPERTY_USAGE_NONE);

    ClassDB::bind_method(D_METHOD("set_anchors_preset", "preset", "keep_offsets"), &Control::set_anchors_preset,
                         DEFVAL(false));
    ClassDB::bind_method(D_METHOD("set_anchor", "side", "anchor", "keep_offset", "push_opposite_anchor"),
                         &Control::set_anchor, DEFVAL(false), DEFVAL(true));
    ClassDB::bind_method(D_METHOD("get_anchor", "side"), &Control::get_anchor);
    ClassDB::bind_method(D_METHOD("set_offset", "side", "offset"), &Control::set_offset);
    ClassDB::bind_method(D_METHOD("get_offset", "side"), &Control::get_offset);
    ClassDB::bind_method(D_METHOD("reset_size"), &Control::reset_size);
    ClassDB::bind_method(D_METHOD("get_global_rect"), &Control::get_global_rect);
    ClassDB::bind_method(D_METHOD("get_minimum_size"), &Control::get_minimum_size);
    ClassDB::bind_method(D_METHOD("get_combined_minimum_size"), &Control::get_combined_minimum_size);
    ClassDB::bind_method(D_METHOD("update_minimum_size"), &Control::update_minimum_size);
    ClassDB::bind_method(D_METHOD("grab_focus"), &Control::grab_focus);
    ClassDB::bind_method(D_METHOD("release_focus"), &Control::release_focus);
    ClassDB::bind_method(D_METHOD("has_focus"), &Control::has_focus);
    ClassDB::bind_method(D_METHOD("accept_event"), &Control::accept_event);
    ClassDB::bind_method(D_METHOD("add_theme_stylebox_override", "name", "stylebox"),
                         &Control::add_theme_stylebox_override);
    ClassDB::bind_method(D_METHOD("add_theme_color_override", "name", "color"), &Control::add_theme_color_override);
    ClassDB::bind_method(D_METHOD("add_theme_constant_override", "name", "constant"),
                         &Control::add_theme_constant_override);
    ClassDB::bind_method(D_METHOD("add_theme_font_override", "name", "font"), &Control::add_theme_font_override);
    ClassDB::bind_method(D_METHOD("add_theme_font_size_override", "name", "font_size"),
                         &Control::add_theme_font_size_override);
    ClassDB::bind_method(D_METHOD("add_theme_icon_override", "name", "texture"), &Control::add_theme_icon_override);
    ClassDB::bind_method(D_METHOD("get_theme_stylebox", "name", "type"), &Control::get_theme_stylebox,
                         DEFVAL(StringName()));
    ClassDB::bind_method(D_METHOD("_override_edited"), &Control::_override_edited);
    ClassDB::bind_method(D_METHOD("_theme_edited"), &Control::_theme_edited);
    ClassDB::bind_method(D_METHOD("_viewport_resized"), &Control::_apply_rect);

    ClassDB::bind_method(D_METHOD("_show_tooltip", "wait"), &Control::_show_tooltip);

    ADD_SIGNAL(MethodInfo("resized"));
    ADD_SIGNAL(MethodInfo("minimum_size_changed"));
    ADD_SIGNAL(MethodInfo("gui_input", PropertyInfo(Variant::OBJECT, "event")));
}

void Control::_notification(int what) {
    switch (what) {
    case NOTIFICATION_ENTER_TREE: _entered_tree(); break;
    case NOTIFICATION_EXIT_TREE: _left_tree(); break;
    case NOTIFICATION_VISIBILITY_CHANGED: _visibility_changed(); break;
    case NOTIFICATION_WM_WINDOW_FOCUS_OUT: // another program will now get the key and button releases
        _cancel_press();
        if (is_inside_tree()) engine::GuiState::of(get_viewport()).let_go();
        break;
    case NOTIFICATION_THEME_CHANGED:
        update_minimum_size();
        queue_redraw();
        break;
    default: break;
    }
}

void Control::_entered_tree() {
    _inherit_look();
    if (!get_parent_control()) {
        engine::GuiState::of(get_viewport()).roots.push_back(this);
        get_viewport()->connect(ENGINE_NAME("size_changed"), Callable(this, ENGINE_NAME("_viewport_resized")));
    }
    announced_minimum = get_combined_minimum_size();
    _apply_rect();
}

void Control::_left_tree() {
    engine::ControlAccess::forget(this);
    std::vector<Control *> &roots = engine::GuiState::of(get_viewport()).roots;
    for (size_t i = roots.size(); i--;) {
        if (roots[i] != this) continue;
        roots.erase(roots.begin() + ptrdiff_t(i));
        get_viewport()->disconnect(ENGINE_NAME("size_changed"), Callable(this, ENGINE_NAME("_viewport_resized")));
        break;
    }
}

void Control::_visibility_changed() {
    if (!is_inside_tree()) return;
    if (is_visible_in_tree()) {
        _apply_rect();
        if (get_combined_minimum_size() != announced_minimum) Layout::queue_minimum(this);
    } else {
        _cancel_press();
        engine::ControlAccess::forget(this);
    }
}

void Control::_on_parent_changed() {
    CanvasItem::_on_parent_changed();
    _inherit_look();
}

void Control::_on_visible_changed() {
    if (Container *above = cast_to<Container>(get_parent())) above->_on_children_changed();
}

Control *Control::get_parent_control() const { return cast_to<Control>(get_parent()); }

// --- placement

Vector2 Control::_parent_size() const {
    if (!is_inside_tree()) return Vector2();
    if (const Control *above = get_parent_control()) return above->size;
    return _get_parent_item() ? Vector2() : get_viewport()->get_visible_rect().size;
}

void Control::_store_rect(const Rect2 &rect) {
    Vector2 parent = _parent_size();
    real_t x = rtl && is_inside_tree() ? parent.x - rect.position.x - rect.size.x : rect.position.x;
    offsets[SIDE_LEFT] = x - anchors[SIDE_LEFT] * parent.x;
    offsets[SIDE_TOP] = rect.position.y - anchors[SIDE_TOP] * parent.y;
    offsets[SIDE_RIGHT] = x + rect.size.x - anchors[SIDE_RIGHT] * parent.x;
    offsets[SIDE_BOTTOM] = rect.position.y + rect.size.y - anchors[SIDE_BOTTOM] * parent.y;
}

void Control::_apply_rect() {
    Vector2 parent = _parent_size();
    Vector2 place(offsets[SIDE_LEFT] + anchors[SIDE_LEFT] * parent.x, offsets[SIDE_TOP] + anchors[SIDE_TOP] * parent.y);
    Vector2 extent(offsets[SIDE_RIGHT] + anchors[SIDE_RIGHT] * parent.x - place.x,
                   offsets[SIDE_BOTTOM] + anchors[SIDE_BOTTOM] * parent.y - place.y);
    if (is_inside_tree()) {
        Vector2 minimum = get_combined_minimum_size();
        constexpr real_t BEFORE[] = {1, 0, 0.5f}; // by GrowDirection: how much of the growth goes to the left or up
        if (extent.x < minimum.x) {
            place.x -= (minimum.x - extent.x) * BEFORE[h_grow];
            extent.x = minimum.x;
        }
        if (extent.y < minimum.y) {
            place.y -= (minimum.y - extent.y) * BEFORE[v_grow];
            extent.y = minimum.y;
        }
        if (rtl) place.x = parent.x - place.x - extent.x;
    }
    // Ignores rounding errors in the sum of anchors and offsets: they are no reason to lay out and draw again.
    constexpr real_t NOTHING = 0.001f;
    bool moved = Math::abs(place.x - position.x) > NOTHING || Math::abs(place.y - position.y) > NOTHING;
    bool resized = Math::abs(extent.x - size.x) > NOTHING || Math::abs(extent.y - size.y) > NOTHING;
    if (moved) position = place;
    if (resized) size = extent;
    if (!moved && !resized) return;
    _place_changed();
    if (resized && is_inside_tree()) _was_resized();
}

void Control::_was_resized() {
    uint64_t id = get_instance_id();
    queue_redraw();
    notification(NOTIFICATION_RESIZED);
    emit_signal(ENGINE_NAME("resized"));
    // A container places its children itself, in its next layout.
    if (!ObjectDB::get_instance(id) || cast_to<Container>(this)) return;
    for (int64_t i = 0; i < get_child_count(true); i++)
        if (Control *child = cast_to<Control>(get_child(i, true))) child->_apply_rect();
}

void Control::_place_in_container(const Rect2 &rect) {
    for (real_t &anchor : anchors) anchor = 0;
    _store_rect(rect);
    _apply_rect();
}

void Control::set_anchors_preset(LayoutPreset preset, bool keep_offsets) {
    struct Row {
        real_t left, top, right, bottom;
    };
    // clang-format off
    static constexpr Row PRESETS[] = {
        { 0, 0, 0, 0 },             { 1, 0, 1, 0 },       { 0, 1, 0, 1 },       { 1, 1, 1, 1 },       // corners
        { 0, 0.5f, 0, 0.5f },       { 0.5f, 0, 0.5f, 0 }, { 1, 0.5f, 1, 0.5f }, { 0.5f, 1, 0.5f, 1 }, // middles of sides
        { 0.5f, 0.5f, 0.5f, 0.5f },                                                                   // centre
        { 0, 0, 0, 1 },             { 0, 0, 1, 0 },       { 1, 0, 1, 1 },       { 0, 1, 1, 1 },       // along sides
        { 0.5f, 0, 0.5f, 1 },       { 0, 0.5f, 1, 0.5f }, { 0, 0, 1, 1 },                             // across, everything
    };
    // clang-format on
    ERR_FAIL_INDEX(int(preset), int(std::size(PRESETS)));
    const Row &row = PRESETS[preset];
    set_anchor(SIDE_LEFT, row.left, keep_offsets);
    set_anchor(SIDE_TOP, row.top, keep_offsets);
    set_anchor(SIDE_RIGHT, row.right, keep_offsets);
    set_anchor(SIDE_BOTTOM, row.bottom, keep_offsets);
}

void Control::set_anchor(Side side, real_t anchor, bool keep_offset, bool push_opposite_anchor) {
    ERR_FAIL_INDEX(int(side), 4);
    int opposite = (side + 2) % 4;
    real_t range = _parent_size()[side & 1];
    real_t edge = offsets[side] + anchors[side] * range;
    real_t opposite_edge = offsets[opposite] + anchors[opposite] * range;
    anchors[side] = anchor;
    bool crossed = side < 2 ? anchors[side] > anchors[opposite] : anchors[side] < anchors[opposite];
    if (crossed) {
        if (push_opposite_anchor)
            anchors[opposite] = anchor;
        else
            anchors[side] = anchors[opposite];
    }
    if (!keep_offset) {
        offsets[side] = edge - anchors[side] * range;
        offsets[opposite] = opposite_edge - anchors[opposite] * range;
    }
    _apply_rect();
}

void Control::set_offset(Side side, real_t offset) {
    ERR_FAIL_INDEX(int(side), 4);
    if (offsets[side] == offset) return;
    offsets[side] = offset;
    _apply_rect();
}

void Control::set_h_grow_direction(GrowDirection direction) {
    ERR_FAIL_INDEX(int(direction), 3);
    h_grow = direction;
    _apply_rect();
}
void Control::set_v_grow_direction(GrowDirection direction) {
    ERR_FAIL_INDEX(int(direction), 3);
    v_grow = direction;
    _apply_rect();
}

// In the tree, set_position() and set_size() set the actual rectangle. Outside the tree, they only set the offsets from
// the anchors.
void Control::set_position(const Vector2 &new_position) {
    if (is_inside_tree()) {
        _store_rect(Rect2(new_position, size));
    } else {
        offsets[SIDE_RIGHT] += new_position.x - offsets[SIDE_LEFT];
        offsets[SIDE_BOTTOM] += new_position.y - offsets[SIDE_TOP];
        offsets[SIDE_LEFT] = new_position.x;
        offsets[SIDE_TOP] = new_position.y;
    }
    _apply_rect();
}

void Control::set_size(const Vector2 &new_size) {
    if (is_inside_tree()) {
        _store_rect(Rect2(position, new_size.max(get_combined_minimum_size())));
    } else {
        offsets[SIDE_RIGHT] = offsets[SIDE_LEFT] + new_size.x;
        offsets[SIDE_BOTTOM] = offsets[SIDE_TOP] + new_size.y;
    }
    _apply_rect();
}

void Control::reset_size() { set_size(get_combined_minimum_size()); }

Vector2 Control::_to_parent(const Vector2 &point) const {
    Vector2 scaled = (point - pivot_offset) * scale;
    return pivot_offset + (rotation == 0 ? scaled : scaled.rotated(rotation));
}

Transform2D Control::get_transform() const {
    if (rotation == 0 && scale == Vector2(1, 1)) return Transform2D({1, 0}, {0, 1}, position);
    real_t s = Math::sin(rotation), c = Math::cos(rotation);
    return Transform2D({c * scale.x, s * scale.x}, {-s * scale.y, c * scale.y}, position + _to_parent(Vector2()));
}

Vector2 Control::get_global_position() const { return get_global_transform().get_origin(); }

void Control::set_global_position(const Vector2 &new_position) {
    Vector2 in_parent = new_position;
    if (CanvasItem *above = cast_to<CanvasItem>(get_parent()))
        in_parent = above->get_global_transform().affine_inverse().xform(new_position);
    set_position(in_parent - _to_parent(Vector2()));
}

Rect2 Control::get_global_rect() const {
    Transform2D place = get_global_transform();
    return Rect2(place.get_origin(), place.get_scale() * size);
}

void Control::set_scale(const Vector2 &new_scale) {
    if (scale == new_scale) return;
    scale = new_scale;
    _place_changed();
}
void Control::set_rotation(real_t radians) {
    if (rotation == radians) return;
    rotation = radians;
    _place_changed();
}
void Control::set_pivot_offset(const Vector2 &pivot) {
    if (pivot_offset == pivot) return;
    pivot_offset = pivot;
    _place_changed();
}

// --- minimum size

Vector2 Control::get_minimum_size() const {
    if (!minimum_valid) {
        content_minimum = _get_minimum_size();
        minimum_valid = true;
    }
    return content_minimum;
}

Vector2 Control::get_combined_minimum_size() const { return get_minimum_size().max(custom_minimum_size); }

void Control::update_minimum_size() {
    minimum_valid = false;
    _minimum_may_differ();
}

// Marks the minimum sizes of all containers above as out of date. Stops at one that is already marked, since those
// above it are marked, too.
void Control::_minimum_may_differ() {
    for (Container *above = cast_to<Container>(get_parent()); above && above->minimum_valid;
         above = cast_to<Container>(above->get_parent()))
        above->minimum_valid = false;
    if (is_inside_tree()) Layout::queue_minimum(this);
}

void Control::_apply_minimum() {
    if (!is_visible_in_tree()) return; // checked again when it is shown
    Vector2 minimum = get_combined_minimum_size();
    if (minimum == announced_minimum) return;
    announced_minimum = minimum;
    if (Container *above = cast_to<Container>(get_parent())) {
        above->queue_sort();
        above->_minimum_may_differ();
    }
    uint64_t id = get_instance_id();
    _apply_rect();
    if (ObjectDB::get_instance(id)) emit_signal(ENGINE_NAME("minimum_size_changed"));
}

void Control::set_custom_minimum_size(const Vector2 &new_size) {
    if (custom_minimum_size == new_size) return;
    custom_minimum_size = new_size;
    update_minimum_size(); // until its first layout, a wrapped text is measured at this width
}

void Control::set_h_size_flags(int flags) {
    if (h_size_flags == flags) return;
    h_size_flags = uint8_t(flags);
    if (Container *above = cast_to<Container>(get_parent())) above->queue_sort();
}
void Control::set_v_size_flags(int flags) {
    if (v_size_flags == flags) return;
    v_size_flags = uint8_t(flags);
    if (Container *above = cast_to<Container>(get_parent())) above->queue_sort();
}

// --- input

void Control::set_mouse_filter(MouseFilter filter) { mouse_filter = filter; }

void Control::set_focus_mode(FocusMode mode) {
    focus_mode = mode;
    if (mode == FOCUS_NONE) release_focus();
}

void Control::grab_focus() {
    ERR_FAIL_COND_MSG(!is_inside_tree(), "Only a control inside the tree can take the focus.");
    ERR_FAIL_COND_MSG(focus_mode == FOCUS_NONE, "This control's focus mode forbids it to take the focus.");
    if (is_visible_in_tree()) engine::ControlAccess::set_focus(get_viewport(), this);
}
void Control::release_focus() {
    if (has_focus()) engine::ControlAccess::set_focus(get_viewport(), nullptr);
}
bool Control::has_focus() const {
    return is_inside_tree() && get_viewport()->_gui && get_viewport()->_gui->focus == get_instance_id();
}

void Control::accept_event() {
    if (!is_inside_tree()) return;
    engine::GuiState::of(get_viewport()).accepted = true;
    get_viewport()->set_input_as_handled();
}

void Control::set_tooltip_text(const String &text) { tooltip_text = text; }

void Control::_show_tooltip(int wait) { engine::show_tooltip(this, wait); }

void Control::set_clip_contents(bool clip) {
    if (clip_contents == clip) return;
    clip_contents = clip;
    _set_clip(clip);
}

} // namespace godot
