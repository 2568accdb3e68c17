#pragma once

#include <godot_cpp/classes/http_client.hpp>
#include <godot_cpp/classes/node.hpp>

#include <memory>

namespace engine {
struct Transfer;
}

namespace godot {

// One request at a time. Its result comes as the deferred signal "request_completed", even while the tree is paused.
// set_use_threads() is left out on purpose: whoever frees such a request in Godot waits until the service has replied.
class HTTPRequest : public Node {
    GDCLASS(HTTPRequest, Node)

    std::shared_ptr<engine::Transfer> transfer; // null when idle
    double timeout = 0;
    int body_size_limit = -1;

    void finish();

protected:
    static void _bind_methods();
    void _notification(int what);

public:
    enum Result {
        RESULT_SUCCESS, // the response has arrived, whatever its HTTP status
        RESULT_CHUNKED_BODY_SIZE_MISMATCH,
        RESULT_CANT_CONNECT,
        RESULT_CANT_RESOLVE,
        RESULT_CONNECTION_ERROR,
        RESULT_TLS_HANDSHAKE_ERROR,
        RESULT_NO_RESPONSE,
        RESULT_BODY_SIZE_LIMIT_EXCEEDED,
        RESULT_BODY_DECOMPRESS_FAILED,
        RESULT_REQUEST_FAILED,
        RESULT_DOWNLOAD_FILE_CANT_OPEN,
        RESULT_DOWNLOAD_FILE_WRITE_ERROR,
        RESULT_REDIRECT_LIMIT_REACHED,
        RESULT_TIMEOUT,
    };

    HTTPRequest();
    ~HTTPRequest() override;

    // Returns ERR_BUSY, ERR_INVALID_PARAMETER or, outside the tree, ERR_UNCONFIGURED. Later failures come as a Result.
    Error request(const String &url, const PackedStringArray &custom_headers = PackedStringArray(),
                  HTTPClient::Method method = HTTPClient::METHOD_GET, const String &request_data = String());
    void cancel_request(); // no signal is emitted
    HTTPClient::Status get_http_client_status() const;
    void set_timeout(double seconds) { timeout = seconds; }          // for the whole request, in real time; 0: no limit
    void set_body_size_limit(int bytes) { body_size_limit = bytes; } // negative: only the built-in limit
    double get_timeout() const { return timeout; }
};

} // namespace godot
