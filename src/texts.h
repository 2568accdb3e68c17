#pragma once

#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// What the binding lacks: a text in quotes behind a constant String, and beside a Variant.
inline String operator+(const String &text, const char *more) { return text + String(more); }
inline bool operator==(const Variant &value, const char *text) { return value == Variant(text); }
