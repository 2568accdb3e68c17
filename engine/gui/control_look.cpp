#include "engine/core/names.h"
#include "engine/gui/theme_items.h"
#include "engine/render/text/text.h"

#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/theme.hpp>

using engine::ThemeItem;
using engine::ThemeKind;
using engine::ThemeOverrides;

namespace godot {

// --- theme and direction, inherited from the controls above

void Control::_inherit_look() {
    const Control *above = nullptr;
    for (const Node *node = get_parent(); node && !above; node = node->get_parent()) above = cast_to<Control>(node);
    _inherit_look_from(above ? above->nearest_theme : Ref<Theme>(), above && above->rtl);
}

void Control::_inherit_look_from(const Ref<Theme> &theme_above, bool rtl_above) {
    const Ref<Theme> &nearest = theme.is_valid() ? theme : theme_above;
    bool mirrored =
        layout_direction == LAYOUT_DIRECTION_INHERITED ? rtl_above : layout_direction == LAYOUT_DIRECTION_RTL;
    bool dressed = nearest != nearest_theme, turned = mirrored != rtl;
    if (!dressed && !turned) return;
    nearest_theme = nearest;
    rtl = mirrored;
    if (turned) {
        if (is_inside_tree()) _apply_rect();
        // Mirroring has moved the control out of the place that its container gave it.
        if (Container *above = cast_to<Container>(get_parent())) above->queue_sort();
        queue_redraw();
        notification(NOTIFICATION_LAYOUT_DIRECTION_CHANGED);
    }
    if (dressed) notification(NOTIFICATION_THEME_CHANGED);
    _hand_look_down(this);
}

void Control::_hand_look_down(Node *node) {
    for (int64_t i = 0; i < node->get_child_count(true); i++) {
        Node *child = node->get_child(i, true);
        if (Control *control = cast_to<Control>(child))
            control->_inherit_look_from(nearest_theme, rtl);
        else
            _hand_look_down(child);
    }
}

void Control::set_theme(const Ref<Theme> &new_theme) {
    if (theme == new_theme) return;
    Callable edited(this, ENGINE_NAME("_theme_edited"));
    if (theme.is_valid()) theme->disconnect(ENGINE_NAME("changed"), edited);
    theme = new_theme;
    if (theme.is_valid()) theme->connect(ENGINE_NAME("changed"), edited);
    _inherit_look();
}
Ref<Theme> Control::get_theme() const { return theme; }

// The theme was edited: all controls that use it are laid out and drawn again.
void Control::_theme_edited() { _redress(this, theme); }
void Control::_redress(Node *node, const Ref<Theme> &worn) {
    Control *control = cast_to<Control>(node);
    if (control && control->nearest_theme != worn) return;
    if (control) control->notification(NOTIFICATION_THEME_CHANGED);
    for (int64_t i = 0; i < node->get_child_count(true); i++) _redress(node->get_child(i, true), worn);
}

void Control::set_layout_direction(LayoutDirection direction) {
    if (layout_direction == direction) return;
    layout_direction = direction;
    _inherit_look();
}

HorizontalAlignment Control::_seen_alignment(HorizontalAlignment alignment) const {
    if (!rtl) return alignment;
    return alignment == HORIZONTAL_ALIGNMENT_LEFT    ? HORIZONTAL_ALIGNMENT_RIGHT
           : alignment == HORIZONTAL_ALIGNMENT_RIGHT ? HORIZONTAL_ALIGNMENT_LEFT
                                                     : alignment;
}

// --- translation

void Control::set_auto_translate(bool on) {
    set_auto_translate_mode(on ? AUTO_TRANSLATE_MODE_ALWAYS : AUTO_TRANSLATE_MODE_DISABLED);
}
bool Control::is_auto_translating() const { return can_auto_translate(); }

// --- theme items

ThemeItem &Control::_override(ThemeKind kind, const StringName &name) {
    if (!overrides) overrides = new ThemeOverrides;
    return overrides->make(kind, name);
}

void Control::add_theme_stylebox_override(const StringName &name, const Ref<StyleBox> &box) {
    ThemeItem &item = _override(ThemeKind::STYLE, name);
    if (item.resource == box) return;
    Callable edited(this, ENGINE_NAME("_override_edited"));
    if (box.is_valid() && !overrides->uses(box)) box->connect(ENGINE_NAME("changed"), edited);
    Ref<Resource> old = item.resource;
    item.resource = box;
    for (int side = 0; side < 4; side++) item.margins[side] = box.is_valid() ? box->get_margin(Side(side)) : 0;
    if (old.is_valid() && !overrides->uses(old)) old->disconnect(ENGINE_NAME("changed"), edited);
    notification(NOTIFICATION_THEME_CHANGED);
}

// A style box in use was edited. The layout is redone only if its margins changed; otherwise a redraw is enough.
void Control::_override_edited() {
    bool moved = false;
    for (ThemeItem &item : overrides->items) {
        if (item.kind != ThemeKind::STYLE || item.resource.is_null()) continue;
        const StyleBox *box = static_cast<const StyleBox *>(item.resource.ptr());
        for (int side = 0; side < 4; side++) {
            float margin = box->get_margin(Side(side));
            moved |= margin != item.margins[side];
            item.margins[side] = margin;
        }
    }
    if (moved)
        notification(NOTIFICATION_THEME_CHANGED);
    else
        queue_redraw();
}

// An override that changes nothing is stored, but causes neither a new layout nor a redraw.

void Control::add_theme_color_override(const StringName &name, const Color &color) {
    bool differs = get_theme_color(name) != color;
    _override(ThemeKind::COLOR, name).color = color;
    if (differs) queue_redraw();
}

void Control::add_theme_constant_override(const StringName &name, int constant) {
    bool differs = get_theme_constant(name) != constant;
    _override(ThemeKind::CONSTANT, name).number = constant;
    if (differs) notification(NOTIFICATION_THEME_CHANGED);
}

void Control::add_theme_font_override(const StringName &name, const Ref<Font> &font) {
    Ref<Font> before = get_theme_font(name);
    _override(ThemeKind::FONT, name).resource = font;
    if (get_theme_font(name) != before) notification(NOTIFICATION_THEME_CHANGED);
}

void Control::add_theme_font_size_override(const StringName &name, int font_size) {
    int before = get_theme_font_size(name);
    _override(ThemeKind::FONT_SIZE, name).number = font_size;
    if (get_theme_font_size(name) != before) notification(NOTIFICATION_THEME_CHANGED);
}

void Control::add_theme_icon_override(const StringName &name, const Ref<Texture2D> &icon) {
    bool differs = get_theme_icon(name) != icon;
    _override(ThemeKind::ICON, name).resource = icon;
    if (differs) notification(NOTIFICATION_THEME_CHANGED);
}

Ref<StyleBox> Control::get_theme_stylebox(const StringName &name, const StringName &type) const {
    if (!type.is_empty() && !is_class(type)) return engine::get_default_stylebox(type, name);
    const ThemeItem *item = overrides ? overrides->find(ThemeKind::STYLE, name) : nullptr;
    if (item && item->resource.is_valid()) return static_cast<StyleBox *>(item->resource.ptr());
    return engine::get_default_stylebox(get_class_info(), name);
}

Color Control::get_theme_color(const StringName &name) const {
    const ThemeItem *item = overrides ? overrides->find(ThemeKind::COLOR, name) : nullptr;
    return item ? item->color : engine::get_default_color(get_class_info(), name);
}

int Control::get_theme_constant(const StringName &name) const {
    const ThemeItem *item = overrides ? overrides->find(ThemeKind::CONSTANT, name) : nullptr;
    return item ? item->number : engine::get_default_constant(name);
}

Ref<Font> Control::get_theme_font(const StringName &name) const {
    const ThemeItem *item = overrides ? overrides->find(ThemeKind::FONT, name) : nullptr;
    if (item && item->resource.is_valid()) return static_cast<Font *>(item->resource.ptr());
    if (nearest_theme.is_valid() && nearest_theme->get_default_font().is_valid())
        return nearest_theme->get_default_font();
    return engine::get_default_font();
}

int Control::get_theme_font_size(const StringName &name) const {
    const ThemeItem *item = overrides ? overrides->find(ThemeKind::FONT_SIZE, name) : nullptr;
    if (item && item->number > 0) return item->number;
    return nearest_theme.is_valid() ? nearest_theme->get_default_font_size() : 16;
}

Ref<Texture2D> Control::get_theme_icon(const StringName &name) const {
    const ThemeItem *item = overrides ? overrides->find(ThemeKind::ICON, name) : nullptr;
    return item ? Ref<Texture2D>(static_cast<Texture2D *>(item->resource.ptr())) : Ref<Texture2D>();
}

void Control::_draw_box(const StringName &name) { draw_style_box(get_theme_stylebox(name), Rect2(Vector2(), size)); }

void Control::_copy_state(const Node *original) {
    CanvasItem::_copy_state(original);
    const Control *other = static_cast<const Control *>(original);
    if (!other->overrides) return;
    for (const ThemeItem &item : other->overrides->items) {
        if (item.kind == ThemeKind::STYLE) {
            add_theme_stylebox_override(item.name, static_cast<StyleBox *>(item.resource.ptr()));
        } else {
            _override(item.kind, item.name) = item;
        }
    }
    notification(NOTIFICATION_THEME_CHANGED);
}

// --- theme

void Theme::_bind_methods() {
    BIND_PROPERTY(Theme, default_font);
    BIND_PROPERTY(Theme, default_font_size);
}
void Theme::set_default_font(const Ref<Font> &font) {
    if (default_font == font) return;
    default_font = font;
    emit_changed();
}
void Theme::set_default_font_size(int size) {
    if (default_font_size == size) return;
    default_font_size = size;
    emit_changed();
}

} // namespace godot
