#pragma once

#include <godot_cpp/variant/vector2.hpp>

#include <SDL.h>

#include <vector>

namespace godot {
class SceneTree;
}

namespace engine {

// Passes the system's events on to the game.
class SystemEvents {
    godot::SceneTree *tree;
    SDL_Window *window;                // null in tests, which push their own events
    std::vector<SDL_FingerID> fingers; // SDL's ids, by the index that the game sees; -1: free
    std::vector<SDL_GameController *> pads;
    int64_t held_buttons = 0; // MouseButtonMask

    godot::Vector2 pixels(float x, float y) const; // converts from window coordinates
    godot::Vector2 window_pixels() const;
    void handle(const SDL_Event &event);
    void handle_window(const SDL_WindowEvent &event);
    void handle_key(const SDL_KeyboardEvent &event);
    void handle_text(const char *text);
    void handle_button(const SDL_MouseButtonEvent &event);
    void handle_wheel(const SDL_MouseWheelEvent &event);
    void handle_finger(const SDL_TouchFingerEvent &event);
    void notify(int what) const;
    void read_pads() const;

public:
    SystemEvents(godot::SceneTree *tree, SDL_Window *window) : tree(tree), window(window) {}
    ~SystemEvents();
    void deliver();
};

} // namespace engine
