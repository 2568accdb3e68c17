#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

class Hud;

using namespace godot;

// The pages about the team's rewards. Source: team/alone.cpp.
class CoopUI : public RefCounted {
    GDCLASS(CoopUI, RefCounted)

public:
    static void fill_goals(Hud *hud); // the CO-OP tab of the open goals panel

protected:
    static void _bind_methods() {}
};
