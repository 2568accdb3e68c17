#pragma once

#include <godot_cpp/classes/translation.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>

#include <vector>

using namespace godot;

// The game's second language. Texts are written in English in the code; controls ask this translation for each text
// that they show, and code that draws or joins texts itself calls t().
// Sources: shell/lang/ (lang.cpp, the tables in words.cpp and patterns.cpp).
class Lang : public Translation {
    GDCLASS(Lang, Translation)

public:
    static String &current(); // "en" or "ar"; anything else counts as English
    static Ref<Lang> &_inst();
    static bool log_missing; // logs each text without a translation once

    static void setup(); // makes the one instance and shows the current language
    static void shutdown();
    static void apply(const String &language); // all controls translate again, at once
    static bool arabic();
    static String t(const String &text);
    static String noun(int64_t n, const String &many); // English: of one thing, it has no S
    static Ref<Lang> make();                           // a new instance, not registered anywhere

    static const Dictionary &WORDS(); // whole texts
    static const Array &PATTERNS();   // [English, Arabic] with placeholders for numbers and texts
    static const Array &LATE();       // patterns that are tried after everything else

    StringName _get_message(const StringName &source, const StringName &context) const override;

    // "SOLD {#} {}": the literals "SOLD ", " " and "", between them a number and a text.
    struct Pattern {
        std::vector<String> literals;
        std::vector<char32_t> places; // '#': a number, '}': a text, '@': the name of a house or a herd
        String translation;
        int64_t literal_length = 0;
    };

    void init();
    static std::vector<Pattern> _compile(const Array &pairs);
    String _tr(const String &text) const;
    String _find(const String &text) const;
    String _match(const String &text, const std::vector<Pattern> &compiled) const; // empty: none fits
    String _tr_place(const String &text, char32_t place) const;
    static String _isolate(const String &text); // numbers and Latin names keep their own reading order inside Arabic

    std::vector<Pattern> patterns, late; // in the order in which they are tried
    mutable Dictionary memo, missing;

protected:
    static void _bind_methods();
};

void statics_lang();
