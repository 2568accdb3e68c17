#pragma once

#include <godot_cpp/classes/http_request.hpp>

#include <functional>

using namespace godot;

// Helpers for the clients of the web service, which send and receive JSON. Each node handles one request at a time.

inline constexpr int LONGEST_REPLY_BYTES = 256 << 10; // parsing a longer one would cause a noticeable hitch

struct ServiceReply {
    int result = 0, status = 0; // result of the transfer, and HTTP status
    String text;

    bool ok() const { return result == HTTPRequest::RESULT_SUCCESS && status == 200; }
    Dictionary object() const; // empty if the text is no JSON object, or too much to parse in a frame
};

// Adds the request to `owner`.
HTTPRequest *add_request(Node *owner, double patience_s, std::function<void(const ServiceReply &)> on_reply);
bool is_idle(const HTTPRequest *request);
// False: nothing was sent and no reply will come, as in a build without a web service.
bool post(HTTPRequest *request, const String &url, const Dictionary &body);

String game_version(const String &usual = String());
Dictionary about_device(const String &device); // "device", "os", "model", "locale"
