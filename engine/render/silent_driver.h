#pragma once

#include <functional>
#include <vector>

namespace engine {

// For measuring what a frame costs the processor apart from the graphics driver: while one of these exists, OpenGL's
// entry points that draw, bind and send do nothing. Draw a few frames first, so that all textures, meshes and programs
// exist already.
class SilentDriver {
public:
    SilentDriver();
    ~SilentDriver();
    SilentDriver(const SilentDriver &) = delete;
    SilentDriver &operator=(const SilentDriver &) = delete;

    // Also silences the entry points that create objects or return values, for the whole run: see
    // make_context_without_driver().
    void stand_in_for_all();

private:
    std::vector<std::function<void()>> undo;

    template <typename R, typename... A> void silence(R (*&function)(A...));
};

} // namespace engine
