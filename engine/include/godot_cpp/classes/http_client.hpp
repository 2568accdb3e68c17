#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

// Holds only the constants that HTTPRequest needs.
class HTTPClient : public RefCounted {
    GDCLASS(HTTPClient, RefCounted)

protected:
    static void _bind_methods();

public:
    enum Method { METHOD_GET = 0, METHOD_POST = 2 };
    enum Status {
        STATUS_DISCONNECTED = 0, // idle
        STATUS_RESOLVING = 1,
        STATUS_CONNECTING = 3,
        STATUS_CONNECTED = 5,
        STATUS_REQUESTING = 6,
        STATUS_BODY = 7,
    };
};

} // namespace godot
