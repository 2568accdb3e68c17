#pragma once

#include <godot_cpp/classes/http_request.hpp>

#include <functional>

using namespace godot;

// What the clients of the web service share: JSON goes there, JSON comes back, one request a node at a time.

inline constexpr int LONGEST_REPLY_BYTES = 256 << 10; // more would be felt as a long frame

struct ServiceReply {
    int result = 0, status = 0; // of the transport, and of HTTP
    String text;

    bool ok() const { return result == HTTPRequest::RESULT_SUCCESS && status == 200; }
    Dictionary object() const; // empty when the text is anything else, or too much to read in a frame
};

// A child of `owner`.
HTTPRequest *add_request(Node *owner, double patience_s, std::function<void(const ServiceReply &)> on_reply);
bool is_idle(const HTTPRequest *request);
// False: nothing was sent and no reply will come. So it is in a build that knows no service.
bool post(HTTPRequest *request, const String &url, const Dictionary &body);

Dictionary parsed_object(const String &json);
String game_version(const String &usual = String());
Dictionary about_device(const String &device); // "device", "os", "model", "locale"
