#pragma once

#include <godot_cpp/classes/global_constants.hpp>

#include <string_view>

namespace engine {

godot::Key key_by_layout(int32_t sdl_keycode);
godot::Key key_by_place(int sdl_scancode);     // as on an American keyboard
godot::Key key_by_name(std::string_view name); // "W", "F11", "Escape"; KEY_NONE when unknown

} // namespace engine
