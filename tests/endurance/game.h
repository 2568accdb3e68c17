#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

using namespace godot;

// The real program without a window, on a data folder of its own and on a network with nobody else on it.
class Game {
public:
    const std::filesystem::path home;

    Game();
    Game(const Game &) = delete;
    ~Game();

    // Ends by itself after this much game time. Only processor time counts as a hang, so a busy machine does no harm.
    void start(double seconds, const std::string &switches);
    bool wait_until(const std::function<bool()> &holds); // checks whenever the game writes a file; false: it has ended
    void kill();
    std::string finish(); // waits for its end; "" or what went wrong

    std::string log() const;    // since its start
    std::string errors() const; // the error lines of that
    std::filesystem::path save_file(const char *suffix = "") const;
    void put_save(const std::string &text) const;
    Dictionary saved() const; // the whole file, as the next start will find it; empty: none that can be read

    static int fps(); // SOWBROOK_FPS

private:
    pid_t child = 0;
    int changes; // of the folder, from inotify
};

// A line "SOWBROOK bought ..." of the log.
struct Purchase {
    std::string id;
    int level;
    int64_t money_left;
    double at_s; // since the program's start

    static std::optional<Purchase> in(const std::string &line);
};

// A file with something under every key: an hour of the bot's play, a second farm, open trades and a team's records.
std::string lived_in_save(int age_s = 0);

Dictionary farm_of(const Dictionary &file, int index = 0);
std::vector<std::string> lines_of(const std::string &text);
double setting(const char *name, double usual); // from the environment
