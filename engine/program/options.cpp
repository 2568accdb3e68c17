#include "engine/program/options.h"

#include <charconv>

namespace engine {

namespace {

template <typename T> bool read_number(const std::string &text, T &number, T least) {
    T value{};
    const char *end = text.data() + text.size();
    auto [stop, problem] = std::from_chars(text.data(), end, value);
    if (problem != std::errc() || stop != end || value < least) return false;
    number = value;
    return true;
}

bool read_resolution(const std::string &text, godot::Vector2i &size) {
    const size_t cross = text.find('x');
    return cross != std::string::npos && read_number(text.substr(0, cross), size.x, 1) &&
           read_number(text.substr(cross + 1), size.y, 1) && size.x <= 16384 && size.y <= 16384;
}

bool read_picture(const std::string &text, std::vector<std::pair<int64_t, std::string>> &pictures) {
    const size_t equals = text.find('=');
    int64_t frame = 0;
    if (equals == std::string::npos || equals + 1 == text.size()) return false;
    if (!read_number(text.substr(0, equals), frame, int64_t(1))) return false;
    pictures.emplace_back(frame, text.substr(equals + 1));
    return true;
}

// Returns the flag of an option that takes no value; null for any other option.
bool *flag_of(ProgramOptions &options, const std::string &name) {
    if (name == "--headless") return &options.headless;
    if (name == "--offscreen") return &options.offscreen;
    if (name == "--as-debug") return &options.as_debug;
    if (name == "--phone") return &options.phone;
    return name == "--help" || name == "-h" ? &options.help : nullptr;
}

} // namespace

const char *options_help() {
    return R"(sowbrook [options] [-- switches of the game]

  --path DIR             folder with project.godot (default: "project" beside the program, else the current one)
  --as-debug             a release counts as a debug build: statistics, debug_args.txt, logs in the data folder
  --headless             no window, nothing drawn, everything else alive
  --offscreen            no window, but the frames that somebody looks at are drawn
  --draw-from N          with --offscreen: draw every frame from this one on, for measuring
  --resolution WxH       size of the window in pixels
  --fixed-fps N          every frame counts 1/N s, however long it takes; the clocks keep up with it
  --quit-after N         end after N frames
  --slow-frames MS       tell of each frame that keeps the processor busy for longer
  --picture-at N=FILE    save frame N as PNG; may be given several times
  --record-sound FILE    write what would be heard into a WAV file, exactly as long as the frames last
  --input FILE           play the input in FILE, one action a line; positions in pixels of the window:
                           FRAME tap X Y
                           FRAME touch X Y (with a finger)
                           FRAME drag X Y X2 Y2 SECONDS
                           FRAME move X Y
                           FRAME wheel X Y up|down
                           FRAME key NAME [down|up]
                           FRAME text WORDS
                           FRAME close
  --phone                as if on a phone: the keyboard lies on the screen, and a stand-in for the phone's plugin
                         answers the game, always with success
  --phone-failure REASON the same, but its requests fail with this reason (BUSY, PERMISSION …)
  --notch N              the same, and the upper N pixels of its screen are no good
  --help                 this text
)";
}

ProgramOptions parse_options(const std::vector<std::string> &arguments) {
    ProgramOptions options;
    size_t i = 0;
    for (; i < arguments.size() && arguments[i] != "--"; i++) {
        const std::string &name = arguments[i];
        options.arguments.push_back(name);
        if (bool *flag = flag_of(options, name)) {
            *flag = true;
            continue;
        }
        const bool known = name == "--path" || name == "--resolution" || name == "--fixed-fps" ||
                           name == "--quit-after" || name == "--picture-at" || name == "--record-sound" ||
                           name == "--input" || name == "--phone-failure" || name == "--slow-frames" ||
                           name == "--draw-from" || name == "--notch";
        if (!known) {
            options.error = "Unknown option " + name + " (switches of the game stand behind --)";
            return options;
        }
        if (i + 1 == arguments.size() || arguments[i + 1] == "--") {
            options.error = name + " needs a value";
            return options;
        }
        const std::string &value = arguments[++i];
        options.arguments.push_back(value);
        bool good = !value.empty();
        if (name == "--path") options.project = value;
        if (name == "--input") options.input = value;
        if (name == "--record-sound") options.sound = value;
        if (name == "--phone-failure") options.phone_failure = value;
        if (name == "--resolution") good = read_resolution(value, options.resolution);
        if (name == "--fixed-fps") good = read_number(value, options.fixed_fps, 1);
        if (name == "--quit-after") good = read_number(value, options.quit_after, int64_t(1));
        if (name == "--notch") good = read_number(value, options.notch, 1);
        if (name == "--draw-from") good = read_number(value, options.draw_from, int64_t(1));
        if (name == "--slow-frames") good = read_number(value, options.slow_frame, 0.001);
        if (name == "--picture-at") good = read_picture(value, options.pictures);
        if (!good) {
            options.error = name + " can't be \"" + value + "\"";
            return options;
        }
    }
    if (i < arguments.size()) options.user_arguments.assign(arguments.begin() + int64_t(i) + 1, arguments.end());
    options.phone |= !options.phone_failure.empty() || options.notch > 0;
    if (options.headless && options.offscreen) options.error = "--headless draws nothing, --offscreen does: choose one";
    if (options.headless && !options.pictures.empty()) options.error = "--headless draws no pictures; use --offscreen";
    return options;
}

} // namespace engine
