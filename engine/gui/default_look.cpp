/*
 * Supplies the default style boxes, colors and constants of the controls. The first style box
 * lookup turns the BOXES table into shared StyleBoxFlat objects, which stay in `boxes` until the
 * function given to on_stop deletes them. Both get_default_stylebox overloads search them through
 * find_box and differ only in how they test the class. Colors and constants need no stored state:
 * they are picked by name, with white and 0 for names that are not listed.
 */
#include "engine/core/names.h"
#include "engine/core/service.h"
#include "engine/gui/theme_items.h"

#include <godot_cpp/classes/base_button.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/panel.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/scroll_bar.hpp>
#include <godot_cpp/classes/slider.hpp>
#include <godot_cpp/classes/style_box_empty.hpp>
#include <godot_cpp/classes/style_box_flat.hpp>

namespace engine {

using namespace godot;

namespace {

// One line of the BOXES table. `control` is a function, not a ClassInfo, so class information is
// first asked for when DefaultBoxes is built. A row fits its class and all classes derived from
// it. The "focus" rows have a fully transparent fill and a border of 2, which leaves just an
// outline.
struct BoxRow {
    ClassInfo *(*control)();
    const char *name;
    Color fill;
    float h_margin, v_margin;
    int radius;
    int border;
    Color border_color;
};

// clang-format off
const BoxRow BOXES[] = {
    { BaseButton::get_class_info_static,     "normal",                   { 0.13f, 0.13f, 0.15f, 0.75f }, 8, 4, 6, 0, {} },
    { BaseButton::get_class_info_static,     "hover",                    { 0.24f, 0.24f, 0.27f, 0.80f }, 8, 4, 6, 0, {} },
    { BaseButton::get_class_info_static,     "pressed",                  { 0.05f, 0.05f, 0.06f, 0.80f }, 8, 4, 6, 0, {} },
    { BaseButton::get_class_info_static,     "disabled",                 { 0.15f, 0.15f, 0.17f, 0.60f }, 8, 4, 6, 0, {} },
    { BaseButton::get_class_info_static,     "focus",                    { 0, 0, 0, 0 },                 8, 4, 6, 2, { 1, 1, 1, 0.7f } },
    { LineEdit::get_class_info_static,       "normal",                   { 0.13f, 0.13f, 0.15f, 0.75f }, 8, 4, 6, 0, {} },
    { LineEdit::get_class_info_static,       "focus",                    { 0, 0, 0, 0 },                 8, 4, 6, 2, { 1, 1, 1, 0.7f } },
    { Panel::get_class_info_static,          "panel",                    { 0.13f, 0.13f, 0.15f, 0.75f }, 0, 0, 6, 0, {} },
    { PanelContainer::get_class_info_static, "panel",                    { 0.13f, 0.13f, 0.15f, 0.75f }, 0, 0, 6, 0, {} },
    { Slider::get_class_info_static,         "slider",                   { 0.13f, 0.13f, 0.15f, 0.75f }, 4, 4, 4, 0, {} },
    { Slider::get_class_info_static,         "grabber_area",             { 0.75f, 0.75f, 0.78f, 0.60f }, 4, 4, 4, 0, {} },
    { Slider::get_class_info_static,         "grabber_area_highlight",   { 0.90f, 0.90f, 0.92f, 0.70f }, 4, 4, 4, 0, {} },
    { Slider::get_class_info_static,         "focus",                    { 0, 0, 0, 0 },                 4, 4, 6, 2, { 1, 1, 1, 0.7f } },
    { ScrollBar::get_class_info_static,      "scroll",                   { 0, 0, 0, 0.15f },             4, 4, 4, 0, {} },
    { ScrollBar::get_class_info_static,      "grabber",                  { 0.75f, 0.75f, 0.78f, 0.45f }, 4, 4, 4, 0, {} },
    { ScrollBar::get_class_info_static,      "grabber_highlight",        { 0.90f, 0.90f, 0.92f, 0.60f }, 4, 4, 4, 0, {} },
    { ScrollBar::get_class_info_static,      "grabber_pressed",          { 1, 1, 1, 0.70f },             4, 4, 4, 0, {} },
};
// clang-format on

struct DefaultBoxes {
    struct Entry {
        const ClassInfo *control;
        StringName name;
        // Callers get a reference to this same object, so a change to it would show wherever the
        // box is used.
        Ref<StyleBox> box;
    };
    std::vector<Entry> entries;
    Ref<StyleBox> empty;

    DefaultBoxes() {
        for (const BoxRow &row : BOXES) {
            // Declared inside the loop, because each row needs an object of its own.
            Ref<StyleBoxFlat> box;
            box.instantiate();
            box->set_bg_color(row.fill);
            box->set_content_margin(SIDE_LEFT, row.h_margin);
            box->set_content_margin(SIDE_RIGHT, row.h_margin);
            box->set_content_margin(SIDE_TOP, row.v_margin);
            box->set_content_margin(SIDE_BOTTOM, row.v_margin);
            box->set_corner_radius_all(row.radius);
            box->set_border_width_all(row.border);
            box->set_border_color(row.border_color);
            entries.push_back({row.control(), row.name, box});
        }
        empty = Ref<StyleBox>(memnew(StyleBoxEmpty));
    }
};

// Null until the first lookup and again after the stop function has run. A plain pointer leaves
// the moment of deletion to on_stop rather than to the destruction of static objects at exit.
DefaultBoxes *boxes = nullptr;

} // namespace

namespace {

template <typename F> Ref<StyleBox> find_box(const StringName &name, const F &fits) {
    if (!boxes) {
        boxes = new DefaultBoxes;
        on_stop([] {
            delete boxes;
            // With the pointer back at null, a later lookup builds a new set and registers its
            // deletion again instead of reading freed memory.
            boxes = nullptr;
        });
    }
    // The first fitting row wins, so a row for a derived class has to stand above a row of the
    // same name for its base class.
    for (const DefaultBoxes::Entry &entry : boxes->entries)
        if (entry.name == name && fits(entry.control)) return entry.box;
    // A name or class without a row gets a real, empty box, so the result is not null.
    return boxes->empty;
}

} // namespace

// Goes by the ancestry of `control`, which must not be null: a Button asking for "normal" finds
// the BaseButton row, as Button derives from BaseButton.
Ref<StyleBox> get_default_stylebox(const ClassInfo *control, const StringName &name) {
    return find_box(name, [&](const ClassInfo *wearer) { return control->derives_from(wearer); });
}
// The same search for a class known only by its name, with ClassDB answering the question of
// ancestry.
Ref<StyleBox> get_default_stylebox(const StringName &type, const StringName &name) {
    return find_box(name, [&](const ClassInfo *wearer) { return ClassDB::is_parent_class(type, wearer->name); });
}

// `control` matters for "font_color" alone, where labels are pure white and other controls
// slightly grey.
Color get_default_color(const ClassInfo *control, const StringName &name) {
    if (name == ENGINE_NAME("font_color"))
        return control->derives_from(Label::get_class_info_static()) ? Color(1, 1, 1) : Color(0.88f, 0.88f, 0.88f);
    if (name == ENGINE_NAME("font_outline_color")) return Color(0, 0, 0);
    // An alpha of 0 keeps text shadows invisible until a color is set, even though
    // get_default_constant gives them an offset of 1.
    if (name == ENGINE_NAME("font_shadow_color")) return Color(0, 0, 0, 0);
    if (name == ENGINE_NAME("font_disabled_color")) return Color(1, 1, 1, 0.5f);
    if (name == ENGINE_NAME("font_placeholder_color")) return Color(0.88f, 0.88f, 0.88f, 0.6f);
    if (name == ENGINE_NAME("selection_color")) return Color(0.35f, 0.55f, 0.85f, 0.6f);
    if (name == ENGINE_NAME("font_hover_color") || name == ENGINE_NAME("font_focus_color"))
        return Color(0.95f, 0.95f, 0.95f);
    return Color(1, 1, 1);
}

// An unlisted name gives 0, which a caller cannot tell from a constant that really is 0.
int get_default_constant(const StringName &name) {
    if (name == ENGINE_NAME("separation") || name == ENGINE_NAME("h_separation") || name == ENGINE_NAME("v_separation"))
        return 4;
    if (name == ENGINE_NAME("line_spacing")) return 3;
    if (name == ENGINE_NAME("shadow_offset_x") || name == ENGINE_NAME("shadow_offset_y")) return 1;
    return 0;
}

} // namespace engine
