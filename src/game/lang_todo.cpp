#include "src/game/lang.h"

// Not written yet: English only.

bool Lang::log_missing = false;

String &Lang::current() {
    static String value = "en";
    return value;
}
void Lang::setup() {}
void Lang::shutdown() {}
void Lang::apply(const String &language) { current() = language; }
bool Lang::arabic() { return current() == "ar"; }
String Lang::t(const String &text) { return text; }
StringName Lang::_get_message(const StringName &source, const StringName &context) const { return {}; }
void Lang::_bind_methods() {}
