#pragma once

#include <godot_cpp/classes/font.hpp>
#include <godot_cpp/variant/packed_byte_array.hpp>

namespace godot {

// A TrueType or OpenType font.
class FontFile : public Font {
    GDCLASS(FontFile, Font)

    std::shared_ptr<engine::FontFace> face;
    bool generate_mipmaps = false;

protected:
    static void _bind_methods();

public:
    Error load_dynamic_font(const String &path); // an unreadable file leaves the font as it was
    void set_data(const PackedByteArray &bytes);
    void set_generate_mipmaps(bool on) { generate_mipmaps = on; } // stored but unused: 3D text always has mipmaps
    bool get_generate_mipmaps() const { return generate_mipmaps; }

    std::shared_ptr<engine::FontFace> _get_face() const override;
};

} // namespace godot
