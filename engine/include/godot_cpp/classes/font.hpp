#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <memory>

namespace engine {
class FontFace;
}

namespace godot {

// Font sizes are in viewport units and don't change with the window.
class Font : public Resource {
    GDCLASS(Font, Resource)

    TypedArray<Font> fallbacks;

protected:
    static void _bind_methods();

public:
    void set_fallbacks(const TypedArray<Font> &fonts); // tried in order for characters that this font lacks
    TypedArray<Font> get_fallbacks() const { return fallbacks; }

    // The width of the text as it is drawn, including glyphs from fallback fonts, and the height of one line.
    Vector2 get_string_size(const String &text, HorizontalAlignment alignment = HORIZONTAL_ALIGNMENT_LEFT,
                            float width = -1, int font_size = 16) const;
    float get_ascent(int font_size = 16) const;
    float get_descent(int font_size = 16) const;
    float get_height(int font_size = 16) const { return get_ascent(font_size) + get_descent(font_size); }

    // The face of the font's file. A font without a file uses the built-in face.
    virtual std::shared_ptr<engine::FontFace> _get_face() const;
};

} // namespace godot
