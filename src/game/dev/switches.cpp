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

// For developers. A later switch of the same kind counts; what nobody knows here is for somebody else.
bool Main::_read_switches(const Array &args) {
    if (!args.is_empty() && !args.has("--sound")) AudioServer::get_singleton()->set_bus_mute(0, true);
    bool plays = false;
    for (const String arg : args) {
        const int64_t equals = arg.find("=");
        const String name = arg.left(equals < 0 ? arg.length() : equals + 1);
        const String value = arg.substr(name.length());

        if (arg == "--play" || name == "--level=") plays = true;
        if (arg == "--fresh") Save::inst->data = Dictionary();
        if (arg == "--novsync") DisplayServer::get_singleton()->window_set_vsync_mode(DisplayServer::VSYNC_DISABLED);
        if (arg == "--sfxlog") Sfx::inst->log = true;
        if (arg == "--dumpprims")
            get_tree()->create_timer(40)->connect("timeout", fn(this, [] { Models::dump_prims(); }));
        if (name == "--timescale=") Engine::get_singleton()->set_time_scale(value.to_float());
        if (name == "--scale3d=") get_tree()->get_root()->set_scaling_3d_scale(float(value.to_float()));
        if (name == "--shots=") shots_dir = value;
        if (name == "--every=") shot_every = float(value.to_float());
        if (name == "--shotsize=") {
            const PackedStringArray sides = value.split("x");
            const Vector2i size(int(sides[0].to_int()), sides.size() > 1 ? int(sides[1].to_int()) : 0);
            if (size.x > 0 && size.y > 0) shot_size = size;
        }
    }
    return plays;
}
