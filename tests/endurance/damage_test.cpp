// Save files with damaged values: SOWBROOK_RECORDS of them, from number SOWBROOK_FIRST on, SOWBROOK_JOBS at a time.
// A number always gives the same damage.

#include "engine/core/inside.h"
#include "src/game/record.h"
#include "tests/endurance/game.h"
#include "tests/namespaces.h"

#include <godot_cpp/classes/json.hpp>

#include <gtest/gtest.h>

#include <cmath>
#include <deque>
#include <random>
#include <set>

namespace {

constexpr int USUAL_RECORDS = 24, USUAL_JOBS = 2;
constexpr double MENU_S = .5, LONGEST_PLAY_S = 120;
constexpr size_t LOG_SHOWN = 2500; // bytes

// clang-format off
constexpr const char *NUMBERS[] = {
    "0", "-1", "-7", "0.5", "1e-320", "3", "21", "999", "65536", "1e6", "999999999", "2147483647", "2147483648", "-2147483649",
    "4294967296", "9e15", "9223372036854775807", "-9223372036854775808", "1e19", "1e39", "1e308", "-1e308", "1e999", "-1e999",
};
constexpr const char *TEXTS[] = { // some are valid elsewhere in the file
    R"("")", R"("nan")", R"("inf")", R"("-5")", R"("nobody")", R"("%s%d%n{}")", R"("../../x")", R"("\u0000\n\u202e")", R"("@")",
    R"("$")", R"("egg")", R"("calf")", R"("breakfast")", R"("coop")", R"("coop_a")", R"("x_coop_2")", R"("land_ext6")",
    R"("service")", R"("ext6")", R"("helper")", R"("homes")", R"("horse")", R"("sell")", R"("9999-99-99")",
};
constexpr const char *OTHERS[] = {
    "null", "true", "false", "[]", "{}", "[[]]", "[null,1e308,\"egg\"]", R"({"":{"":[]}})", R"({"id":7,"n":"x","type":[]})",
};
constexpr int WOUNDS[] = { 1, 4, 12, 40, 100 };       // of a file
constexpr int AGES_S[] = { 5, 400, 3 * 3600, 4 * 86400 }; // rejoins; asks first; pays for the time away; gifts come back
// clang-format on

constexpr int LONG_TEXT = 20'000, MANY_TIMES = 200;
constexpr size_t SMALL_PART = 20; // values

std::string json_of(const Variant &value) { return JSON::stringify(value).utf8().get_data(); }

// JSON that can hold what a Variant can't: numbers beyond all bounds, and a key twice.
struct Value {
    std::string key;  // with its quotes; "" in a list
    std::string text; // "{" and "[" have parts
    std::vector<Value> parts;
    int times = 1;

    explicit Value(const Variant &from, std::string key = "") : key(std::move(key)) {
        const Variant::Type type = from.get_type();
        text = type == Variant::DICTIONARY ? "{" : type == Variant::ARRAY ? "[" : json_of(from);
        if (text == "[")
            for (const Variant &part : Array(from)) parts.emplace_back(part);
        if (text == "{")
            for (const auto &part : engine::entries(from)) parts.emplace_back(part.value, json_of(part.key));
    }
    size_t size() const {
        size_t all = 1;
        for (const Value &part : parts) all += part.size();
        return all;
    }
    std::string written() const {
        std::string all = (key.empty() ? key : key + ":") + text;
        const char *comma = "";
        for (const Value &part : parts)
            for (int i = 0; i < part.times; i++) all += std::exchange(comma, ",") + part.written();
        return all + (text == "{" ? "}" : text == "[" ? "]" : "");
    }
};

class Damage {
public:
    std::string story; // one line per wound

    explicit Damage(int number) : dice(number) {}

    std::string file() {
        Value whole(JSON::parse_string(String::utf8(lived_in_save(any(AGES_S)).c_str())));
        for (int left = any(WOUNDS); left > 0; left--) wound_within(whole, "");
        return whole.written();
    }

private:
    std::mt19937 dice;

    template <typename T, size_t N> T any(const T (&choices)[N]) { return choices[dice() % N]; }
    bool chance(double share) { return std::bernoulli_distribution(share)(dice); }

    // A long table gets more damage than a single value, but not all of it. The larger a part, the less often it is
    // lost as a whole: the other wounds in it would be lost, too.
    void wound_within(Value &holder, const std::string &path) {
        std::vector<double> weights;
        for (const Value &part : holder.parts) weights.push_back(std::pow(double(part.size()), .75));
        const size_t index = std::discrete_distribution<size_t>(weights.begin(), weights.end())(dice);
        Value &part = holder.parts[index];
        const std::string place = path + "/" + (part.key.empty() ? std::to_string(index) : part.key);
        if (!chance(1. / double(part.size()))) return wound_within(part, place);
        story += place + " " + wound(holder.parts, index).substr(0, 60) + "\n";
    }

    std::string wound(std::vector<Value> &parts, size_t index) {
        const auto at = parts.begin() + std::ptrdiff_t(index);
        const Value old = *at;
        switch (dice() % 10) {
        case 0: parts.erase(at); return "missing";
        case 1: parts.insert(at, old.size() < 20 && chance(.3) ? MANY_TIMES : 1, old); return "doubled";
        case 2: return "again as " + spoil(*parts.insert(at + 1, old));
        case 3:
            if (!old.key.empty()) return "renamed " + (at->key = any(TEXTS));
            [[fallthrough]];
        default: return spoil(*at);
        }
    }

    // Mostly of the right type: that gets further into the game.
    std::string spoil(Value &value) {
        const bool as_text = value.text.starts_with('"') != chance(.2);
        value.parts.clear();
        if (chance(.2)) return value.text = any(OTHERS);
        if (as_text && chance(.05)) return value.text = '"' + std::string(LONG_TEXT, 'W') + '"';
        return value.text = as_text ? any(TEXTS) : any(NUMBERS);
    }
};

// Any other error means that damaged data got past the checks. The file as a whole must never be given up.
bool says_what_it_drops(const std::string &error) {
    return error.starts_with("ERROR: SOWBROOK ") && !error.starts_with("ERROR: SOWBROOK save ");
}

struct Trial {
    int number;
    Damage damage{number};
    const std::string text = damage.file();
    Game game;
    std::string faults;

    void finish() {
        if (const std::string end = game.finish(); !end.empty()) faults += end + "\n";
        std::set<std::string> seen;
        for (const std::string &line : lines_of(game.errors()))
            if (!says_what_it_drops(line) && seen.insert(line).second) faults += line + "\n";
    }

    void check_what_it_saved() {
        const Dictionary file = game.saved(), farm = farm_of(file, record::count(file, "active"));
        if (game.log().find("SOWBROOK rummaged") == std::string::npos) faults += "it did not get through the panels\n";
        if (record::number(farm, "money", -1, -1) < 0) faults += "it has saved no money that can be read\n";
    }

    std::string report() const {
        const std::filesystem::path kept = game.home.parent_path() / ("damaged_" + std::to_string(number) + ".json");
        game.put_save(text);
        copy_file(game.save_file(), kept, std::filesystem::copy_options::overwrite_existing);
        const std::string log = game.log();
        return "record " + kept.string() + ":\n" + damage.story + "its log ends:\n" +
               log.substr(log.size() - std::min(log.size(), LOG_SHOWN));
    }
};

void try_together(std::deque<Trial> &trials) {
    for (Trial &trial : trials) {
        trial.game.put_save(trial.text);
        trial.game.start(MENU_S, "--showfarms");
    }
    for (Trial &trial : trials) {
        trial.finish();
        if (trial.faults.empty()) trial.game.start(LONGEST_PLAY_S, "--play --walk --rummage");
    }
    for (Trial &trial : trials) {
        if (trial.faults.empty()) {
            trial.finish();
            trial.check_what_it_saved();
        }
        EXPECT_EQ(trial.faults, "") << trial.report();
    }
}

TEST(DamagedFiles, are_listed_loaded_played_and_saved_again) {
    SKIP_WITHOUT_NAMESPACES();
    const int first = int(setting("SOWBROOK_FIRST", 1)), end = first + int(setting("SOWBROOK_RECORDS", USUAL_RECORDS));
    size_t wounds = 0;
    for (int number = first; number < end;) {
        std::deque<Trial> trials;
        while (number < end && int(trials.size()) < setting("SOWBROOK_JOBS", USUAL_JOBS))
            wounds += lines_of(trials.emplace_back(number++).damage.story).size();
        try_together(trials);
        printf("%d files with %zu damaged places\n", number - first, wounds);
        fflush(stdout);
    }
}

} // namespace
