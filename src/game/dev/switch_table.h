#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <vector>

using namespace godot;

class Main;
class World;

// Every command-line switch is a row in a table. The switches in switches.cpp act at the start, those in
// farm_switches.cpp on every farm once it is built, and those in net/session.cpp on the session. switches.cpp also
// lists the switches that other sources read.

// One command-line argument, split after its "=".
struct Argument {
    String name; // with the "=", if the argument has one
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

// For sources that read a switch themselves. It is an error if no table lists the switch: --help would leave it out. If
// a switch is given several times, switch_value() returns the last value.
bool switched_on(const char *name);                                    // such as "--calm"
String switch_value(const char *name, const String &usual = String()); // such as "--wolves="

struct SwitchHelp {
    const char *name, *help;
};
void list_farm_switches(std::vector<SwitchHelp> &list);
void list_session_switches(std::vector<SwitchHelp> &list);
