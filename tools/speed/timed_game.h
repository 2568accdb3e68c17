#pragma once

#include <cmath>
#include <functional>
#include <string>
#include <vector>

namespace godot {
class SceneTree;
}
class Main;
class World;

// What frames have cost, in ms of the main thread's processor time: other programs and waiting for the disk don't
// count.
struct Frames {
    std::vector<double> ms;

    void add(const Frames &more) { ms.insert(ms.end(), more.ms.begin(), more.ms.end()); }
    double at_share(double share) const; // 0.99: no more than one in a hundred is dearer
    double median() const { return at_share(.5); }
    double longest() const { return at_share(1); }
    double sum() const;
};

// The game as the program runs it, from the title on, in a window of 1280 x 720 at 60 frames a second that nobody waits
// for. Everything is culled, sorted and handed over for drawing, but there is no graphics driver. One in a process.
class TimedGame {
public:
    int frames_a_second = 60;
    static inline double slow_ms = INFINITY; // dearer frames are told, with their time for `perf report --time`

    TimedGame(const std::string &data_folder, const std::vector<std::string> &switches);

    double frame(const std::function<void()> &deed = {}); // the deed counts as part of it
    Frames run(double seconds);
    Frames press_play(); // until the loading screen has gone
    Frames go_to_menu(); // until the title stands
    World &farm() const;
    void resize(int width, int height);

    static int draw_calls(); // of the last frame, shadows and interface included
    static double memory_mb();

private:
    godot::SceneTree *tree = nullptr;
    Main *shell = nullptr;

    bool is_loading() const;
};
