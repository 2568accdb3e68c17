#pragma once

#include <godot_cpp/variant/variant.hpp>

using namespace godot;

class Main;
class World;

// What the tables of switches share: switches.cpp acts at the start, farm_switches.cpp on every farm that stands,
// net/session.cpp on the session.

// One argument, split behind its "=".
struct Argument {
    String name; // with the "="
    String value;

    explicit Argument(const String &text) {
        const int64_t equals = text.find("=");
        name = text.left(equals < 0 ? text.length() : equals + 1);
        value = text.substr(name.length());
    }
    float number() const { return float(value.to_float()); }
    int whole() const { return int(CLAMP(value.to_int(), int64_t(INT32_MIN), int64_t(INT32_MAX))); }
    PackedStringArray list() const { return value.split(",", false); }
};

void print_switch(const char *name, const char *help);
void print_farm_switches();
void print_session_switches();
