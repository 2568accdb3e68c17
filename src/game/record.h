#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <cstdint>

using namespace godot;

// Reads a record that came from a file or from a friend (shell/record.cpp). A value that is missing, of another type or
// not finite becomes `usual`, and a number out of bounds the nearest bound. A file holds every number as a float.
namespace record {

constexpr int64_t MOST = 9'000'000'000'000'000; // up to here, the file's floats hold every whole number exactly
constexpr int MOST_COUNT = 1'000'000'000;       // leaves a 32-bit counter room to grow

double number(const Dictionary &from, const Variant &key, double usual = 0, double least = 0, double most = MOST);
int64_t whole(const Dictionary &from, const Variant &key, int64_t usual = 0, int64_t least = 0, int64_t most = MOST);
int count(const Dictionary &from, const Variant &key, int usual = 0, int least = 0, int most = MOST_COUNT);
bool flag(const Dictionary &from, const Variant &key, bool usual = false);
String text(const Dictionary &from, const Variant &key, const String &usual = String());
// These two return the record's own Dictionary or Array, not a copy. If it is missing, they return a new, empty one.
Dictionary dictionary(const Dictionary &from, const Variant &key);
Array array(const Dictionary &from, const Variant &key);
Array dictionaries(const Dictionary &from, const Variant &key); // those elements of an array that are dictionaries
Dictionary counts(const Dictionary &from, const Variant &key);  // a copy whose values are all counts

Variant object(const String &json); // a Dictionary, or nil if the text isn't a whole JSON object

} // namespace record
