#include "src/game/loading.h"
#include "src/game/menu.h"

// Not written yet: an empty menu, and a loading screen that has nothing to prepare.

void Menu::_bind_methods() { ADD_SIGNAL(MethodInfo("play_pressed")); }
void Menu::_ready() {}
void Menu::_process(double delta) {}

void Loading::_bind_methods() { ADD_SIGNAL(MethodInfo("build_world")); }
void Loading::_ready() { set_process_mode(PROCESS_MODE_ALWAYS); }
void Loading::_process(double delta) {
    emit_signal("build_world");
    queue_free();
}
