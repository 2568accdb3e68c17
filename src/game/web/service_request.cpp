#include "src/game/web/service_request.h"

#include "src/game/callable_helpers.h"
#include "src/game/record.h"
#include "src/game/save.h"

#include <godot_cpp/classes/json.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/project_settings.hpp>

// A reply with more values would take too long to parse in one frame, however few bytes it has. A full leaderboard has
// a fifth as many.
static constexpr int64_t MOST_VALUES = 4096;

Dictionary ServiceReply::object() const {
    const auto begins_value = [](char32_t letter) { return letter == ',' || letter == '[' || letter == '{'; };
    const int64_t values = std::count_if(text.ptr(), text.ptr() + text.length(), begins_value);
    return values <= MOST_VALUES ? Dictionary(record::object(text)) : Dictionary();
}

HTTPRequest *add_request(Node *owner, double patience_s, std::function<void(const ServiceReply &)> on_reply) {
    HTTPRequest *request = memnew(HTTPRequest);
    request->set_timeout(patience_s);
    request->set_body_size_limit(LONGEST_REPLY_BYTES);
    auto hand_over = [on_reply = std::move(on_reply)](const Variant **values, int) {
        on_reply({*values[0], *values[1], PackedByteArray(*values[3]).get_string_from_utf8()});
        return Variant();
    };
    request->connect("request_completed", fn_args(owner, hand_over));
    owner->add_child(request);
    return request;
}

bool is_idle(const HTTPRequest *request) {
    return request->get_http_client_status() == HTTPClient::STATUS_DISCONNECTED;
}

bool post(HTTPRequest *request, const String &url, const Dictionary &body) {
    if (url.is_empty() || !is_idle(request)) return false;
    const PackedStringArray headers({"Content-Type: application/json"});
    return request->request(url, headers, HTTPClient::METHOD_POST, JSON::stringify(body)) == OK;
}

String game_version(const String &usual) {
    return ProjectSettings::get_singleton()->get_setting("application/config/version", usual);
}

Dictionary about_device(const String &device) {
    const OS *os = OS::get_singleton();
    Dictionary about;
    about["device"] = device;
    about["os"] = os->get_name();
    about["model"] = os->get_model_name();
    about["locale"] = os->get_locale();
    return about;
}
