#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/dictionary.hpp>

namespace godot {
class HTTPRequest;
}
struct ServiceReply;

using namespace godot;

// Lets the web service know that the game is running, and reports errors and crashes to it. The player notices neither.
// Sources: web/presence.cpp, web/spool.cpp.
class Reports : public Node {
    GDCLASS(Reports, Node)

public:
    static Reports *inst;

    // web/presence.cpp: a ping with a summary of the farms, every 20 s.
    String device;          // tells this installation from others
    bool inbox_due = false; // the service has something for the player; the inbox resets this
    Dictionary guests;      // peer id -> presence of a member without internet, for whom this host reports it
    String ping_url;
    double ping_wait = 3; // seconds until the next ping
    int rtt = 0;          // ms of the last ping; 0: it failed

    Reports();
    ~Reports() override;
    void _ready() override;
    void _process(double delta) override;
    Dictionary presence() const;
    void guest_ping(int peer, const Dictionary &record); // unchecked, as the guest sent it

    // web/spool.cpp: collects the engine's errors in one file a day, which stays until the service has confirmed it.
    String url;
    int64_t live_offset = 0;                 // bytes of this run's log read so far
    double scan_wait = 30, upload_wait = 20; // seconds until the log is next read, and until the next upload
    String sending;                          // the file being uploaded

    static String URL();
    static String DIR() { return "user://reports"; }
    static int64_t scan(const String &log, int64_t offset); // returns the new offset

protected:
    static void _bind_methods() {}
    void _notification(int what);

private:
    HTTPRequest *ping_req = nullptr, *report_req = nullptr;
    uint64_t ping_at = 0; // when the last ping was sent, in ms

    void _read_switches();
    void _ping();
    void _on_ping(const ServiceReply &reply);

    void _catch_up();
    void _scan_live();
    void _upload();
    void _on_upload(const ServiceReply &reply);
};
