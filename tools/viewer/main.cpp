/*
 * Turns the command line into one run of the engine that shows a model in a window, draws it into
 * a picture or fills sheets with many models. read_wishes keeps the viewer's own options in Wishes
 * and passes the others on to engine::parse_options. show_one and show_sheets then complete the
 * program's options and hand over a scenes callback, which builds the nodes once there is a tree.
 * These callbacks hold references to local variables, so run_program has to be called before the
 * function that made them returns.
 */
#include "engine/program/program.h"
#include "src/game/callable_helpers.h"
#include "src/library_entry.h"
#include "tools/viewer/measure.h"
#include "tools/viewer/show.h"

#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <cstdio>
#include <cstdlib>
#include <filesystem>

static const char HELP[] = R"(model_viewer NAME|list [options]

Shows a model as built (above) and as the game shows it (below): from three sides, from the game's camera, and small in
the corner as large as in a window of 720 lines. Says its parts, children, size and triangles.

  list                   all names
  --picture FILE.png     no window, one picture
  --sheet FILE.png       no window; all models whose names begin with NAME ("" for all), 48 a picture: FILE-2.png ...
  --walk                 people and animals in mid-stride
  --turn DEGREES         turns the models: at 180 the game's camera sees the faces of people, animals and icons
  --parts                prints every part
  --path DIR             the game's project
)";

// An empty picture or sheet means that none was asked for, and main chooses between window,
// picture and sheets by that.
struct Wishes {
    std::string name, picture, sheet;
    bool walk = false, parts = false;
    float turn = 0;
    std::vector<std::string> engine; // options for the program
};

static bool read_wishes(int count, char **arguments, Wishes &wishes) {
    bool named = false;
    wishes.engine = {"--path", SOWBROOK_PROJECT};
    for (int i = 1; i < count; i++) {
        const std::string word = arguments[i];
        // Steps i on to the value, so the loop doesn't read it as a word of its own. At the end of
        // the line it gives "", which leaves --picture unset and makes --turn 0.
        auto value = [&] { return i + 1 < count ? arguments[++i] : ""; };
        if (word == "--picture") {
            wishes.picture = value();
        } else if (word == "--sheet") {
            wishes.sheet = value();
        } else if (word == "--walk") {
            wishes.walk = true;
        } else if (word == "--turn") {
            wishes.turn = float(std::atof(value()));
        } else if (word == "--parts") {
            wishes.parts = true;
        } else if (word.rfind("--", 0) == 0) {
            wishes.engine.push_back(word);
            // Every other option is taken to have a value, --offscreen apart. Another option
            // without one has to be excepted here too, or it would swallow the model's name.
            if (word != "--offscreen") wishes.engine.push_back(value());
        } else {
            // The last bare word wins.
            wishes.name = word;
            named = true;
        }
    }
    // A sheet needs no name, because an empty one matches all models.
    return named || !wishes.sheet.empty();
}

static void describe(const ViewerRow &row, bool parts) {
    // The model is built twice: as the table makes it for the parts and the size, and as the game
    // shows it for the triangles. Neither joins the tree, so both are deleted here.
    Node3D *model = row.build();
    std::printf("%s: %s\n", row.name, summary(model).c_str());
    parts ? print_parts(model) : print_children(model);
    memdelete(model);
    Node3D *shown = in_game(row);
    std::printf("  %d triangles in the game\n", triangle_count(shown));
    memdelete(shown);
    std::fflush(stdout);
}

static ModelShow *add_show(SceneTree *tree, const Wishes &wishes) {
    // The tree owns the show once it is added. Walking and turn are set before that.
    ModelShow *show = memnew(ModelShow);
    show->walking = wishes.walk;
    show->turn = wishes.turn;
    tree->get_root()->set_content_scale_size(Vector2i()); // pixels
    tree->get_root()->add_child(show);
    return show;
}

static int show_one(const Wishes &wishes, engine::ProgramOptions &options) {
    const ViewerRow *row = find_row(wishes.name);
    if (!row) {
        std::fprintf(stderr, "There is no model \"%s\"; list tells all names.\n", wishes.name.c_str());
        return 2;
    }
    // Zero means that the command line gave no resolution, so a given one is kept; show_sheets
    // sets its own in any case.
    if (options.resolution == Vector2i()) options.resolution = ModelShow::one_size();
    if (!wishes.picture.empty()) {
        options.offscreen = true;
        // Pairs of a frame's number and a file: the picture is taken in frame 1, which is also the
        // last.
        options.pictures = {{1, wishes.picture}};
        options.quit_after = 1;
    }
    options.scenes = [&](SceneTree *tree) {
        describe(*row, wishes.parts);
        ModelShow *show = add_show(tree, wishes);
        // A single picture needs no motion, so the show moves only without one.
        show->moving = wishes.picture.empty();
        show->show_one(*row);
        return true;
    };
    return engine::run_program(options);
}

static std::string page_file(const std::string &file, size_t page) {
    // The first page keeps the name as given. "icons.png" becomes "icons-2.png" for page 1, and
    // "icons" without an ending becomes "icons-2".
    if (!page) return file;
    const size_t dot = file.rfind('.');
    return file.substr(0, dot) + "-" + std::to_string(page + 1) + (dot == std::string::npos ? "" : file.substr(dot));
}

// A page a frame.
static int show_sheets(const Wishes &wishes, engine::ProgramOptions &options) {
    std::vector<const ViewerRow *> rows;
    // rfind from position 0 can match only at the start, so this tests for a prefix.
    for (const ViewerRow *row : all_rows())
        if (std::string(row->name).rfind(wishes.name, 0) == 0) rows.push_back(row);
    if (rows.empty()) {
        std::fprintf(stderr, "No model's name begins with \"%s\".\n", wishes.name.c_str());
        return 2;
    }
    constexpr size_t PAGE = ModelShow::SHEET_COLUMNS * ModelShow::SHEET_ROWS;
    // Rounds up: with 48 a page, 100 models need (100 + 47) / 48 = 3 pages.
    const size_t pages = (rows.size() + PAGE - 1) / PAGE;
    options.offscreen = true;
    options.resolution = ModelShow::sheet_size(int(rows.size()));
    options.quit_after = int64_t(pages);
    // Pages count from 0 and frames from 1, so page 0 is taken in frame 1.
    for (size_t page = 0; page < pages; page++)
        options.pictures.emplace_back(int64_t(page) + 1, page_file(wishes.sheet, page));

    ModelShow *show = nullptr;
    size_t next = 0;
    auto turn_page = [&](SceneTree *tree) {
        memdelete(show);
        show = add_show(tree, wishes);
        // The last page may be shorter: 100 models are shown as 0 to 48, 48 to 96 and 96 to 100,
        // each end excluded.
        const size_t end = std::min(next + PAGE, rows.size());
        show->show_sheet({rows.begin() + int64_t(next), rows.begin() + int64_t(end)});
        next = end;
    };
    options.scenes = [&](SceneTree *tree) {
        RenderingServer::get_singleton()->directional_shadow_atlas_set_size(512, true); // enough for small pictures
        // The signal comes once a frame, which keeps the pages in step with the numbered pictures.
        // turn_page, show and next live in this function, which waits in run_program meanwhile.
        tree->connect("process_frame", fn(nullptr, [&turn_page, tree] { turn_page(tree); }));
        return true;
    };
    return engine::run_program(options);
}

static bool has_display() {
#ifdef __linux__
    return std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY");
#else
    return true;
#endif
}

int main(int count, char **arguments) {
    Wishes wishes;
    if (!read_wishes(count, arguments, wishes)) {
        std::fputs(HELP, stdout);
        // Help that was asked for, or a call without arguments, is a success; any other incomplete
        // command line gives 2.
        return count == 1 || arguments[1] == std::string("--help") ? 0 : 2;
    }
    // Answered before the engine's options are parsed, so a list needs no display.
    if (wishes.name == "list") {
        for (const ViewerRow *row : all_rows()) std::puts(row->name);
        return 0;
    }
    engine::ProgramOptions options = engine::parse_options(wishes.engine);
    if (!options.error.empty()) {
        std::fprintf(stderr, "model_viewer: %s\n", options.error.c_str());
        return 2;
    }
    options.library = mowstead_init;
    // Without a display a window is replaced by a picture: setting wishes.picture makes show_one
    // run offscreen and stop after one frame.
    if (wishes.picture.empty() && wishes.sheet.empty() && !options.offscreen && !has_display()) {
        std::filesystem::create_directories("pictures");
        wishes.picture = "pictures/" + wishes.name + ".png";
        std::printf("No display here: the picture lies in %s.\n", wishes.picture.c_str());
    }
    return wishes.sheet.empty() ? show_one(wishes, options) : show_sheets(wishes, options);
}
