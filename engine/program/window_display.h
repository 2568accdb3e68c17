#pragma once

#include "engine/scene/display.h"

#include <SDL.h>

#include <memory>

namespace engine {

// The system's window, with the graphics context in it.
class WindowDisplay final : public Display {
    SDL_Window *window = nullptr;
    SDL_Cursor *pointers[Server::CURSOR_MAX] = {};
    Server::WindowMode wanted = Server::WINDOW_MODE_WINDOWED;
    uint32_t wanted_until = 0; // ms; if the system hasn't applied the wanted mode by then, it is given up

    WindowDisplay() = default;
    void apply_mode() const;
    Server::WindowMode current_mode() const;

public:
    // Prints an error and returns null if there is no display or no usable graphics driver.
    static std::unique_ptr<WindowDisplay> open(const String &title, const Vector2i &pixels, const String &icon);
    ~WindowDisplay() override;

    SDL_Window *get_window() const { return window; }
    Vector2i pixel_size() const;
    bool is_shown() const; // neither minimised nor hidden; only then does the screen pace the frames
    // Repeats the last mode request until it takes effect. Called every frame, since window managers respond late, or
    // miss the first of two requests.
    void keep_mode();

    String name() const override { return SDL_GetCurrentVideoDriver(); }
    bool has_feature(Server::Feature feature) const override;
    void resize(const Vector2i &pixels) override;
    void set_title(const String &title) override { SDL_SetWindowTitle(window, title.utf8().get_data()); }
    void set_mode(Server::WindowMode to) override;
    Server::WindowMode get_mode() const override;
    void set_vsync(Server::VSyncMode to) override;
    bool is_focused() const override { return SDL_GetWindowFlags(window) & SDL_WINDOW_INPUT_FOCUS; }

    int current_screen() const override { return std::max(0, SDL_GetWindowDisplayIndex(window)); }
    Rect2i screen_rect(int screen) const override;
    Rect2i usable_rect(int screen) const override;
    float refresh_rate(int screen) const override;
    float scale(int screen) const override;

    void set_text_input(bool on) override;
    void set_text_place(const Vector2i &pixels) override;
    void set_clipboard(const String &text) override { SDL_SetClipboardText(text.utf8().get_data()); }
    String get_clipboard() const override;
    void set_pointer_shape(Server::CursorShape shape) override;
};

} // namespace engine
