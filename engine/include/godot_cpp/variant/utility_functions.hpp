#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace godot {

class UtilityFunctions {
    static void print_values(const Variant *const *values, int count);
    static void push_error_values(const Variant *const *values, int count);
    static void push_warning_values(const Variant *const *values, int count);

public:
    // Joins the values as text, without a separator, and writes them as one line to standard output (flushed) and the
    // log.
    template <typename... A> static void print(const A &...values) {
        PackedArguments<A...> packed(values...);
        print_values(packed.pointers, sizeof...(A));
    }
    // Inlined, so that the message names the calling function.
    template <typename... A> [[gnu::always_inline]] static void push_error(const A &...values) {
        PackedArguments<A...> packed(values...);
        push_error_values(packed.pointers, sizeof...(A));
    }
    template <typename... A> [[gnu::always_inline]] static void push_warning(const A &...values) {
        PackedArguments<A...> packed(values...);
        push_warning_values(packed.pointers, sizeof...(A));
    }
    template <typename... A> static String str(const A &...values) {
        String text;
        ((text += Variant(values).stringify()), ...);
        return text;
    }

    static double sin(double x) { return Math::sin(x); }
    static double cos(double x) { return Math::cos(x); }
    static double sqrt(double x) { return Math::sqrt(x); }
    static double pow(double x, double y) { return Math::pow(x, y); }
    static double exp(double x) { return Math::exp(x); }
    static double round(double x) { return Math::round(x); }
    static double floor(double x) { return Math::floor(x); }
    static double ceil(double x) { return Math::ceil(x); }
    static double clamp(double value, double lower, double upper) { return Math::clamp(value, lower, upper); }
    static double lerp(double from, double to, double weight) { return Math::lerp(from, to, weight); }
    static double smoothstep(double from, double to, double x) { return Math::smoothstep(from, to, x); }
    static double snapped(double x, double step) { return Math::snapped(x, step); }
    static double lerp_angle(double from, double to, double weight) { return Math::lerp_angle(from, to, weight); }
    static double move_toward(double from, double to, double delta) { return Math::move_toward(from, to, delta); }
    static double fposmod(double x, double y) { return Math::fposmod(x, y); }
    static double deg_to_rad(double degrees) { return Math::deg_to_rad(degrees); }
    static double rad_to_deg(double radians) { return Math::rad_to_deg(radians); }
    static double linear_to_db(double linear) { return 20.0 * std::log10(linear); }

    static int64_t hash(const Variant &value); // for a text, the same as String::hash()

    // These use one shared random generator, seeded by the system at startup.
    static void randomize();
    static void seed(int64_t seed);
    static int64_t randi();
    static double randf();
    static int64_t randi_range(int64_t from, int64_t to);
    static double randf_range(double from, double to);

    static PackedByteArray var_to_bytes(const Variant &value);
    static Variant bytes_to_var(const PackedByteArray &bytes); // nil for invalid or truncated data

    static bool is_instance_valid(const Variant &value);  // false for nil, null and freed objects
    static bool is_instance_valid(const Object *address); // looks the address up, never dereferences it
    static bool is_instance_id_valid(int64_t id);
    static Object *instance_from_id(int64_t id);
    static bool is_same(const Variant &a, const Variant &b); // lists and dictionaries: the same content, not equal ones
};

} // namespace godot
