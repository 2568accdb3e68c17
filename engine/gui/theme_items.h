#pragma once

#include <godot_cpp/classes/font.hpp>
#include <godot_cpp/classes/style_box.hpp>
#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/variant/color.hpp>

#include <vector>

namespace engine {

enum class ThemeKind : uint8_t { STYLE, COLOR, CONSTANT, FONT, FONT_SIZE, ICON };

struct ThemeItem {
    godot::StringName name;
    ThemeKind kind;
    int number = 0;
    godot::Color color;
    godot::Ref<godot::Resource> resource;
    float margins[4] = {}; // a style box's margins, as the layout last used them
};

// The theme items that one control overrides: a handful at most.
struct ThemeOverrides {
    std::vector<ThemeItem> items;

    ThemeItem *find(ThemeKind kind, const godot::StringName &name) {
        for (ThemeItem &item : items)
            if (item.kind == kind && item.name == name) return &item;
        return nullptr;
    }
    ThemeItem &make(ThemeKind kind, const godot::StringName &name) {
        ThemeItem *found = find(kind, name);
        return found ? *found : items.emplace_back(ThemeItem{name, kind});
    }
    bool uses(const godot::Ref<godot::Resource> &resource) const {
        for (const ThemeItem &item : items)
            if (item.resource == resource) return true;
        return false;
    }
};

// What a control looks like without any theme. This depends on the control's class.
godot::Ref<godot::StyleBox> get_default_stylebox(const godot::ClassInfo *control, const godot::StringName &name);
godot::Ref<godot::StyleBox> get_default_stylebox(const godot::StringName &type, const godot::StringName &name);
godot::Color get_default_color(const godot::ClassInfo *control, const godot::StringName &name);
int get_default_constant(const godot::StringName &name);

} // namespace engine
