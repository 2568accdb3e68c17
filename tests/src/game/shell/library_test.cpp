// A call by a name that isn't bound silently does nothing. So these tests read such names from the game's sources and
// check that the classes have them.

#include "source_dir.h"
#include "tests/src/game/game_fixture.h"

#include <filesystem>
#include <fstream>
#include <map>
#include <regex>

namespace {

const std::filesystem::path SOURCES = SOWBROOK_SOURCE_DIR "/src";

struct Line {
    std::string file, text;
};

std::vector<Line> lines_of(const std::string &ending) {
    std::vector<Line> lines;
    for (const auto &entry : std::filesystem::recursive_directory_iterator(SOURCES)) {
        if (entry.path().extension() != ending) continue;
        const std::string file = entry.path().lexically_relative(SOURCES);
        std::ifstream in(entry.path());
        for (std::string text; std::getline(in, text);) lines.push_back({file, text});
    }
    return lines;
}

// The first group of each match.
std::vector<std::string> found_in(const std::string &text, const std::regex &pattern) {
    return {std::sregex_token_iterator(text.begin(), text.end(), pattern, 1), std::sregex_token_iterator()};
}

bool answers(const std::string &class_name, const std::string &name) {
    const Variant made = ClassDB::instantiate(class_name.c_str());
    Object *object = made;
    const bool known = object && (object->has_method(name.c_str()) || object->has_signal(name.c_str()));
    if (Node *node = Object::cast_to<Node>(object)) memdelete(node);
    return known;
}

} // namespace

using Library = GameTest;

TEST_F(Library, registers_every_class_that_a_header_declares) {
    const std::regex declared(R"(GDCLASS\((\w+),)");
    int classes = 0;
    for (const Line &line : lines_of(".h")) {
        if (!line.text.starts_with("    GDCLASS")) continue;
        for (const std::string &name : found_in(line.text, declared)) {
            EXPECT_TRUE(ClassDB::class_exists(name.c_str())) << name << " of " << line.file;
            classes++;
        }
    }
    EXPECT_GT(classes, 100);
}

TEST_F(Library, every_name_that_a_core_calls_is_bound_on_a_class_that_it_meets) {
    const std::map<std::string, std::vector<std::string>> MEETS = {
        {"conveyor_core.cpp", {"Sfx"}},
        {"counter_core.cpp", {"SellCounter", "Customer"}},
        {"customer_brain.cpp", {"Customer"}},
        {"hauler_brain.cpp", {"Hauler", "Sfx"}},
        {"item_core.cpp", {"Item"}},
        {"machine_core.cpp", {"Machine"}},
        {"pet_core.cpp", {"Pet"}},
        {"producer_core.cpp", {"Producer"}},
        {"stack_core.cpp", {"StackCarrier"}},
        {"stack_core_herd.cpp", {"StackCarrier"}},
        {"truck_core.cpp", {"TruckDepot"}},
        {"worker_brain.cpp", {"Worker", "Sfx"}},
    };
    const std::regex quoted(R"re(\("(\w+)"\))re");
    int names = 0;
    for (const Line &line : lines_of(".cpp")) {
        if (line.file.starts_with("game/") || line.text.find("static const StringName") == std::string::npos) continue;
        ASSERT_TRUE(MEETS.contains(line.file)) << "whom does " << line.file << " call?";
        for (const std::string &name : found_in(line.text, quoted)) {
            const auto binds = [&](const std::string &class_name) { return answers(class_name, name); };
            EXPECT_TRUE(std::ranges::any_of(MEETS.at(line.file), binds)) << name << " in " << line.file;
            names++;
        }
    }
    EXPECT_GT(names, 30);
}

TEST_F(Library, every_class_has_the_methods_and_signals_that_it_names_on_itself) {
    const std::regex method_head(R"(^(?:[\w:<>]+ [*&]?)+(\w+)::\w+\()");
    const std::regex own_name(R"re((?:Callable\(this, |[ (]call_deferred\(|[ (]emit_signal\()"(\w+)")re");
    std::string in_class;
    int names = 0;
    for (const Line &line : lines_of(".cpp")) {
        if (!line.text.starts_with(' ') && line.text.find("::") != std::string::npos)
            for (const std::string &name : found_in(line.text, method_head)) in_class = name;
        if (line.text.find("(this, \"") == std::string::npos && line.text.find("_deferred(\"") == std::string::npos &&
            line.text.find("_signal(\"") == std::string::npos)
            continue;
        for (const std::string &name : found_in(line.text, own_name)) {
            EXPECT_TRUE(answers(in_class, name)) << in_class << "::" << name << " in " << line.file;
            names++;
        }
    }
    EXPECT_GT(names, 50);
}
