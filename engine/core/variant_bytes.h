#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <string>

// Values among the bytes of a remote call. Each takes a multiple of four bytes and must begin at one.

namespace engine {

// False for what can't travel (objects, callables, signals, server handles, containers as keys), for deeper nesting and
// for more bytes in all; the rest of `bytes` is then worthless.
bool append_bytes_of(std::string &bytes, const godot::Variant &value, int max_depth, size_t max_bytes);

// Reads one value that a stranger may have made and moves on. False for anything malformed, invalid UTF-8 included.
bool take_value(const uint8_t *&at, const uint8_t *end, godot::Variant &value, int max_depth);

bool is_utf8(const char *text, size_t size);

} // namespace engine
