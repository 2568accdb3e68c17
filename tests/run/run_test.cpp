#include <godot_cpp/classes/image.hpp>

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>

using namespace godot;
namespace fs = std::filesystem;

namespace {

std::string text_of(const fs::path &file) {
    std::ifstream in(file);
    std::stringstream text;
    text << in.rdbuf();
    return text.str();
}

struct Screen {
    const char *name, *resolution, *switches;
    int width, height;

    friend void PrintTo(const Screen &screen, std::ostream *out) { *out << screen.name; }
};

class Run : public ::testing::TestWithParam<Screen> {};

const Screen SCREENS[] = {
    {"Wide", "1280x720", "", 1280, 720},
    {"Upright", "720x1560", "", 720, 1560},
    {"Arabic", "1280x720", "--lang=ar", 1280, 720},
};

} // namespace

// A first start: the program shows something worth looking at, logs no error and ends by itself.
TEST_P(Run, StartsCleanAndShowsAPicture) {
    const Screen &screen = GetParam();
    fs::path home = fs::temp_directory_path() / ("sowbrook_run_" + std::string(screen.name));
    fs::remove_all(home);
    fs::create_directories(home);
    fs::path picture = home / "picture.png", output = home / "output.txt";
    std::string command = "XDG_DATA_HOME='" + home.string() +
                          "' '" SOWBROOK_PROGRAM "' --path '" SOWBROOK_SOURCE_DIR
                          "/project' --offscreen --fixed-fps 30 --quit-after 32 --resolution " +
                          screen.resolution + " --picture-at 30='" + picture.string() + "' -- " + screen.switches +
                          " >'" + output.string() + "' 2>&1";
    ASSERT_EQ(std::system(command.c_str()), 0) << text_of(output);

    fs::path log_file = home / "Sowbrook/logs/godot.log";
    EXPECT_TRUE(fs::exists(log_file));
    std::string log = text_of(log_file);
    for (const std::string &text : {text_of(output), log}) EXPECT_EQ(text.find("ERROR"), std::string::npos) << text;

    Ref<Image> image;
    image.instantiate();
    ASSERT_EQ(image->load(String(picture.c_str())), OK);
    EXPECT_EQ(image->get_width(), screen.width);
    EXPECT_EQ(image->get_height(), screen.height);
    std::set<uint32_t> colours;
    for (int y = 0; y < screen.height; y += 3)
        for (int x = 0; x < screen.width; x += 3) colours.insert(image->get_pixel(x, y).to_rgba32());
    EXPECT_GT(colours.size(), 300u) << "the picture is as good as blank";
    fs::remove_all(home);
}

INSTANTIATE_TEST_SUITE_P(Screens, Run, ::testing::ValuesIn(SCREENS),
                         [](const ::testing::TestParamInfo<Screen> &info) { return info.param.name; });
