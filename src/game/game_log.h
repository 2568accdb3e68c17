#pragma once

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/node.hpp>

using namespace godot;

// The log files that a player can send in after a problem: details of the device, how the game ran, and a copy
// of the engine's log. The previous run's files are kept beside them. Phones write none.
// Source: shell/game_log.cpp.
class GameLog : public Node {
    GDCLASS(GameLog, Node)

    String dir;
    Ref<FileAccess> file; // null: no log
    double stats_timer = 0;
    int64_t engine_log_len = -1; // bytes copied so far; -1: copy from the beginning

    static String _pick_dir();
    static String _engine_log_path();
    void _copy_previous_engine_log() const;
    void _header();
    void _mirror_engine_log();

protected:
    static void _bind_methods();
    void _notification(int what);

public:
    static GameLog *inst;

    GameLog();
    ~GameLog() override;
    void _ready() override;
    void _process(double delta) override;

    void line(const String &msg);
};
