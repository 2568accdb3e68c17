#pragma once

#include <godot_cpp/variant/string.hpp>

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace engine {

// The desktop's own dialog for choosing a file, run as a separate program.
class SystemFileDialog {
    struct Run {
        std::atomic<bool> dropped = false;
        std::atomic<int> process = 0;
    };
    std::shared_ptr<Run> run;

public:
    struct Request {
        std::string title, folder;
        std::string filter_name;
        std::vector<std::string> patterns; // "*.png"
    };
    // Returns null if the desktop has no such dialog. `answer` gets "" if no file was chosen.
    static std::unique_ptr<SystemFileDialog> open(const Request &request,
                                                  std::function<void(const godot::String &path)> answer);
    ~SystemFileDialog(); // closes the dialog without calling `answer`
};

} // namespace engine
