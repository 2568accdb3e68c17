#pragma once

#include <godot_cpp/classes/global_constants.hpp>

#include <cstdint>
#include <string_view>

namespace engine {

// Finds a key by its character. In layouts without Latin letters the key's position counts, so that an Arabic keyboard
// has a V, too.
godot::Key key_by_layout(int32_t sdl_keycode, int sdl_scancode);
godot::Key key_by_place(int sdl_scancode);     // the key in this place on an American keyboard
godot::Key key_by_name(std::string_view name); // "W", "F11", "Escape"; KEY_NONE when unknown

} // namespace engine
