#include "src/game/record.h"

#include <godot_cpp/classes/json.hpp>

#include <algorithm>
#include <cmath>

namespace record {

static Variant of_type(const Dictionary &from, const Variant &key, Variant::Type type, const Variant &usual) {
    const Variant value = from.get(key, Variant());
    return value.get_type() == type ? value : usual;
}

double number(const Dictionary &from, const Variant &key, double usual, double least, double most) {
    const Variant value = from.get(key, Variant());
    const bool is_number = value.get_type() == Variant::INT || value.get_type() == Variant::FLOAT;
    return is_number && std::isfinite(double(value)) ? std::clamp(double(value), least, most) : usual;
}

int64_t whole(const Dictionary &from, const Variant &key, int64_t usual, int64_t least, int64_t most) {
    return int64_t(number(from, key, double(usual), double(least), double(most)));
}

int count(const Dictionary &from, const Variant &key, int usual, int least, int most) {
    return int(whole(from, key, usual, least, most));
}

bool flag(const Dictionary &from, const Variant &key, bool usual) { return of_type(from, key, Variant::BOOL, usual); }

String text(const Dictionary &from, const Variant &key, const String &usual) {
    return of_type(from, key, Variant::STRING, usual);
}

Dictionary dictionary(const Dictionary &from, const Variant &key) {
    return of_type(from, key, Variant::DICTIONARY, Dictionary());
}

Array array(const Dictionary &from, const Variant &key) { return of_type(from, key, Variant::ARRAY, Array()); }

Array dictionaries(const Dictionary &from, const Variant &key) {
    Array found;
    for (const Variant &element : array(from, key))
        if (element.get_type() == Variant::DICTIONARY) found.push_back(element);
    return found;
}

Dictionary counts(const Dictionary &from, const Variant &key) {
    const Dictionary saved = dictionary(from, key);
    Dictionary checked;
    for (const Variant &name : saved.keys()) checked[name] = count(saved, name);
    return checked;
}

// Godot's JSON writes a vertical tab as "\v", but can't read that. A backslash of the text itself is written as two.
Variant object(const String &json) {
    Ref<JSON> parser;
    parser.instantiate();
    const bool is_whole = parser->parse(json.replace("\\\\", "\\u005c").replace("\\v", "\\u000b")) == OK;
    return is_whole && parser->get_data().get_type() == Variant::DICTIONARY ? parser->get_data() : Variant();
}

} // namespace record
