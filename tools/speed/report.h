#pragma once

#include <godot_cpp/variant/string.hpp>

// The table on the terminal. What the game prints stays out of it, its errors apart.
namespace report {

void open(bool with_details);
void heading(const char *text);
void figure(const godot::String &what, double value, const char *unit);
void figure(const godot::String &what, double value, const char *unit, double aim); // met by staying under it
void detail(const godot::String &what, double value, const char *unit);             // only when asked for

} // namespace report
