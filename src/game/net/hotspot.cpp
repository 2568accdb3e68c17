#include "src/game/hotspot.h"

#include "src/game/callable_helpers.h"
#include "src/game/dev/switch_table.h"
#include "src/game/net.h"
#include "src/game/save.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/image.hpp>

static const char *const PLUGIN = "Plowlink", *const CODE_PREFIX = "WIFI:";
static constexpr float TEST_AFTER_S = 4;

// clang-format off
static constexpr struct { const char *reason, *text; } WHY[] = {
    {"PERMISSION",   "ALLOW NEARBY DEVICES TO MAKE A NETWORK"},
    {"LOCATION_OFF", "TURN ON LOCATION TO MAKE A NETWORK"},
    {"HOTSPOT_ON",   "TURN OFF THE PHONE HOTSPOT FIRST"},
    {"BUSY",         "ANOTHER APP IS USING THE PHONE HOTSPOT"},
    {"NO_CHANNEL",   "THE PHONE CAN'T MAKE A NETWORK NOW"},
    {"DISALLOWED",   "THIS PHONE DOESN'T ALLOW MAKING A NETWORK"},
    {"UNSUPPORTED",  "THIS PHONE IS TOO OLD FOR THIS"},
    {"NOT_FOUND",    "COULDN'T JOIN THE NETWORK. SCAN AGAIN NEAR YOUR FRIEND"},
    {"NOT_A_CODE",   "THAT ISN'T A SOWBROOK CODE"},
};
// clang-format on

static String text_of_reason(const String &reason) {
    for (const auto &row : WHY)
        if (reason == row.reason) return row.text;
    return "SOMETHING WENT WRONG. TRY AGAIN";
}

// Writes to the log. Never pass a password or a code: players send us their logs.
static void tell(const String &event) { UtilityFunctions::print("HOTSPOT ", event); }

// ---- Its life

Hotspot *Hotspot::inst = nullptr;

Hotspot::Hotspot() { inst = this; }

Hotspot::~Hotspot() {
    if (inst == this) inst = nullptr;
}

void Hotspot::_bind_methods() { ADD_SIGNAL(MethodInfo("changed")); }

void Hotspot::_ready() {
    if (Engine::get_singleton()->has_singleton(PLUGIN)) {
        plugin = Engine::get_singleton()->get_singleton(PLUGIN);
        plugin->connect("hotspot_started", callable_mp(this, &Hotspot::_on_started));
        plugin->connect("hotspot_failed", callable_mp(this, &Hotspot::_on_not_started));
        plugin->connect("hotspot_stopped", callable_mp(this, &Hotspot::_on_stopped));
        plugin->connect("code_scanned", callable_mp(this, &Hotspot::_on_scanned));
        plugin->connect("scan_cancelled", callable_mp(this, &Hotspot::_on_scan_cancelled));
        plugin->connect("network_joined", callable_mp(this, &Hotspot::_on_joined));
        plugin->connect("network_failed", callable_mp(this, &Hotspot::_on_not_joined));
        plugin->connect("network_lost", callable_mp(this, &Hotspot::_on_lost));
    }
    test_mode = switch_value("--hotspottest=");
    test_code = switch_value("--hotspotcode=");
    if (!test_mode.is_empty()) after(this, TEST_AFTER_S, [this] { _run_test(); });
}

void Hotspot::_run_test() {
    if (test_mode == "host") host();
    if (test_mode == "join") join_code(test_code);
}

void Hotspot::_enter(State next) {
    state = next;
    if (state != HOSTING) qr.unref();
    emit_signal("changed");
}

// ---- What the player asks for

bool Hotspot::available() const { return plugin && bool(plugin->call("canHost")); }

bool Hotspot::can_join() const { return plugin && bool(plugin->call("canJoin")); }

void Hotspot::host() {
    if (!plugin || makes_network()) return;
    _leave_network();
    why = "";
    _enter(STARTING);
    plugin->call("startHotspot");
}

void Hotspot::scan() {
    if (!plugin) return;
    why = "";
    _enter(SCANNING);
    plugin->call("scanCode");
}

void Hotspot::join_code(const String &text) {
    const Dictionary fields = parse(text);
    if (fields.is_empty()) return _fail("NOT_A_CODE");
    if (!can_join()) return _fail("UNSUPPORTED");
    ssid = fields["S"];
    pass = fields.get("P", "");
    type = fields.get("T", "WPA");
    why = "";
    _enter(JOINING);
    plugin->call("joinNetwork", ssid, pass, type);
}

void Hotspot::stop() {
    if (!plugin || !busy()) return;
    const bool made_network = makes_network();
    _leave_network();
    _enter(IDLE); // before the call, or _on_stopped() would report the end as a fault
    if (made_network) plugin->call("stopHotspot");
}

void Hotspot::_leave_network() {
    if (!_joins_network()) return;
    plugin->call("leaveNetwork");
    gateway = "";
}

// ---- What the phone reports. The player may have cancelled or want something else by then.

void Hotspot::_on_started(const String &name, const String &password, const String &security, const String &address) {
    if (!makes_network()) {
        plugin->call("stopHotspot");
        return;
    }
    ssid = name;
    pass = password;
    type = security;
    ip = address;
    qr = qr_texture(plugin->call("qrRows", code()));
    tell(vformat("started ssid=%s ip=%s", ssid, ip));
    _enter(HOSTING);
}

void Hotspot::_on_stopped() {
    if (!makes_network()) return;
    why = "YOUR NETWORK STOPPED";
    tell("stopped");
    _enter(IDLE);
}

void Hotspot::_on_not_started(const String &reason) {
    if (!makes_network()) return;
    plugin->call("stopHotspot");
    _fail(reason);
}

void Hotspot::_on_scanned(const String &text) {
    if (state != SCANNING) return;
    tell("scanned a code");
    state = IDLE;
    join_code(text);
}

void Hotspot::_on_scan_cancelled() {
    if (state == SCANNING) _enter(IDLE);
}

void Hotspot::_on_joined(const String &address) {
    if (!_joins_network()) {
        plugin->call("leaveNetwork");
        return;
    }
    gateway = address;
    tell("joined gateway=" + gateway);
    // Reopen the search's socket: it stays on the network where it was opened.
    if (Net::inst && Net::inst->state == Net::OFF) {
        Net::inst->search(false);
        Net::inst->search(true);
    }
    _enter(JOINED);
}

void Hotspot::_on_lost() {
    if (state != JOINED) return;
    why = "LOST YOUR FRIEND'S NETWORK";
    tell("lost");
    _enter(JOINING);
}

void Hotspot::_on_not_joined(const String &reason) {
    if (_joins_network()) _fail(reason);
}

void Hotspot::_fail(const String &reason) {
    why = text_of_reason(reason);
    tell("failed " + reason);
    _enter(state == HOSTING || state == JOINED ? state : IDLE);
}

// ---- The code

static String escaped(String text) {
    for (const String special : {"\\", ";", ",", ":", "\""}) text = text.replace(special, "\\" + special);
    return text;
}

String Hotspot::code() const { return vformat("%sT:%s;S:%s;P:%s;;", CODE_PREFIX, type, escaped(ssid), escaped(pass)); }

// Reads texts like KEY:value;KEY:value; where a backslash escapes the next character.
static Dictionary fields_of(const String &text) {
    Dictionary fields;
    String key, value;
    bool in_value = false;
    for (int64_t i = 0; i < text.length(); i++) {
        if (text[i] == '\\' && i + 1 < text.length()) {
            value += text[++i];
        } else if (text[i] == ';') {
            if (std::exchange(in_value, false)) fields[std::exchange(key, "").to_upper()] = std::exchange(value, "");
        } else if (text[i] == ':' && !in_value) {
            in_value = true;
        } else {
            (in_value ? value : key) += text[i];
        }
    }
    if (in_value && !key.is_empty()) fields[key.to_upper()] = value;
    return fields;
}

Dictionary Hotspot::parse(const String &text) {
    const String code = text.strip_edges(), prefix = CODE_PREFIX;
    if (!code.to_upper().begins_with(prefix)) return Dictionary();
    Dictionary fields = fields_of(code.substr(prefix.length()));
    if (String(fields.get("S", "")).is_empty()) return Dictionary();
    if (String(fields.get("T", "")).to_lower() == "nopass") fields["P"] = "";
    return fields;
}

Ref<ImageTexture> Hotspot::qr_texture(const String &rows) {
    const PackedStringArray lines = rows.split("\n", false);
    if (lines.is_empty()) return Ref<ImageTexture>();
    const int64_t width = lines[0].length();
    const Ref<Image> image = Image::create(width, lines.size(), false, Image::FORMAT_L8);
    image->fill(Color(1, 1, 1));
    for (int64_t y = 0; y < lines.size(); y++)
        for (int64_t x = 0; x < std::min(width, lines[y].length()); x++)
            if (lines[y][x] == '1') image->set_pixel(x, y, Color(0, 0, 0));
    return ImageTexture::create_from_image(image);
}
