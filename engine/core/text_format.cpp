#include "engine/core/text_format.h"
#include "engine/core/inside.h"

#include "engine/core/text_forms.h"

#include <godot_cpp/classes/file_access.hpp>

#include <cmath>
#include <limits>
#include <string>

namespace engine {

using namespace godot;

namespace {

constexpr int MAX_NESTING = 128;

// The values in the brackets of "Vector3(1, 2, 3)" and the like. `i` is the index of the first value that a function
// reads.
struct Arguments {
    const std::vector<Variant> &all;

    float number(size_t i) const { return float(all[i]); }
    Vector2 vector2(size_t i) const { return Vector2(number(i), number(i + 1)); }
    Vector2i vector2i(size_t i) const { return Vector2i(int(all[i]), int(all[i + 1])); }
    Vector3 vector3(size_t i) const { return Vector3(number(i), number(i + 1), number(i + 2)); }
    Color color(size_t i) const { return Color(number(i), number(i + 1), number(i + 2), number(i + 3)); }
    Basis basis() const { return Basis(vector3(0), vector3(3), vector3(6)).transposed(); } // written row by row
    Array array() const {
        Array array;
        for (const Variant &value : all) array.push_back(value);
        return array;
    }
    // An array whose elements take `each` values apiece. Nil if some values are left over.
    template <typename A, typename T> Variant grouped(size_t each, T (Arguments::*read)(size_t) const) const {
        if (all.size() % each) return Variant();
        A array;
        for (size_t i = 0; i < all.size(); i += each) array.push_back((this->*read)(i));
        return array;
    }
};

// This and the next function return nil for an unknown name or a wrong number of arguments.
Variant value_of(const String &name, const Arguments &v) {
    const auto is = [&](const char *type, size_t count) { return v.all.size() == count && name == type; };
    if (is("Vector2", 2)) return v.vector2(0);
    if (is("Vector2i", 2)) return v.vector2i(0);
    if (is("Vector3", 3)) return v.vector3(0);
    if (is("Rect2", 4)) return Rect2(v.vector2(0), v.vector2(2));
    if (is("Rect2i", 4)) return Rect2i(v.vector2i(0), v.vector2i(2));
    if (is("Color", 3)) return Color(v.number(0), v.number(1), v.number(2));
    if (is("Color", 4)) return v.color(0);
    if (is("Plane", 4)) return Plane(v.vector3(0), v.number(3));
    if (is("Quaternion", 4)) return Quaternion(v.number(0), v.number(1), v.number(2), v.number(3));
    if (is("AABB", 6)) return AABB(v.vector3(0), v.vector3(3));
    if (is("Basis", 9)) return v.basis();
    if (is("Transform3D", 12)) return Transform3D(v.basis(), v.vector3(9));
    if (is("NodePath", 1)) return NodePath(String(v.all[0]));
    if (is("StringName", 1)) return StringName(String(v.all[0]));
    return Variant();
}

Variant packed_of(const String &name, const Arguments &v) {
    if (name == "PackedByteArray") return PackedByteArray(v.array());
    if (name == "PackedInt32Array") return PackedInt32Array(v.array());
    if (name == "PackedInt64Array") return PackedInt64Array(v.array());
    if (name == "PackedFloat32Array") return PackedFloat32Array(v.array());
    if (name == "PackedFloat64Array") return PackedFloat64Array(v.array());
    if (name == "PackedStringArray") return PackedStringArray(v.array());
    if (name == "PackedVector2Array") return v.grouped<PackedVector2Array>(2, &Arguments::vector2);
    if (name == "PackedVector3Array") return v.grouped<PackedVector3Array>(3, &Arguments::vector3);
    if (name == "PackedColorArray") return v.grouped<PackedColorArray>(4, &Arguments::color);
    return Variant();
}

class Reader {
    std::u32string_view text;
    size_t at = 0;
    int nesting = 0;
    Dictionary sub_resources, ext_resources; // the resources that the file declares, by id

public:
    String error;

    explicit Reader(std::u32string_view text) : text(text) {}

    int line() const {
        int count = 1;
        for (size_t i = 0; i < at && i < text.size(); i++) count += text[i] == '\n';
        return count;
    }
    bool at_end() {
        skip_blank();
        return at >= text.size();
    }

    bool read_file(TextFile &file) {
        while (!at_end()) {
            if (peek() == '[') {
                if (!read_header(file)) return false;
                continue;
            }
            if (file.sections.empty()) file.sections.emplace_back().line = 1;
            String name;
            Variant value;
            if (!read_property_name(name) || !read_value(value)) return false;
            file.sections.back().properties[name] = value;
        }
        return true;
    }

    bool read_value(Variant &value) {
        if (++nesting > MAX_NESTING) return fail("Values are nested too deeply.");
        bool good = read_any(value);
        nesting--;
        return good;
    }

private:
    char32_t peek() const { return at < text.size() ? text[at] : 0; }
    bool fail(const String &message) {
        if (error.is_empty()) error = message;
        return false;
    }
    // Skips spaces, line breaks and comments.
    void skip_blank() {
        for (; at < text.size(); at++) {
            if (text[at] == ';') {
                while (at < text.size() && text[at] != '\n') at++;
            }
            if (at >= text.size() || text[at] > ' ') return;
        }
    }
    bool take(char32_t wanted) {
        skip_blank();
        if (peek() != wanted) return false;
        at++;
        return true;
    }
    bool expect(char32_t wanted) { return take(wanted) || fail(String("Expected \"") + String::chr(wanted) + "\"."); }
    static bool is_word(char32_t c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_';
    }
    String read_word() {
        skip_blank();
        size_t from = at;
        while (is_word(peek())) at++;
        return engine::Inside::text(text.substr(from, at - from));
    }

    // Reads the header of a section: [tag name=value name=value]
    bool read_header(TextFile &file) {
        TextSection section;
        section.line = line();
        at++;
        skip_blank();
        size_t from = at;
        while (peek() > ' ' && peek() != ']') at++;
        section.tag = engine::Inside::text(text.substr(from, at - from));
        if (section.tag.is_empty()) return fail("A section has no name.");
        while (!take(']')) {
            String name = read_word();
            Variant value;
            if (name.is_empty()) return fail("A section's head is not closed.");
            if (!expect('=') || !read_value(value)) return false;
            section.attributes[name] = value;
        }
        if (section.tag == "sub_resource") {
            section.properties["_type"] = section.attributes.get("type", "");
            sub_resources[String(section.attributes.get("id", ""))] = section.properties;
        } else if (section.tag == "ext_resource") {
            Dictionary reference;
            reference["_type"] = section.attributes.get("type", "");
            reference["_path"] = section.attributes.get("path", "");
            ext_resources[String(section.attributes.get("id", ""))] = reference;
        }
        file.sections.push_back(section);
        return true;
    }

    bool read_property_name(String &name) {
        if (peek() == '"') return read_string(name) && expect('=');
        size_t from = at;
        while (at < text.size() && text[at] != '=' && text[at] != '\n') at++;
        name = engine::Inside::text(text.substr(from, at - from)).strip_edges();
        if (peek() != '=' || name.is_empty()) {
            at = from;
            return fail("Expected \"name = value\".");
        }
        at++;
        return true;
    }

    bool read_string(String &result) {
        std::u32string out;
        const size_t from = at;
        for (at++; at < text.size(); at++) {
            char32_t c = text[at];
            if (c == '"') {
                at++;
                result = engine::Inside::text({out});
                return true;
            }
            if (c != '\\') {
                out += c;
                continue;
            }
            c = ++at < text.size() ? text[at] : 0;
            switch (c) {
            case 'n': out += '\n'; break;
            case 't': out += '\t'; break;
            case 'r': out += '\r'; break;
            case 'b': out += '\b'; break;
            case 'f': out += '\f'; break;
            case 'a': out += '\a'; break;
            case 'v': out += '\v'; break;
            case 'u':
            case 'U': {
                char32_t code = 0;
                for (int digits = c == 'u' ? 4 : 6; digits > 0; digits--) {
                    const int value = ++at < text.size() ? hex_value(text[at]) : -1;
                    if (value < 0) return fail("A text holds a bad code.");
                    code = code * 16 + char32_t(value);
                }
                out += code > 0x10FFFF || code == 0 ? U'\uFFFD' : code;
                break;
            }
            default: out += c;
            }
        }
        at = from; // the error is reported where the text begins
        return fail("A text has no end.");
    }

    bool read_number(Variant &value) {
        size_t from = at;
        bool is_float = false;
        std::string digits;
        if (peek() == '-' || peek() == '+') digits += char(text[at++]);
        if (peek() == 'i' || peek() == 'n') {
            String word = read_word();
            double sign = digits == "-" ? -1 : 1;
            if (word != "inf" && word != "nan") return fail("Expected a number.");
            value = word == "inf" ? sign * std::numeric_limits<double>::infinity()
                                  : std::numeric_limits<double>::quiet_NaN();
            return true;
        }
        for (; at < text.size(); at++) {
            char32_t c = text[at];
            if (c >= '0' && c <= '9') {
            } else if (c == '.' || c == 'e' || c == 'E') {
                is_float = true;
            } else if ((c == '-' || c == '+') && (text[at - 1] == 'e' || text[at - 1] == 'E')) {
            } else {
                break;
            }
            digits += char(c);
        }
        if (digits.find_first_of("0123456789") == digits.npos) {
            at = from;
            return fail("Expected a value.");
        }
        if (is_float)
            value = String(digits.c_str()).to_float();
        else
            value = String(digits.c_str()).to_int();
        return true;
    }

    bool read_list(char32_t end, std::vector<Variant> &values) {
        while (!take(end)) {
            if (!read_value(values.emplace_back())) return false;
            if (!take(',')) return expect(end);
        }
        return true;
    }

    bool read_any(Variant &value) {
        skip_blank();
        char32_t c = peek();
        if (c == '"' || ((c == '&' || c == '^') && at + 1 < text.size() && text[at + 1] == '"')) {
            if (c != '"') at++;
            String string;
            if (!read_string(string)) return false;
            if (c == '&')
                value = StringName(string);
            else if (c == '^')
                value = NodePath(string);
            else
                value = string;
            return true;
        }
        if (c == '[') {
            at++;
            std::vector<Variant> values;
            if (!read_list(']', values)) return false;
            value = Arguments{values}.array();
            return true;
        }
        if (c == '{') {
            at++;
            Dictionary dictionary;
            while (!take('}')) {
                Variant key, entry;
                if (!read_value(key) || !expect(':') || !read_value(entry)) return false;
                dictionary[key] = entry;
                if (!take(',')) {
                    if (!expect('}')) return false;
                    break;
                }
            }
            value = dictionary;
            return true;
        }
        if (!is_word(c) || (c >= '0' && c <= '9')) return read_number(value);
        return read_named(value);
    }

    // Reads a value that begins with a word: true, null, Vector3(1, 2, 3), Array[int]([1, 2]) …
    bool read_named(Variant &value) {
        String name = read_word();
        if (name == "true" || name == "false") {
            value = name == "true";
            return true;
        }
        if (name == "null" || name == "nil") {
            value = Variant();
            return true;
        }
        if (name == "inf" || name == "nan" || name == "inf_neg") {
            double infinity = std::numeric_limits<double>::infinity();
            value = name == "inf" ? infinity : name == "nan" ? std::nan("") : -infinity;
            return true;
        }
        if (take('[')) // the element type isn't needed
            while (!take(']'))
                if (at++ >= text.size()) return fail("Expected \"]\".");
        if (!expect('(')) return false;
        if (name == "Object") return read_object(value);
        std::vector<Variant> values;
        return read_list(')', values) && construct(name, values, value);
    }

    // Reads the rest of an object, such as Object(InputEventKey,"keycode":0,…)
    bool read_object(Variant &value) {
        Dictionary object;
        object["_type"] = read_word();
        while (take(',')) {
            Variant key, entry;
            if (!read_value(key) || !expect(':') || !read_value(entry)) return false;
            object[key] = entry;
        }
        value = object;
        return expect(')');
    }

    bool construct(const String &name, const std::vector<Variant> &v, Variant &value) {
        const size_t count = v.size();
        if (name == "SubResource" || name == "ExtResource") {
            const Dictionary &known = name == "SubResource" ? sub_resources : ext_resources;
            if (count != 1 || !known.has(String(v[0])))
                return fail("No such resource: " + (count ? v[0].stringify() : String()));
            value = known[String(v[0])];
            return true;
        }
        if (name == "Array" || name == "Dictionary") {
            if (count != 1) return fail(name + " holds one value.");
            value = v[0];
            return true;
        }
        value = name.begins_with("Packed") ? packed_of(name, {v}) : value_of(name, {v});
        return value.get_type() != Variant::NIL ||
               fail(vformat("%s can't be made of %d values.", name, int64_t(count)));
    }
};

// Reads a whole file. If it is missing or damaged, prints an error, which names the damaged line.
bool read_text(const String &path, TextFile &file) {
    ERR_FAIL_COND_V_MSG(!FileAccess::file_exists(path), false, String("There is no file \"") + path + "\".");
    if (parse_text(FileAccess::get_file_as_string(path), file)) return true;
    ERR_PRINT(vformat("%s:%d: %s", path, file.error_line, file.error));
    return false;
}

} // namespace

bool parse_text(const String &text, TextFile &file) {
    file = TextFile();
    Reader reader(engine::view(text));
    if (reader.read_file(file)) return true;
    file.error = reader.error;
    file.error_line = reader.line();
    return false;
}

bool parse_value(const String &text, Variant &value) {
    Reader reader(engine::view(text));
    return reader.read_value(value) && reader.at_end();
}

bool read_scene(const String &path, std::vector<SceneNode> &nodes) {
    nodes.clear();
    TextFile file;
    if (!read_text(path, file)) return false;
    for (const TextSection &section : file.sections) {
        if (section.tag != "node") continue;
        SceneNode &node = nodes.emplace_back();
        node.name = section.attributes.get("name", "");
        node.type = section.attributes.get("type", "");
        node.parent = section.attributes.get("parent", "");
        node.instance = Dictionary(section.attributes.get("instance", "")).get("_path", "");
        node.properties = section.properties;
    }
    ERR_FAIL_COND_V_MSG(nodes.empty() || !nodes[0].parent.is_empty(), false, path + " has no root node.");
    return true;
}

bool read_resource(const String &path, TextResource &resource) {
    resource = TextResource();
    TextFile file;
    if (!read_text(path, file)) return false;
    bool found = false;
    for (const TextSection &section : file.sections) {
        if (section.tag == "gd_resource") resource.type = section.attributes.get("type", "");
        if (section.tag != "resource") continue;
        resource.properties = section.properties;
        found = true;
    }
    ERR_FAIL_COND_V_MSG(!found || resource.type.is_empty(), false, path + " holds no resource.");
    return true;
}

} // namespace engine
