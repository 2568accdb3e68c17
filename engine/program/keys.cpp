#include "engine/program/keys.h"

#include <SDL.h>

namespace engine {

using namespace godot;

namespace {

struct Named {
    Key key;
    std::string_view name;
    SDL_Scancode scancode;
    SDL_Keycode keycode;
};

// The keys that aren't characters.
constexpr Named KEYS[] = {
    {KEY_ESCAPE, "Escape", SDL_SCANCODE_ESCAPE, SDLK_ESCAPE},
    {KEY_TAB, "Tab", SDL_SCANCODE_TAB, SDLK_TAB},
    {KEY_BACKSPACE, "Backspace", SDL_SCANCODE_BACKSPACE, SDLK_BACKSPACE},
    {KEY_ENTER, "Enter", SDL_SCANCODE_RETURN, SDLK_RETURN},
    {KEY_KP_ENTER, "KeypadEnter", SDL_SCANCODE_KP_ENTER, SDLK_KP_ENTER},
    {KEY_INSERT, "Insert", SDL_SCANCODE_INSERT, SDLK_INSERT},
    {KEY_DELETE, "Delete", SDL_SCANCODE_DELETE, SDLK_DELETE},
    {KEY_PAUSE, "Pause", SDL_SCANCODE_PAUSE, SDLK_PAUSE},
    {KEY_PRINT, "Print", SDL_SCANCODE_PRINTSCREEN, SDLK_PRINTSCREEN},
    {KEY_HOME, "Home", SDL_SCANCODE_HOME, SDLK_HOME},
    {KEY_END, "End", SDL_SCANCODE_END, SDLK_END},
    {KEY_LEFT, "Left", SDL_SCANCODE_LEFT, SDLK_LEFT},
    {KEY_UP, "Up", SDL_SCANCODE_UP, SDLK_UP},
    {KEY_RIGHT, "Right", SDL_SCANCODE_RIGHT, SDLK_RIGHT},
    {KEY_DOWN, "Down", SDL_SCANCODE_DOWN, SDLK_DOWN},
    {KEY_PAGEUP, "PageUp", SDL_SCANCODE_PAGEUP, SDLK_PAGEUP},
    {KEY_PAGEDOWN, "PageDown", SDL_SCANCODE_PAGEDOWN, SDLK_PAGEDOWN},
    {KEY_SHIFT, "Shift", SDL_SCANCODE_LSHIFT, SDLK_LSHIFT},
    {KEY_SHIFT, "RightShift", SDL_SCANCODE_RSHIFT, SDLK_RSHIFT},
    {KEY_CTRL, "Ctrl", SDL_SCANCODE_LCTRL, SDLK_LCTRL},
    {KEY_CTRL, "RightCtrl", SDL_SCANCODE_RCTRL, SDLK_RCTRL},
    {KEY_META, "Meta", SDL_SCANCODE_LGUI, SDLK_LGUI},
    {KEY_META, "RightMeta", SDL_SCANCODE_RGUI, SDLK_RGUI},
    {KEY_ALT, "Alt", SDL_SCANCODE_LALT, SDLK_LALT},
    {KEY_ALT, "RightAlt", SDL_SCANCODE_RALT, SDLK_RALT},
    {KEY_CAPSLOCK, "CapsLock", SDL_SCANCODE_CAPSLOCK, SDLK_CAPSLOCK},
    {KEY_NUMLOCK, "NumLock", SDL_SCANCODE_NUMLOCKCLEAR, SDLK_NUMLOCKCLEAR},
    {KEY_SCROLLLOCK, "ScrollLock", SDL_SCANCODE_SCROLLLOCK, SDLK_SCROLLLOCK},
    {KEY_F1, "F1", SDL_SCANCODE_F1, SDLK_F1},
    {KEY_F2, "F2", SDL_SCANCODE_F2, SDLK_F2},
    {KEY_F3, "F3", SDL_SCANCODE_F3, SDLK_F3},
    {KEY_F4, "F4", SDL_SCANCODE_F4, SDLK_F4},
    {KEY_F5, "F5", SDL_SCANCODE_F5, SDLK_F5},
    {KEY_F6, "F6", SDL_SCANCODE_F6, SDLK_F6},
    {KEY_F7, "F7", SDL_SCANCODE_F7, SDLK_F7},
    {KEY_F8, "F8", SDL_SCANCODE_F8, SDLK_F8},
    {KEY_F9, "F9", SDL_SCANCODE_F9, SDLK_F9},
    {KEY_F10, "F10", SDL_SCANCODE_F10, SDLK_F10},
    {KEY_F11, "F11", SDL_SCANCODE_F11, SDLK_F11},
    {KEY_F12, "F12", SDL_SCANCODE_F12, SDLK_F12},
    {KEY_MENU, "Menu", SDL_SCANCODE_APPLICATION, SDLK_APPLICATION},
    {KEY_BACK, "Back", SDL_SCANCODE_AC_BACK, SDLK_AC_BACK},
    {KEY_KP_MULTIPLY, "Keypad*", SDL_SCANCODE_KP_MULTIPLY, SDLK_KP_MULTIPLY},
    {KEY_KP_DIVIDE, "Keypad/", SDL_SCANCODE_KP_DIVIDE, SDLK_KP_DIVIDE},
    {KEY_KP_SUBTRACT, "Keypad-", SDL_SCANCODE_KP_MINUS, SDLK_KP_MINUS},
    {KEY_KP_PERIOD, "Keypad.", SDL_SCANCODE_KP_PERIOD, SDLK_KP_PERIOD},
    {KEY_KP_ADD, "Keypad+", SDL_SCANCODE_KP_PLUS, SDLK_KP_PLUS},
    {KEY_KP_0, "Keypad0", SDL_SCANCODE_KP_0, SDLK_KP_0},
    {KEY_KP_1, "Keypad1", SDL_SCANCODE_KP_1, SDLK_KP_1},
    {KEY_KP_2, "Keypad2", SDL_SCANCODE_KP_2, SDLK_KP_2},
    {KEY_KP_3, "Keypad3", SDL_SCANCODE_KP_3, SDLK_KP_3},
    {KEY_KP_4, "Keypad4", SDL_SCANCODE_KP_4, SDLK_KP_4},
    {KEY_KP_5, "Keypad5", SDL_SCANCODE_KP_5, SDLK_KP_5},
    {KEY_KP_6, "Keypad6", SDL_SCANCODE_KP_6, SDLK_KP_6},
    {KEY_KP_7, "Keypad7", SDL_SCANCODE_KP_7, SDLK_KP_7},
    {KEY_KP_8, "Keypad8", SDL_SCANCODE_KP_8, SDLK_KP_8},
    {KEY_KP_9, "Keypad9", SDL_SCANCODE_KP_9, SDLK_KP_9},
    {KEY_SPACE, "Space", SDL_SCANCODE_SPACE, SDLK_SPACE},
};

struct Place {
    SDL_Scancode scancode;
    char character;
};
constexpr Place SIGNS[] = {
    {SDL_SCANCODE_MINUS, '-'},        {SDL_SCANCODE_EQUALS, '='},     {SDL_SCANCODE_LEFTBRACKET, '['},
    {SDL_SCANCODE_RIGHTBRACKET, ']'}, {SDL_SCANCODE_BACKSLASH, '\\'}, {SDL_SCANCODE_SEMICOLON, ';'},
    {SDL_SCANCODE_APOSTROPHE, '\''},  {SDL_SCANCODE_GRAVE, '`'},      {SDL_SCANCODE_COMMA, ','},
    {SDL_SCANCODE_PERIOD, '.'},       {SDL_SCANCODE_SLASH, '/'},
};

Key of_character(int32_t c) {
    if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
    return c > ' ' && c < SDLK_SCANCODE_MASK ? Key(c) : KEY_NONE;
}

} // namespace

Key key_by_layout(int32_t keycode, int scancode) {
    for (const Named &key : KEYS)
        if (key.keycode == keycode) return key.key;
    constexpr int32_t LAST_LATIN = 0x24F;
    if (keycode > LAST_LATIN && keycode < SDLK_SCANCODE_MASK) return key_by_place(scancode);
    const Key key = of_character(keycode);
    return key == KEY_NONE && keycode ? KEY_UNKNOWN : key;
}

Key key_by_place(int scancode) {
    if (scancode >= SDL_SCANCODE_A && scancode <= SDL_SCANCODE_Z) return Key(KEY_A + scancode - SDL_SCANCODE_A);
    if (scancode >= SDL_SCANCODE_1 && scancode <= SDL_SCANCODE_9) return Key(KEY_1 + scancode - SDL_SCANCODE_1);
    if (scancode == SDL_SCANCODE_0) return KEY_0;
    for (const Place &sign : SIGNS)
        if (sign.scancode == scancode) return Key(sign.character);
    for (const Named &key : KEYS)
        if (key.scancode == scancode) return key.key;
    return KEY_UNKNOWN;
}

Key key_by_name(std::string_view name) {
    for (const Named &key : KEYS)
        if (key.name == name) return key.key;
    return name.size() == 1 ? of_character(name[0]) : KEY_NONE;
}

} // namespace engine
