#include <godot_cpp/classes/http_request.hpp>

#include "engine/core/inside.h"
#include "engine/core/names.h"
#include "engine/net/transfer.h"

#include <godot_cpp/classes/project_settings.hpp>

namespace godot {

void HTTPClient::_bind_methods() {
    BIND_ENUM_CONSTANT(METHOD_GET);
    BIND_ENUM_CONSTANT(METHOD_POST);
    BIND_ENUM_CONSTANT(STATUS_DISCONNECTED);
}

void HTTPRequest::_bind_methods() {
    BIND_PROPERTY(HTTPRequest, timeout);
    ClassDB::bind_method(D_METHOD("request", "url", "custom_headers", "method", "request_data"), &HTTPRequest::request,
                         DEFVAL(PackedStringArray()), DEFVAL(HTTPClient::METHOD_GET), DEFVAL(""));
    ClassDB::bind_method(D_METHOD("cancel_request"), &HTTPRequest::cancel_request);
    ClassDB::bind_method(D_METHOD("get_http_client_status"), &HTTPRequest::get_http_client_status);
    ADD_SIGNAL(MethodInfo(
        "request_completed", PropertyInfo(Variant::INT, "result"), PropertyInfo(Variant::INT, "response_code"),
        PropertyInfo(Variant::PACKED_STRING_ARRAY, "headers"), PropertyInfo(Variant::PACKED_BYTE_ARRAY, "body")));
}

HTTPRequest::HTTPRequest() = default;
HTTPRequest::~HTTPRequest() { cancel_request(); }

void HTTPRequest::_notification(int what) {
    if (what == NOTIFICATION_EXIT_TREE) cancel_request();
}

Error HTTPRequest::request(const String &url, const PackedStringArray &custom_headers, HTTPClient::Method method,
                           const String &request_data) {
    if (!is_inside_tree()) return ERR_UNCONFIGURED;
    if (transfer) return ERR_BUSY;
    auto next = std::make_shared<engine::Transfer>();
    next->url = engine::utf8(url);
    next->post = method == HTTPClient::METHOD_POST;
    next->body = engine::utf8(request_data);
    if (!engine::is_web_address(next->url) || (method != HTTPClient::METHOD_GET && !next->post) ||
        (!next->post && !next->body.empty()))
        return ERR_INVALID_PARAMETER;
    for (const String &header : custom_headers) {
        const std::string line = engine::utf8(header);
        // Text from outside must not be able to add further headers.
        if (line.find_first_of(std::string_view("\r\n\0", 3)) != line.npos) return ERR_INVALID_PARAMETER;
        next->headers.push_back(line);
    }
    next->agent = engine::utf8(ProjectSettings::get_singleton()->get_setting("application/config/name", ""));
    if (body_size_limit >= 0) next->longest_answer = size_t(body_size_limit);
    next->timeout_ms = timeout > 0 ? MAX(int64_t(timeout * 1000), int64_t(1)) : 0;
    next->status = HTTPClient::STATUS_RESOLVING;
    next->done = [id = get_instance_id()](const std::shared_ptr<engine::Transfer> &done) {
        auto *node = Object::cast_to<HTTPRequest>(ObjectDB::get_instance(id));
        if (node && node->transfer == done) node->finish();
    };
    transfer = next;
    engine::start_transfer(transfer);
    return OK;
}

void HTTPRequest::cancel_request() {
    if (transfer) engine::drop_transfer(std::exchange(transfer, nullptr));
}

HTTPClient::Status HTTPRequest::get_http_client_status() const {
    return transfer ? HTTPClient::Status(transfer->status.load()) : HTTPClient::STATUS_DISCONNECTED;
}

void HTTPRequest::finish() {
    const std::shared_ptr<engine::Transfer> done = std::exchange(transfer, nullptr); // allows a new request from now on
    for (const Node *node = this; node; node = node->get_parent())
        if (node->is_queued_for_deletion()) return;
    PackedStringArray headers;
    for (const std::string &line : done->answer_headers)
        headers.push_back(String::utf8(line.data(), int64_t(line.size())));
    PackedByteArray body;
    body.resize(int64_t(done->answer.size()));
    if (!done->answer.empty()) std::memcpy(body.ptrw(), done->answer.data(), done->answer.size());
    emit_signal(ENGINE_NAME("request_completed"), done->result, done->code, headers, body); // a handler may free `this`
}

} // namespace godot
