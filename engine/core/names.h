#pragma once

#include <godot_cpp/variant/string_name.hpp>

// An interned name made once a place and never destroyed: for names asked every frame, and safe after the shutdown.
#define ENGINE_NAME(text)                                                                                              \
    ([]() -> const ::godot::StringName & {                                                                             \
        static const ::godot::StringName &name = *new ::godot::StringName(text);                                       \
        return name;                                                                                                   \
    }())
