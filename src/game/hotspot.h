#pragma once

#include <godot_cpp/classes/image_texture.hpp>
#include <godot_cpp/classes/node.hpp>

using namespace godot;

// Connects two phones that have no common network: one makes a hotspot and shows its key as a QR code, the other scans
// the code and joins. The phone's plugin does the work; without the plugin, the state stays IDLE. An autoload of the
// project.
// Source: net/hotspot.cpp. Signal "changed": the state or a text has changed.
class Hotspot : public Node {
    GDCLASS(Hotspot, Node)

public:
    // JOINED turns back into JOINING if the network is lost.
    enum State { IDLE, STARTING, HOSTING, SCANNING, JOINING, JOINED };

    static Hotspot *inst;
    State state = IDLE;
    String ssid, pass, type = "WPA"; // of this phone's network; after a scan, of the friend's
    String ip;                       // this phone's address on its own network
    String gateway;                  // the address of the friend's phone on the friend's network
    String why;                      // the last failure or loss, as a text for the player
    Ref<ImageTexture> qr;            // while hosting; one pixel per module

    Hotspot();
    ~Hotspot() override;
    void _ready() override;

    bool available() const; // this phone can make a network
    bool can_join() const;
    bool busy() const { return state != IDLE; }
    bool makes_network() const { return state == STARTING || state == HOSTING; }
    void host();
    void scan();
    void join_code(const String &text);
    void stop();

    String code() const;                         // the text in the QR code
    static Dictionary parse(const String &text); // "S" name, "P" password, "T" type; empty: not a hotspot's code
    static Ref<ImageTexture> qr_texture(const String &rows); // `rows`: lines of 1 and 0; null if there are none

protected:
    static void _bind_methods();

private:
    Object *plugin = nullptr;
    String test_mode, test_code; // set by command-line switches

    bool _joins_network() const { return state == JOINING || state == JOINED; }
    void _enter(State next);
    void _leave_network();
    void _fail(const String &reason);
    void _run_test();

    // The plugin's signals.
    void _on_started(const String &name, const String &password, const String &security, const String &address);
    void _on_not_started(const String &reason);
    void _on_stopped();
    void _on_scanned(const String &text);
    void _on_scan_cancelled();
    void _on_joined(const String &address);
    void _on_not_joined(const String &reason);
    void _on_lost();
};
