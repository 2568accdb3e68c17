#pragma once

#include <godot_cpp/variant/string_name.hpp>

// Gives the StringName for a literal. Each place in the code creates its name once and never destroys it, so this suits
// names that are needed every frame, and is safe even after the shutdown.
#define ENGINE_NAME(text)                                                                                              \
    ([]() -> const ::godot::StringName & {                                                                             \
        static const ::godot::StringName &name = *new ::godot::StringName(text);                                       \
        return name;                                                                                                   \
    }())
