#pragma once

#include <godot_cpp/classes/style_box_flat.hpp>
#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/classes/theme.hpp>
#include <godot_cpp/variant/dictionary.hpp>

// The resources that all screens share, created by statics_ui() and filled on first use.
struct UIShared {
    godot::Ref<godot::Theme> theme;
    godot::Ref<godot::StyleBoxFlat> focus; // the frame round the focused button
    godot::Dictionary icons;               // textures by name; nil: there is no such icon
    godot::Ref<godot::Texture2D> knob;     // the knob of all sliders
};
extern UIShared *ui_shared;
