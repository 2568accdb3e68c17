#pragma once

#include <godot_cpp/classes/node.hpp>

#include <optional>

namespace godot {
class HTTPRequest;
}
class World;
struct ServiceReply;

using namespace godot;

// Messages, rewards and the leaderboard from the web service, on the player's own farm. Each item is given only once,
// even if the service sends it again, and acknowledged only when the farm has been saved with it. Source:
// web/inbox.cpp.
class FarmInbox : public Node {
    GDCLASS(FarmInbox, Node)

public:
    World *world = nullptr;
    Dictionary board;        // "today", "rich", "rank_today", "rank_rich"; empty without a connection
    bool board_busy = false; // waiting for the reply
    String url;
    double poll_wait = 8;  // seconds
    double board_wait = 3; // seconds until the leaderboard is first fetched automatically; 0: done
    int fails = 0;         // failed polls in a row

    void _ready() override;
    void _process(double delta) override;
    void ask_board();
    static String service(); // the service's address; "" if neither the build nor a command-line switch sets one

protected:
    static void _bind_methods() {}

private:
    HTTPRequest *poll_req = nullptr, *ack_req = nullptr, *board_req = nullptr;
    bool board_answered = false;
    bool board_show = false; // show the board as soon as nothing else is open

    void _poll();
    void _on_poll(const ServiceReply &reply);
    bool _give_once(const String &key, const Dictionary &item);
    std::optional<String> _take(const Dictionary &item); // what was given, in words; none: it can't be given now
    void _show(const Dictionary &item, const String &what);
    void _remind();
    void _on_board(const ServiceReply &reply);
};
