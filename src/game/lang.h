#pragma once

#include <godot_cpp/classes/reg_ex.hpp>
#include <godot_cpp/classes/translation.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>

using namespace godot;

// The game's second language. Texts are written in English in the code; controls ask this translation for each text
// that they show, and code that draws or joins texts by itself asks t().
class Lang : public Translation {
    GDCLASS(Lang, Translation)

public:
    static String &current(); // "en" or "ar"; anything else counts as English
    static Ref<Lang> &_inst();
    static bool log_missing; // tells once of each text that has no translation

    static void setup(); // makes the one instance and shows the current language
    static void shutdown();
    static void apply(const String &language); // all controls translate again, at once
    static bool arabic();
    static String t(const String &text);
    static Ref<Lang> make(); // not registered anywhere

    static const Dictionary &WORDS(); // whole texts
    static const Array &PATTERNS();   // [English, Arabic] with places for numbers and texts
    static const Array &LATE();       // those tried after everything else

    StringName _get_message(const StringName &source, const StringName &context) const override;

    void init();
    Array _compile(const Array &pairs) const;
    static String _escape(const String &text);
    String _tr(const String &text) const;
    String _find(const String &text) const;
    String _match(const String &text, const Array &compiled) const;
    String _isolate(const String &text) const;

    Array patterns, late; // compiled, the longest literal text first
    mutable Dictionary memo, missing;
    Ref<RegEx> latin_rx, plain_rx, number_rx;

protected:
    static void _bind_methods();
};

inline void statics_lang() {} // its values are made on first use
