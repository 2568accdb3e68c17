/*
 * Looks up messages in a list of translations, which the server shares with its callers by
 * reference. The list is kept in the order of adding, and a lookup runs through it backwards until
 * one has an answer.
 */
#include "engine/core/service.h"

#include <godot_cpp/classes/translation_server.hpp>

#include <algorithm>

namespace godot {

void Translation::_bind_methods() { BIND_PROPERTY(Translation, locale); }

TranslationServer *TranslationServer::get_singleton() { return engine::Service<TranslationServer>::get(); }

void TranslationServer::_bind_methods() {
    ClassDB::bind_method(D_METHOD("translate", "message", "context"), &TranslationServer::translate,
                         DEFVAL(StringName()));
}

void TranslationServer::add_translation(const Ref<Translation> &translation) {
    ERR_FAIL_COND(translation.is_null());
    // Removing it first means that adding a translation again moves it to the end and never lists
    // it twice.
    remove_translation(translation);
    translations.push_back(translation);
}
void TranslationServer::remove_translation(const Ref<Translation> &translation) {
    std::erase(translations, translation);
}

StringName TranslationServer::translate(const StringName &message, const StringName &context) const {
    if (!message.is_empty()) {
        for (size_t i = translations.size(); i--;) { // the newest translation wins
            StringName answer = translations[i]->_get_message(message, context);
            if (!answer.is_empty()) return answer;
        }
    }
    // Without an answer the message stands for itself.
    return message;
}

} // namespace godot
