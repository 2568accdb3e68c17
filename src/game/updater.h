#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/packed_byte_array.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>

namespace godot {
class HTTPRequest;
}

using namespace godot;

// Asks the web service once, when it enters the tree, whether there is a newer version. Nothing waits for the reply.
// Signal "found" (info): there is a newer version; info is the service's whole reply.
// Source: web/updater.cpp.
class Updater : public Node {
    GDCLASS(Updater, Node)

    HTTPRequest *request = nullptr;

    void _on_done(int64_t result, int64_t code, const PackedStringArray &headers, const PackedByteArray &body);

protected:
    static void _bind_methods();

public:
    static String URL();
    static String current();                             // the running version
    static bool newer(const String &a, const String &b); // 1.10 is newer than 1.9, 1.2 isn't newer than 1.2.0
    static String link(const Dictionary &info);          // where to get this system's version

    void _ready() override;
};
