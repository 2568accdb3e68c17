#pragma once

// Questions about what the game relies on and no header promises. answers.txt keeps what Godot answers;
// answers_test.cpp wants the same from our engine layer. A new question is a line in one of these sources; then
// tools/ask_godot records the answers anew.

#include "src/game/callable_helpers.h"
#include "src/precompiled.h"

#include <godot_cpp/classes/node.hpp>

#include <coroutine>

// Asks for the value of an expression. Errors that the engine has reported since the last question are part of it.
#define ASK(...) note({#__VA_ARGS__, shown(__VA_ARGS__)})
// The same without the errors, for calls whose result tells of a failure.
#define ASK_RESULT(...) note({#__VA_ARGS__, shown(__VA_ARGS__)}, false)
// The same as ASK where our layer answers otherwise: what, and why that harms nobody.
#define ASK_DIFFERS(ours, why, ...) note({#__VA_ARGS__, shown(__VA_ARGS__), ours, why})

// Asks what happens when something is done: at once, or also in so many frames after it.
#define ASK_EVENTS(...) (__VA_ARGS__, note({#__VA_ARGS__, events()}))
#define ASK_FRAMES(count, ...)                                                                                         \
    __VA_ARGS__;                                                                                                       \
    co_await frames(count);                                                                                            \
    note({#__VA_ARGS__, events()})

struct Answer {
    std::string question, answer, ours, why;
    std::string line() const; // as in answers.txt
    std::string remark() const { return why.empty() ? "" : " | ours: " + ours + " | " + why; }
};
std::vector<Answer> &answers();
void note(Answer answer, bool with_errors = true);
void about(const char *situation); // a heading for the questions that follow

std::string shown(const Variant &value);
inline std::string shown(const std::string &text) { return text; }
template <typename T>
    requires std::is_enum_v<T>
std::string shown(T value) {
    return std::to_string(int64_t(value));
}

void happened(const String &what);
std::string events(); // all that has happened since the last look

// A topic's questions: a function that can let the engine run some frames by `co_await frames(2)`.
struct Questions {
    struct promise_type {
        Questions get_return_object() { return {std::coroutine_handle<promise_type>::from_promise(*this)}; }
        std::suspend_always initial_suspend() noexcept { return {}; }
        std::suspend_always final_suspend() noexcept { return {}; }
        void return_void() {}
        void unhandled_exception() { std::abort(); }
    };
    std::coroutine_handle<promise_type> rest;
};
struct frames {
    int count;
    explicit frames(int count) : count(count) {}
    bool await_ready() const { return false; }
    void await_suspend(std::coroutine_handle<>) const;
    void await_resume() const {}
};

Questions ask_texts(Node *);
Questions ask_json(Node *);
Questions ask_values(Node *);
Questions ask_files(Node *);
Questions ask_objects(Node *here);
Questions ask_tree(Node *here);
Questions ask_time(Node *here);
Questions ask_places(Node *here);
Questions ask_layout(Node *here);
Questions ask_controls(Node *here);
Questions ask_typing(Node *here);
Questions ask_network(Node *here);
Questions ask_sounds(Node *here);

template <typename T> T *add(Node *parent) {
    T *node = memnew(T);
    parent->add_child(node);
    return node;
}

// A node that tells what the engine calls.
class Witness : public Node {
    GDCLASS(Witness, Node)

protected:
    static void _bind_methods();

public:
    bool tells_frames = false;
    uint64_t event = 0; // the last one

    static Witness *make(const char *name, Node *parent = nullptr);
    void _enter_tree() override { happened(String(get_name()) + " enters"); }
    void _ready() override { happened(String(get_name()) + " is ready"); }
    void _process(double) override {
        if (tells_frames) happened(get_name());
    }
    void _exit_tree() override { happened(String(get_name()) + " leaves"); }
    void _input(const Ref<InputEvent> &input) override { event = input->get_instance_id(); }
    void take(int64_t number) { happened("takes " + itos(number)); }
    void hear(const String &text) { happened("hears " + text); }
};
