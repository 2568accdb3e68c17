/*
 * Turns engine values into UTF-32 text and fills in percent format strings. The number writers
 * append to a Text that the caller owns, the overloads of append() build vectors, rectangles and
 * transforms from them, and append_value() chooses by the type of a Variant, coming back to itself
 * for the contents of arrays and dictionaries. The String conversions of the math types and
 * Variant::stringify() collect into a Text and convert it once at the end. vformat_array() walks a
 * format string, takes one argument per directive and uses the same writers, so %s and stringify()
 * agree.
 */
#include "engine/core/text_forms.h"
#include "engine/core/inside.h"

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/object.hpp>

#include <charconv>
#include <cmath>

// Numbers are written by std::to_chars, which ignores the locale and rounds the same everywhere.

using namespace godot;

namespace engine {

void append_int(Text &out, int64_t number) {
    // The longest int64_t, -9223372036854775808, takes 20 characters. std::to_chars writes no
    // terminating zero, so the length comes from the pointer it returns.
    char digits[24];
    append_ascii(out, {digits, size_t(std::to_chars(digits, digits + sizeof(digits), number).ptr - digits)});
}

void append_fixed(Text &out, double number, int decimals) {
    // The other number writers pass NaN and infinity to here, so their spelling is settled in
    // these two lines.
    if (std::isnan(number)) return append_ascii(out, "nan");
    if (std::isinf(number)) return append_ascii(out, number < 0 ? "-inf" : "inf");
    char digits[400]; // up to 309 before the decimal point
    // With a sign, 309 digits, the point and 64 decimals the longest result has 375 characters, so
    // std::to_chars can't run out of room.
    decimals = std::clamp(decimals, 0, 64);
    // Comparing with 0 also catches -0.0, which would otherwise keep its sign. A number that only
    // rounds to zero does keep it: -0.001 with two decimals gives "-0.00".
    char *end =
        std::to_chars(digits, digits + sizeof(digits), number == 0 ? 0.0 : number, std::chars_format::fixed, decimals)
            .ptr;
    append_ascii(out, {digits, size_t(end - digits)});
}

void append_number(Text &out, double number, int digits) {
    if (!std::isfinite(number)) return append_fixed(out, number, 0);
    // The size is tested first because converting a double outside the range of int64_t is
    // undefined.
    if (std::fabs(number) < 1e6 && number == double(int64_t(number))) { // most numbers are whole; -0.0 loses its sign
        append_int(out, int64_t(number));
        append_ascii(out, ".0");
        return;
    }
    char text[32]; // such as "-1.234e-300"
    // Scientific notation rounds to `digits` significant digits and gives the exponent separately:
    // 1234.5 with 7 digits becomes "1.234500e+03". The code below then places the decimal point
    // itself.
    char *end = std::to_chars(text, text + sizeof(text), number, std::chars_format::scientific, digits - 1).ptr;
    char *mark = end;
    while (*--mark != 'e') {
    }
    int exponent = 0;
    // std::from_chars accepts a minus sign but no plus sign, so a '+' is stepped over.
    std::from_chars(mark + (mark[1] == '+' ? 2 : 1), end, exponent);
    // More digits stand before the point than were rounded to, so the number is written again in
    // full: 1e20 gives a 1, twenty zeros and ".0".
    if (exponent >= digits) {
        append_fixed(out, number, 0);
        append_ascii(out, ".0");
        return;
    }
    char *from = text;
    if (*from == '-') {
        out += '-';
        from++;
    }
    // Copying the first digit over the point closes the gap: "1.234500" becomes "11234500", read
    // from its second character. The loop then cuts the zeros, leaving "12345". It stops at the
    // first digit at the latest, which isn't zero because zero itself was handled above.
    from[1] = from[0]; // the digits now run from `from + 1` to `mark`
    while (mark[-1] == '0') mark--;
    std::string_view row(from + 1, size_t(mark - from - 1));
    if (exponent < 0) {
        // 0.00123 has the digits "123" and the exponent -3, so two zeros go between the point and
        // the digits.
        append_ascii(out, "0.");
        out.append(size_t(-exponent - 1), '0');
        append_ascii(out, row);
        return;
    }
    // An exponent of 3 means four digits before the point, so "12345" is split into "1234" and
    // "5".
    size_t whole = size_t(exponent) + 1;
    if (row.size() > whole) {
        append_ascii(out, row.substr(0, whole));
        out += '.';
        append_ascii(out, row.substr(whole));
    } else {
        append_ascii(out, row);
        // Zeros of the whole part that were cut above come back here: 1000000 with 7 digits is
        // left with "1" and gets six zeros.
        out.append(whole - row.size(), '0');
        append_ascii(out, ".0");
    }
}

void append_decimals(Text &out, double number, int decimals) {
    if (!std::isfinite(number)) return append_fixed(out, number, 0);
    // One less than the number of digits before the point: 1234.5 gives 3, and so 14 - 3 = 11
    // decimals. Taking 0 up to 10 also keeps zero away from the logarithm.
    const int whole = std::fabs(number) > 10 ? int(std::log10(std::fabs(number))) : 0;
    Text digits;
    append_fixed(digits, number, decimals < 0 ? std::max(14 - whole, 0) : decimals);
    if (decimals != 0) {
        // By default, numbers from about 1e14 on come without a point, and the trimming below
        // would then eat zeros of the whole part.
        if (digits.find('.') == digits.npos) append_ascii(digits, ".0");
        // Cuts trailing zeros but keeps one digit after the point: "2.500" becomes "2.5" and
        // "2.000" becomes "2.0". An explicit 0 for `decimals` skips this and leaves "2".
        digits.erase(std::max(digits.find_last_not_of('0'), digits.find('.') + 1) + 1);
    }
    out += digits;
}

void append_escaped(Text &out, std::u32string_view text) {
    for (char32_t c : text) {
        // The two lists run in parallel, so a character and its letter must keep the same
        // position: a line feed is found at 4, where LETTERS has 'n'.
        static constexpr std::u32string_view PLAIN = U"\\\a\b\f\n\r\t\v'\"", LETTERS = U"\\abfnrtv'\"";
        size_t i = c > '\\' ? PLAIN.npos : PLAIN.find(c);
        if (i != PLAIN.npos) {
            out += '\\';
            c = LETTERS[i];
        }
        out += c;
    }
}

namespace {

// Reads the components through a pointer to the first, so they have to lie next to each other.
// Seven digits hide the rounding of a float: 0.1f is about 0.1000000015 as a double, but is
// written as 0.1.
void append_floats(Text &out, const float *numbers, int count) {
    out += '(';
    for (int i = 0; i < count; i++) {
        if (i) append_ascii(out, ", ");
        append_number(out, numbers[i], 7);
    }
    out += ')';
}
// The templates below find these overloads by ordinary name lookup, so each has to be declared
// above the template that uses it.
void append(Text &out, const Vector2 &v) { append_floats(out, &v.x, 2); }
void append(Text &out, const Vector3 &v) { append_floats(out, &v.x, 3); }
void append(Text &out, const Quaternion &q) { append_floats(out, &q.x, 4); }
void append(Text &out, const Color &c) { append_floats(out, &c.r, 4); }
void append(Text &out, const Vector2i &v) {
    out += '(';
    append_int(out, v.x);
    append_ascii(out, ", ");
    append_int(out, v.y);
    out += ')';
}

// Writes the parts of a value with a letter for each: [P: (0.0, 0.0), S: (1.0, 1.0)]
template <typename... P> void append_parts(Text &out, const char *letters, const P &...parts) {
    out += '[';
    int i = 0;
    auto one = [&](const auto &part) {
        // `i` counts the parts written so far and is also the index of the next letter, so
        // `letters` needs one character per part, in the same order.
        if (i) append_ascii(out, ", ");
        out += char32_t(letters[i++]);
        append_ascii(out, ": ");
        append(out, part);
    };
    (one(parts), ...);
    out += ']';
}
void append(Text &out, const Rect2 &r) { append_parts(out, "PS", r.position, r.size); }
void append(Text &out, const Rect2i &r) { append_parts(out, "PS", r.position, r.size); }
void append(Text &out, const AABB &b) { append_parts(out, "PS", b.position, b.size); }
void append(Text &out, const Basis &b) { append_parts(out, "XYZ", b.get_column(0), b.get_column(1), b.get_column(2)); }
void append(Text &out, const Transform2D &t) { append_parts(out, "XYO", t.columns[0], t.columns[1], t.columns[2]); }
void append(Text &out, const Transform3D &t) {
    append_parts(out, "XYZO", t.basis.get_column(0), t.basis.get_column(1), t.basis.get_column(2), t.origin);
}
// Has the layout of append_parts(), for example [N: (0.0, 1.0, 0.0), D: 2.0]. The overload for
// float is only declared below, so the distance is written directly.
void append(Text &out, const Plane &p) {
    append_ascii(out, "[N: ");
    append(out, p.normal);
    append_ascii(out, ", D: ");
    append_number(out, p.d, 7);
    out += ']';
}

// append_packed() picks among these by the element type; a byte is written as a number, not as a
// character.
void append(Text &out, int32_t n) { append_int(out, n); }
void append(Text &out, int64_t n) { append_int(out, n); }
void append(Text &out, uint8_t n) { append_int(out, n); }
void append(Text &out, float n) { append_number(out, n, 7); }
// Has no limit on decimals, so 1e-20 in a PackedFloat64Array keeps its value, while a FLOAT in
// append_value() goes through append_decimals() and becomes "0.0".
void append(Text &out, double n) { append_number(out, n); }
void append(Text &out, const String &text) {
    out += '"';
    append_escaped(out, engine::view(text));
    out += '"';
}

template <typename A> void append_packed(Text &out, const Variant &value) {
    const A array = value;
    out += '[';
    for (int64_t i = 0; i < array.size(); i++) {
        if (i) append_ascii(out, ", ");
        append(out, array[i]);
    }
    out += ']';
}

void append_object(Text &out, const Variant &value) {
    // An id without a living object means that the object was freed; without an id the Variant
    // holds null.
    const Object *object = value.get_validated_object();
    if (object)
        out += view(String(*object));
    else
        append_ascii(out, Inside::object_id(value) ? "<Freed Object>" : "<null>");
}

void append_signal(Text &out, const Signal &signal) {
    const Object *object = signal.get_object();
    // The class name is left out if there is no object. The signal `ready` of a Node gives
    // "Node::[signal]ready".
    if (object) out += view(object->get_class());
    append_ascii(out, "::[signal]");
    out += view(Inside::text(signal.get_name()));
}

void append_dictionary(Text &out, const Dictionary &dictionary, int depth) {
    // Tested before the depth, so an empty dictionary is written as such even at the limit.
    if (dictionary.is_empty()) return append_ascii(out, "{}");
    if (depth >= MAX_DEPTH) return append_ascii(out, "{...}");
    // `before` opens the brace for the first entry and separates the later ones: { "a": 1, "b": 2
    // }.
    const char *before = "{ ";
    for (const auto &entry : entries(dictionary)) {
        append_ascii(out, before);
        append_value(out, entry.key, true, depth + 1);
        append_ascii(out, ": ");
        append_value(out, entry.value, true, depth + 1);
        before = ", ";
    }
    append_ascii(out, " }");
}

void append_array(Text &out, const Array &array, int depth) {
    // The outermost container has depth 0 by default, so 512 nested levels are written and the
    // next is abbreviated. This ends the recursion for an array that contains itself.
    if (depth >= MAX_DEPTH) return append_ascii(out, "[...]");
    out += '[';
    for (int64_t i = 0; i < array.size(); i++) {
        if (i) append_ascii(out, ", ");
        append_value(out, array[i], true, depth + 1);
    }
    out += ']';
}

// Links the append() overloads to the conversion operators below, which therefore give the same
// text as a Variant that holds the value.
template <typename T> String text_of(const T &value) {
    Text out;
    append(out, value);
    return engine::Inside::text(out);
}

} // namespace

// `quoted` matters only for the three text types and `depth` only for arrays and dictionaries,
// which pass both on to their contents.
void append_value(Text &out, const Variant &value, bool quoted, int depth) {
    switch (value.get_type()) {
    case Variant::NIL: return append_ascii(out, "<null>");
    case Variant::BOOL: return append_ascii(out, bool(value) ? "true" : "false");
    case Variant::INT: return append_int(out, value);
    case Variant::FLOAT: return append_decimals(out, value);
    case Variant::STRING:
    case Variant::STRING_NAME:
    case Variant::NODE_PATH: {
        String text = value;
        if (quoted) return append(out, text);
        out += engine::view(text);
        return;
    }
    case Variant::VECTOR2: return append(out, Vector2(value));
    case Variant::VECTOR2I: return append(out, Vector2i(value));
    case Variant::RECT2: return append(out, Rect2(value));
    case Variant::RECT2I: return append(out, Rect2i(value));
    case Variant::VECTOR3: return append(out, value.operator Vector3());
    case Variant::TRANSFORM2D: return append(out, value.operator Transform2D());
    case Variant::PLANE: return append(out, Plane(value));
    case Variant::QUATERNION: return append(out, Quaternion(value));
    case Variant::AABB: return append(out, value.operator godot::AABB());
    case Variant::BASIS: return append(out, Basis(value));
    case Variant::TRANSFORM3D: return append(out, Transform3D(value));
    case Variant::COLOR: return append(out, Color(value));
    case Variant::RID:
        append_ascii(out, "RID(");
        append_int(out, int64_t(RID(value).get_id()));
        out += ')';
        return;
    case Variant::OBJECT: return append_object(out, value);
    case Variant::CALLABLE: out += engine::view(engine::Inside::text(value.operator Callable())); return;
    case Variant::SIGNAL: return append_signal(out, value);
    case Variant::DICTIONARY: return append_dictionary(out, value, depth);
    case Variant::ARRAY: return append_array(out, value, depth);
    case Variant::PACKED_BYTE_ARRAY: return append_packed<PackedByteArray>(out, value);
    case Variant::PACKED_INT32_ARRAY: return append_packed<PackedInt32Array>(out, value);
    case Variant::PACKED_INT64_ARRAY: return append_packed<PackedInt64Array>(out, value);
    case Variant::PACKED_FLOAT32_ARRAY: return append_packed<PackedFloat32Array>(out, value);
    case Variant::PACKED_FLOAT64_ARRAY: return append_packed<PackedFloat64Array>(out, value);
    case Variant::PACKED_STRING_ARRAY: return append_packed<PackedStringArray>(out, value);
    case Variant::PACKED_VECTOR2_ARRAY: return append_packed<PackedVector2Array>(out, value);
    case Variant::PACKED_VECTOR3_ARRAY: return append_packed<PackedVector3Array>(out, value);
    case Variant::PACKED_COLOR_ARRAY: return append_packed<PackedColorArray>(out, value);
    // A type without a case leaves `out` unchanged.
    default: return;
    }
}

} // namespace engine

namespace godot {

Vector2::operator String() const { return engine::text_of(*this); }
Vector2i::operator String() const { return engine::text_of(*this); }
Vector3::operator String() const { return engine::text_of(*this); }
Rect2::operator String() const { return engine::text_of(*this); }
Rect2i::operator String() const { return engine::text_of(*this); }
AABB::operator String() const { return engine::text_of(*this); }
Plane::operator String() const { return engine::text_of(*this); }
Quaternion::operator String() const { return engine::text_of(*this); }
Basis::operator String() const { return engine::text_of(*this); }
Transform2D::operator String() const { return engine::text_of(*this); }
Transform3D::operator String() const { return engine::text_of(*this); }
Color::operator String() const { return engine::text_of(*this); }

String Variant::stringify() const {
    if (type == STRING) return in_place<String>();
    if (type == STRING_NAME) return in_place<StringName>().text();
    if (type == NODE_PATH) return in_place<NodePath>().path;
    engine::Text out;
    engine::append_value(out, *this);
    return engine::Inside::text(out);
}

namespace {

// One "%…" in a format string.
struct Directive {
    bool plus = false, zero = false, left = false;
    int width = 0;
    // -1 means that no precision was given, which differs from 0: %f then writes 6 decimals and %s
    // the whole text.
    int precision = -1;
};

// Leaves `at` on the first character that isn't a digit and returns 0 if there was none, so "%.f"
// has a precision of 0. Capping after each digit also keeps `number` from overflowing.
int read_digits(std::u32string_view format, size_t &at) {
    int number = 0;
    for (; at < format.size() && format[at] >= '0' && format[at] <= '9'; at++)
        number = std::min(number * 10 + int(format[at] - '0'), 4096); // so that a huge width can't fill the memory
    return number;
}

void append_padded(engine::Text &out, const Directive &how, const engine::Text &text, bool zeros) {
    size_t missing = size_t(how.width) > text.size() ? size_t(how.width) - text.size() : 0;
    if (how.left) {
        out += text;
        out.append(missing, ' ');
    } else if (how.zero && zeros) {
        // The zeros go between the sign and the digits: "-42" with a width of 6 becomes "-00042".
        size_t sign = text[0] == '-' || text[0] == '+';
        out.append(text, 0, sign);
        out.append(missing, '0');
        out.append(text, sign, text.npos);
    } else {
        out.append(missing, ' ');
        out += text;
    }
}

// BOOL is left out, so %d with true is an error and doesn't write 1.
bool is_number(const Variant &value) { return value.get_type() == Variant::INT || value.get_type() == Variant::FLOAT; }

// Reads the components of a vector and returns their number; 0 for other types.
int components(const Variant &value, double (&numbers)[4]) {
    switch (value.get_type()) {
    case Variant::VECTOR2:
    case Variant::VECTOR2I: {
        // A Vector2i is read as a Vector2, so whole numbers beyond 16777216 may be rounded to the
        // nearest float.
        Vector2 v = value;
        numbers[0] = v.x;
        numbers[1] = v.y;
        return 2;
    }
    case Variant::VECTOR3: {
        Vector3 v = value;
        for (int i = 0; i < 3; i++) numbers[i] = v[i];
        return 3;
    }
    default: return 0;
    }
}

// Reads a directive from its percent sign up to its letter, and leaves `at` on that letter.
Directive read_directive(std::u32string_view format, size_t &at) {
    Directive how;
    // The first step passes the percent sign. Flags may come in any order, and as '0' is one of
    // them, the width starts at the first other digit: "%+08.3f" gives plus, zero, width 8 and
    // precision 3.
    for (at++; at < format.size(); at++) {
        if (format[at] == '+')
            how.plus = true;
        else if (format[at] == '0')
            how.zero = true;
        else if (format[at] == '-')
            how.left = true;
        else
            break;
    }
    how.width = read_digits(format, at);
    // A format that ends early leaves `at` at its size, which format_into() reports as incomplete.
    if (at < format.size() && format[at] == '.') how.precision = read_digits(format, ++at);
    return how;
}

void append_signed(engine::Text &out, const Directive &how, engine::Text digits, bool zeros) {
    // The plus is added before the padding, so it counts towards the width: "%+05d" turns 42 into
    // "+0042".
    if (how.plus && digits[0] != '-') digits.insert(0, 1, '+');
    append_padded(out, how, digits, zeros);
}

engine::Text fixed_digits(double number, const Directive &how) {
    engine::Text digits;
    engine::append_fixed(digits, number, how.precision < 0 ? 6 : how.precision);
    return digits;
}

// This and the next function return an error message, or null on success.
const char *append_formatted(engine::Text &out, const Directive &how, char32_t kind, const Variant &value) {
    switch (kind) {
    case 's': {
        engine::Text text;
        engine::append_value(text, value);
        if (how.precision >= 0) text = text.substr(0, size_t(how.precision));
        append_padded(out, how, text, false);
        return nullptr;
    }
    case 'd':
    case 'x':
    case 'X':
    case 'o': {
        if (!is_number(value)) return "a number is required";
        const int base = kind == 'd' ? 10 : kind == 'o' ? 8 : 16;
        // The view points into a temporary String, so the characters are copied into a Text before
        // the statement ends.
        append_signed(out, how, engine::Text(engine::view(String::num_int64(value, base, kind == 'X'))), true);
        return nullptr;
    }
    case 'f':
        if (!is_number(value)) return "a number is required";
        // Infinity and NaN are padded with spaces even if zeros were asked for.
        append_signed(out, how, fixed_digits(value, how), std::isfinite(double(value)));
        return nullptr;
    case 'v': {
        double numbers[4];
        const int size = components(value, numbers);
        if (!size) return "%v requires a vector type";
        out += '(';
        for (int i = 0; i < size; i++) {
            if (i) engine::append_ascii(out, ", ");
            // Width, sign and precision apply to each component: "%.1v" of Vector2(1, 2) gives
            // "(1.0, 2.0)".
            append_signed(out, how, fixed_digits(numbers[i], how), true);
        }
        out += ')';
        return nullptr;
    }
    default: return "unsupported format character";
    }
}

const char *format_into(engine::Text &out, std::u32string_view format, const Variant *const *values, int count) {
    int next = 0;
    for (size_t at = 0; at < format.size(); at++) {
        if (format[at] != '%') {
            // Copies the plain text up to the next percent sign in one go. `at` ends one before
            // `stop` because the loop adds one.
            size_t stop = std::min(format.find('%', at), format.size());
            out += format.substr(at, stop - at);
            at = stop - 1;
            continue;
        }
        const Directive how = read_directive(format, at);
        if (at >= format.size()) return "incomplete format";
        char32_t kind = format[at];
        // "%%" takes no argument, so it is handled before the arguments are counted.
        if (kind == '%') {
            out += '%';
            continue;
        }
        if (next >= count) return "not enough arguments for format string";
        if (const char *problem = append_formatted(out, how, kind, *values[next++])) return problem;
    }
    return next < count ? "not all arguments converted during string formatting" : nullptr;
}

} // namespace

String vformat_array(const String &format, const Variant *const *values, int count) {
    engine::Text out;
    out.reserve(size_t(format.length()) + 16 * size_t(count));
    // An error discards the text written so far, and the message itself becomes the result.
    if (const char *fault = format_into(out, engine::view(format), values, count)) {
        ERR_PRINT("String formatting error: " + String(fault) + ": " + format);
        return fault;
    }
    return engine::Inside::text(out);
}

String String::operator%(const Variant &values) const {
    // A single value needs no array. To format an array as one value, wrap it in another array,
    // because its elements would otherwise be taken as the arguments.
    if (values.get_type() != Variant::ARRAY) {
        const Variant *one = &values;
        return vformat_array(*this, &one, 1);
    }
    const Array array = values;
    // These point to the elements of `array`, which therefore has to live until the call returns.
    std::vector<const Variant *> pointers;
    for (const Variant &value : array) pointers.push_back(&value);
    return vformat_array(*this, pointers.data(), int(pointers.size()));
}

} // namespace godot
