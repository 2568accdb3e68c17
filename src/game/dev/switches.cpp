#include "src/game/callable_helpers.h"
#include "src/game/main.h"
#include "src/game/models.h"
#include "src/game/save.h"
#include "src/game/sfx.h"

#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/classes/window.hpp>

namespace {

struct Given {
    Main *main;
    String value; // what stands behind "="
    bool &plays;

    float number() const { return float(value.to_float()); }
};

struct Switch {
    const char *name; // with "=" when it takes a value
    const char *help;
    void (*act)(const Given &);
};

void set_shot_size(const Given &given) {
    const PackedStringArray sides = given.value.split("x");
    const Vector2i size(int(sides[0].to_int()), sides.size() > 1 ? int(sides[1].to_int()) : 0);
    if (size.x > 0 && size.y > 0) given.main->shot_size = size;
}

void dump_prims_later(const Given &given) {
    given.main->get_tree()->create_timer(40)->connect("timeout", fn(given.main, [] { Models::dump_prims(); }));
}

void switch_vsync_off(const Given &) {
    DisplayServer::get_singleton()->window_set_vsync_mode(DisplayServer::VSYNC_DISABLED);
}

void print_switches(const Given &);

// clang-format off
const Switch SWITCHES[] = {
    {"--help",       "list these switches and end",                      print_switches},
    {"--play",       "skip the menu",                                    [](auto &g) { g.plays = true; }},
    {"--level=",     "the same; the value is not used",                  [](auto &g) { g.plays = true; }},
    {"--fresh",      "start a new farm in place of the current one",     [](auto &) { Save::inst->data = Dictionary(); }},
    {"--timescale=", "speed of the game's time",                         [](auto &g) { Engine::get_singleton()->set_time_scale(g.value.to_float()); }},

    {"--shots=",     "draw into numbered pictures in this folder",       [](auto &g) { g.main->shots_dir = g.value; }},
    {"--shotsize=",  "their size, WxH (720x1560)",                       set_shot_size},
    {"--every=",     "real seconds between them (4)",                    [](auto &g) { g.main->shot_every = g.number(); }},

    {"--sound",      "a run with switches is mute without this one",     [](auto &) { AudioServer::get_singleton()->set_bus_mute(0, false); }},
    {"--sfxlog",     "log every sound",                                  [](auto &) { Sfx::inst->log = true; }},
    {"--scale3d=",   "resolution of the 3D picture (1)",                 [](auto &g) { g.main->get_tree()->get_root()->set_scaling_3d_scale(g.number()); }},
    {"--novsync",    "don't wait for the screen",                        switch_vsync_off},
    {"--dumpprims",  "write the shapes made so far to a file after 40 s", dump_prims_later},
};
// clang-format on

void print_switches(const Given &given) {
    for (const Switch &row : SWITCHES) UtilityFunctions::print(vformat("  %-14s %s", row.name, row.help));
    given.main->get_tree()->quit();
}

} // namespace

bool Main::autoplay = false;

// For developers. A later switch of the same kind counts; what nobody knows here is for somebody else.
bool Main::_read_switches(const Array &args) {
    if (!args.is_empty()) AudioServer::get_singleton()->set_bus_mute(0, true);
    bool plays = false;
    for (const String arg : args) {
        const int64_t equals = arg.find("=");
        const String name = arg.left(equals < 0 ? arg.length() : equals + 1);
        for (const Switch &row : SWITCHES)
            if (name == row.name) row.act({this, arg.substr(name.length()), plays});
    }
    return plays;
}
