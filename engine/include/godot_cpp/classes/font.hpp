#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <memory>

namespace engine {
class FontFace;
}

namespace godot {

// Sizes are viewport units and do not change with the window.
class Font : public Resource {
    GDCLASS(Font, Resource)

    TypedArray<Font> fallbacks;

protected:
    static void _bind_methods();

public:
    void set_fallbacks(const TypedArray<Font> &fonts); // tried in order for characters that this font lacks
    TypedArray<Font> get_fallbacks() const { return fallbacks; }

    // Shaped width with the fallback fonts, and the line's height: what a Label needs.
    Vector2 get_string_size(const String &text, HorizontalAlignment alignment = HORIZONTAL_ALIGNMENT_LEFT,
                            float width = -1, int font_size = 16) const;
    float get_ascent(int font_size = 16) const;
    float get_descent(int font_size = 16) const;
    float get_height(int font_size = 16) const { return get_ascent(font_size) + get_descent(font_size); }

    virtual std::shared_ptr<engine::FontFace> _get_face() const; // the built-in one, unless the font comes from a file
};

} // namespace godot
