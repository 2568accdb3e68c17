#pragma once

#include <godot_cpp/variant/string_name.hpp>

// An interned name, made once for each place in the code and never destroyed. For names that are needed every frame;
// also safe after the shutdown.
#define ENGINE_NAME(text)                                                                                              \
    ([]() -> const ::godot::StringName & {                                                                             \
        static const ::godot::StringName &name = *new ::godot::StringName(text);                                       \
        return name;                                                                                                   \
    }())
