/*
 * Asks the questions of all topics inside a running engine and collects the answers. The entry
 * point registers Asker, a node whose frames drive one coroutine per topic: it resumes the topic,
 * which asks until it awaits some frames, and goes on when these have passed. What happens in
 * between gathers in one shared text, which events() empties for the next answer. Answers go both
 * to standard output and into answers(), where a caller in the same process finds them.
 */
#include "tests/engine/answers/ask.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/godot.hpp>

#include <charconv>
#include <cstdio>
#include <unistd.h>

std::vector<Answer> &answers() {
    static std::vector<Answer> all;
    return all;
}

// Whether the engine has reported errors since the last look; their words differ. Needs a file as standard error.
static bool has_complained() {
    static off_t seen = 0;
    // Moving by 0 bytes only reads the position, which grows with whatever is written. If it goes
    // from 120 to 300, the next call says true, and the one after it false if nothing was added.
    const off_t now = lseek(STDERR_FILENO, 0, SEEK_CUR);
    return std::exchange(seen, now) != now;
}

static void tell(Answer answer) {
    std::puts(answer.line().c_str());
    std::fflush(stdout); // so that a crash shows the question before it
    answers().push_back(std::move(answer));
}

void note(Answer answer, bool with_errors) {
    // has_complained() must stand first, as it also moves the mark. The other way round, errors
    // skipped by ASK_RESULT would be blamed on the next question.
    if (has_complained() && with_errors) answer.answer += ", and an error";
    tell(std::move(answer));
}

void about(const char *situation) {
    has_complained();
    tell({""});
    tell({std::string("# ") + situation});
}

std::string Answer::line() const { return answer.empty() ? question : question + " => " + answer + remark(); }

static std::string number(double value) {
    char text[32];
    return std::string(text, std::to_chars(text, text + sizeof text, value).ptr);
}

// Components of vectors are floats, whose last digits may differ.
static std::string numbers(std::initializer_list<double> values) {
    std::string text;
    // Adding 0.0 turns -0.0 into 0.0: -0.0004 rounds to -0 and would otherwise be shown with its
    // sign.
    for (double value : values) text += (text.empty() ? "(" : ", ") + number(std::round(value * 1000) / 1000 + 0.0);
    return text + ")";
}

// Letters outside printable ASCII appear as their hexadecimal code in angle brackets, so a line
// break becomes an a in brackets and the text keeps to one line.
static std::string quoted(const String &text) {
    std::string result = "\"";
    for (int64_t i = 0; i < text.length(); i++) {
        const char32_t letter = text[i];
        char code[16];
        std::snprintf(code, sizeof code, letter >= ' ' && letter < 127 ? "%c" : "<%x>", unsigned(letter));
        result += code;
    }
    return result + "\"";
}

std::string shown(const Variant &value) {
    switch (value.get_type()) {
    case Variant::NIL: return "nil";
    case Variant::BOOL: return bool(value) ? "true" : "false";
    case Variant::INT: return std::to_string(int64_t(value));
    case Variant::FLOAT: {
        const std::string text = number(value);
        // Keeps floats apart from integers: 3 becomes 3.0, while 0.5, 1e+20 and inf have other
        // characters and stay as they are.
        return text.find_first_not_of("-0123456789") == std::string::npos ? text + ".0" : text;
    }
    case Variant::STRING: return quoted(value);
    case Variant::STRING_NAME: return "&" + quoted(value);
    case Variant::OBJECT: return value.get_validated_object() ? "an object" : "a null object";
    case Variant::VECTOR2: {
        const Vector2 v = value;
        return numbers({v.x, v.y});
    }
    case Variant::VECTOR3: {
        const Vector3 v = value;
        return numbers({v.x, v.y, v.z});
    }
    case Variant::COLOR: {
        const Color c = value;
        return numbers({c.r, c.g, c.b, c.a});
    }
    case Variant::RECT2: {
        const Rect2 r = value;
        return numbers({r.position.x, r.position.y, r.size.x, r.size.y});
    }
    case Variant::DICTIONARY: {
        const Dictionary dictionary = value;
        std::string text;
        for (const Variant &key : dictionary.keys())
            text += (text.empty() ? "" : ", ") + shown(key) + ": " + shown(dictionary[key]);
        return "{" + text + "}";
    }
    default: break;
    }
    // The types from ARRAY on are the array and the packed arrays, which convert to Array and are
    // listed by element; the rest tell their own text.
    if (value.get_type() < Variant::ARRAY) return quoted(value.stringify());
    std::string text;
    for (const Variant &element : Array(value)) text += (text.empty() ? "" : ", ") + shown(element);
    return "[" + text + "]";
}

static std::string &told() {
    static std::string text;
    return text;
}
void happened(const String &what) { told() += (told().empty() ? "" : ", ") + std::string(what.utf8().get_data()); }
std::string events() {
    const std::string text = std::exchange(told(), "");
    return text.empty() ? "nothing" : text;
}

void Witness::_bind_methods() {
    ClassDB::bind_method(D_METHOD("take", "number"), &Witness::take);
    ClassDB::bind_method(D_METHOD("hear", "text"), &Witness::hear, DEFVAL("nothing"));
    ADD_SIGNAL(MethodInfo("rang"));
    ADD_SIGNAL(MethodInfo("counted", PropertyInfo(Variant::INT, "number")));
}

Witness *Witness::make(const char *name, Node *parent) {
    Witness *witness = memnew(Witness);
    // The name comes first because add_child() may call _enter_tree() at once, which reports it.
    witness->set_name(name);
    if (parent) parent->add_child(witness);
    return witness;
}

static int frames_left = 0;
void frames::await_suspend(std::coroutine_handle<>) const { frames_left = count; }

// Asks all topics, one after another, then ends the program.
class Asker : public Node {
    GDCLASS(Asker, Node)

    size_t topic = 0;
    Questions questions;

protected:
    static void _bind_methods() {}

public:
    void _ready() override { get_tree()->get_root()->set_size(Vector2i(1000, 600)); }
    void _process(double) override {
        static constexpr struct {
            const char *name;
            Questions (*ask)(Node *);
        } TOPICS[] = {
            {"TEXTS", ask_texts},     {"JSON", ask_json},         {"VALUES", ask_values}, {"FILES", ask_files},
            {"OBJECTS", ask_objects}, {"THE TREE", ask_tree},     {"TIME", ask_time},     {"PLACES", ask_places},
            {"LAYOUT", ask_layout},   {"CONTROLS", ask_controls}, {"TYPING", ask_typing}, {"NETWORK", ask_network},
            {"SOUNDS", ask_sounds},
        };
        // Suspended by frames(2), a topic sees the count go to 1 in the next frame and to 0 in the
        // one after, where it is resumed. Without a wait the count is 0 or less and nothing is
        // held up.
        if (--frames_left > 0) return;
        if (!questions.rest) {
            if (topic == std::size(TOPICS)) return get_tree()->quit();
            about(TOPICS[topic].name);
            questions = TOPICS[topic++].ask(this);
        }
        questions.rest.resume();
        if (!questions.rest.done()) return;
        // A finished coroutine stays suspended at its end, so its memory must be released here.
        // The empty handle lets the next frame take up another topic.
        questions.rest.destroy();
        questions.rest = {};
    }
};

static void init(ModuleInitializationLevel level) {
    // Node, the parent of both classes, is available only from this level on.
    if (level != MODULE_INITIALIZATION_LEVEL_SCENE) return;
    ClassDB::register_class<Witness>();
    ClassDB::register_class<Asker>();
}
static void uninit(ModuleInitializationLevel) {}

extern "C" __attribute__((visibility("default"))) GDExtensionBool
answers_init(GDExtensionInterfaceGetProcAddress get_proc_address, GDExtensionClassLibraryPtr library,
             GDExtensionInitialization *initialization) {
    GDExtensionBinding::InitObject entry(get_proc_address, library, initialization);
    entry.register_initializer(init);
    entry.register_terminator(uninit);
    entry.set_minimum_library_initialization_level(MODULE_INITIALIZATION_LEVEL_SCENE);
    return entry.init();
}
