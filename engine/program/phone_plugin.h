#pragma once

#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/array.hpp>

#include <vector>

namespace engine {

// Stands in for the plugin that phones have: hotspots, reading and drawing QR codes, reminders. It records all calls
// and answers requests after half a second.
class PhonePlugin : public godot::Object {
    GDCLASS(PhonePlugin, godot::Object)

    std::vector<std::pair<godot::StringName, godot::Array>> answers; // signals still to be sent, oldest first

    void note(const char *method, const godot::Array &arguments = godot::Array());
    void answer(const char *success, const godot::Array &arguments, const char *failed = nullptr);
    void _answer();

    bool can_host();
    bool can_join();
    void start_hotspot();
    void stop_hotspot();
    void scan_code();
    void join_network(const godot::String &ssid, const godot::String &pass, const godot::String &type);
    void leave_network();
    godot::String qr_rows(const godot::String &text);
    void notify_ask();
    void notify_set(int64_t id, const godot::String &title, const godot::String &body, int64_t seconds);
    void notify_clear();

protected:
    static void _bind_methods();

public:
    godot::Array calls;    // each one as [method, arguments …]
    godot::String failure; // why requests fail; "": they succeed

    // Creates a plugin and registers it under the name by which the game looks for it. The caller deletes it.
    static PhonePlugin *install();
    ~PhonePlugin() override;
};

} // namespace engine
