#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {
class VBoxContainer;
}
class Hud;

using namespace godot;

// The team's chat, voice buttons and the player's profile, a companion of the HUD. Source: team/alone.cpp.
class TeamUI : public Node {
    GDCLASS(TeamUI, Node)

public:
    Hud *hud = nullptr;
    VBoxContainer *bar = nullptr; // chat and voice buttons at the side; null until there is a team
    bool chat_open = false;

    bool want_bar() const;
    void show_profile(const Callable &on_done);
    void closed() { chat_open = false; } // the HUD has cleared its overlay

protected:
    static void _bind_methods() {}
};
