#pragma once

#include <godot_cpp/classes/translation.hpp>

#include <vector>

namespace godot {

// Controls translate every text they show through this class.
class TranslationServer : public Object {
    GDCLASS(TranslationServer, Object)

    std::vector<Ref<Translation>> translations;
    String locale = "en";

protected:
    static void _bind_methods();

public:
    static TranslationServer *get_singleton();

    void add_translation(const Ref<Translation> &translation);
    void remove_translation(const Ref<Translation> &translation);
    void clear() { translations.clear(); }
    void set_locale(const String &new_locale) { locale = new_locale; }
    String get_locale() const { return locale; }
    StringName translate(const StringName &message, const StringName &context = StringName()) const;
    bool has_translations() const { return !translations.empty(); }
};

} // namespace godot
