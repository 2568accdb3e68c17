#pragma once

#include <cstdint>

struct SDL_Window;

// The OpenGL context of the main thread: one for the whole run.

namespace engine {

// The window must have been made with SDL_WINDOW_OPENGL. If there is no usable driver (OpenGL 3.1), prints the reason
// and returns false.
bool make_context_for_window(SDL_Window *window);
// For running without a window. Works even on machines without a screen or a graphics card.
bool make_offscreen_context();
// For measurements; lasts until the end of the run. The renderer does all its work, but its OpenGL calls do nothing.
void make_context_without_driver();
void destroy_context();
bool has_context();

// Shows what is in framebuffer 0; waits for the screen if vertical sync is on. Does nothing offscreen.
void present();
void set_vertical_sync(bool on);
// The size of framebuffer 0 in pixels; (0, 0) offscreen.
void get_window_pixels(int &width, int &height);

// What the driver offers beyond OpenGL 3.1, and whether the processor does the drawing. All false without a context.
struct ContextFeatures {
    bool reversed_depth = false; // depth from 0 to 1 and a 32-bit float buffer
    bool base_instance = false;  // a draw call can start at any instance in a buffer
    bool anisotropic_filter = false;
    bool on_processor = false; // there is no graphics card, or it isn't used
};
const ContextFeatures &get_context_features();

} // namespace engine
