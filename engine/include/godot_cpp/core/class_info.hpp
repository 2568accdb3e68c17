#pragma once

#include <godot_cpp/variant/string_name.hpp>

#include <type_traits>

namespace godot {

class ClassDB;
class InputEvent;
class MethodBind;
class Node;
class Object;
struct ClassTables;
template <typename T> class Ref;

// One record for each class, shared by all code that refers to it.
struct ClassInfo {
    static constexpr int MAX_DEPTH = 16;

    StringName name;
    ClassInfo *parent = nullptr;
    ClassInfo *ancestors[MAX_DEPTH] = {}; // from Object down to this class itself
    int depth = 0;
    bool registered = false;
    bool extension = false; // registered by the game library, not by the engine
    Object *(*create)() = nullptr;
    ClassTables *tables = nullptr; // methods, properties, signals, constants

    // The record for a class name; created on first use.
    static ClassInfo *of(const char *name, ClassInfo *parent);

    bool derives_from(const ClassInfo *other) const {
        return depth >= other->depth && ancestors[other->depth] == other;
    }
};

namespace internal {

enum Override : uint32_t {
    OVERRIDES_PROCESS = 1,
    OVERRIDES_READY = 2,
    OVERRIDES_ENTER_TREE = 4,
    OVERRIDES_EXIT_TREE = 8,
    OVERRIDES_INPUT = 16,
    OVERRIDES_UNHANDLED_INPUT = 32,
};

template <typename T> constexpr uint32_t overrides_of() {
    uint32_t flags = 0;
    if constexpr (requires { &T::_process; })
        if (!std::is_same_v<decltype(&T::_process), void (Node::*)(double)>) flags |= OVERRIDES_PROCESS;
    if constexpr (requires { &T::_ready; })
        if (!std::is_same_v<decltype(&T::_ready), void (Node::*)()>) flags |= OVERRIDES_READY;
    if constexpr (requires { &T::_enter_tree; })
        if (!std::is_same_v<decltype(&T::_enter_tree), void (Node::*)()>) flags |= OVERRIDES_ENTER_TREE;
    if constexpr (requires { &T::_exit_tree; })
        if (!std::is_same_v<decltype(&T::_exit_tree), void (Node::*)()>) flags |= OVERRIDES_EXIT_TREE;
    if constexpr (requires { &T::_input; })
        if (!std::is_same_v<decltype(&T::_input), void (Node::*)(const Ref<InputEvent> &)>) flags |= OVERRIDES_INPUT;
    if constexpr (requires { &T::_unhandled_input; })
        if (!std::is_same_v<decltype(&T::_unhandled_input), void (Node::*)(const Ref<InputEvent> &)>)
            flags |= OVERRIDES_UNHANDLED_INPUT;
    return flags;
}

} // namespace internal

} // namespace godot
