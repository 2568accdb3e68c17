#include "src/game/reports.h"

#include "src/game/callable_helpers.h"
#include "src/game/clocks.h"
#include "src/game/dev/switch_table.h"
#include "src/game/farm_data.h"
#include "src/game/net.h"
#include "src/game/record.h"
#include "src/game/save.h"
#include "src/game/trade_home.h"
#include "src/game/web/service_request.h"
#include "src/game/web_service.h"
#include "src/game/world.h"

#include <godot_cpp/classes/crypto.hpp>
#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

static constexpr double PING_EVERY_S = 20, PING_AFTER_FAILURE_S = 60, SCAN_EVERY_S = 30, UPLOAD_EVERY_S = 300;
static constexpr double PING_PATIENCE_S = 6, REPORT_PATIENCE_S = 8;
static constexpr double GUEST_STAYS_S = 45;
static constexpr int MOST_GUESTS = 8;
static constexpr int SHORTEST_ID = 16, LONGEST_TEXT = 64; // characters

Reports *Reports::inst = nullptr;

Reports::Reports() { inst = this; }
Reports::~Reports() {
    if (inst == this) inst = nullptr;
}

static String device_id() {
    const String path = Reports::DIR().path_join("device.txt");
    const String kept = FileAccess::get_file_as_string(path).strip_edges();
    if (kept.length() >= SHORTEST_ID) return kept;
    Ref<Crypto> crypto;
    crypto.instantiate();
    const String id = crypto->generate_random_bytes(12).hex_encode();
    if (const Ref<FileAccess> file = FileAccess::open(path, FileAccess::WRITE); file.is_valid()) file->store_string(id);
    return id;
}

void Reports::_ready() {
    set_process_mode(PROCESS_MODE_ALWAYS);
    DirAccess::make_dir_recursive_absolute(DIR());
    _read_switches();
    device = device_id();
    ping_req = add_request(this, PING_PATIENCE_S, [this](const ServiceReply &reply) { _on_ping(reply); });
    report_req = add_request(this, REPORT_PATIENCE_S, [this](const ServiceReply &reply) { _on_upload(reply); });
    _catch_up();
}

void Reports::_read_switches() {
    const String own_url = switch_value("--reporturl="), own_ping_url = switch_value("--pingurl=");
    const bool sends_now = switched_on("--reportnow"), makes_one = switched_on("--reporttest");
    url = own_url.is_empty() ? URL() : own_url;
    ping_url = own_ping_url.is_empty() ? web_address("/api/ping") : own_ping_url;
    if (!own_ping_url.is_empty()) ping_wait = 1;
    if (sends_now) upload_wait = 3;
    if (makes_one) after(this, 2, [] { UtilityFunctions::push_error("REPORT TEST: this is a test error"); });
    const bool is_wanted = sends_now || makes_one || !own_url.is_empty();
    if (!Save::all_args().is_empty() && !is_wanted) upload_wait = INFINITY; // a developer's run: its errors aren't sent
}

static bool runs_out(double &wait_s, double delta, double again_s) {
    wait_s -= delta;
    if (wait_s > 0) return false;
    wait_s = again_s;
    return true;
}

void Reports::_process(double delta) {
    if (runs_out(ping_wait, delta, PING_EVERY_S)) _ping();
    if (runs_out(scan_wait, delta, SCAN_EVERY_S)) _scan_live();
    if (runs_out(upload_wait, delta, UPLOAD_EVERY_S)) _upload();
}

void Reports::_notification(int what) {
    if (what == NOTIFICATION_APPLICATION_PAUSED || what == NOTIFICATION_WM_CLOSE_REQUEST) _scan_live();
}

// ---- What is sent

static Dictionary farm_figures(const Dictionary &farm, const World *live) {
    int64_t levels = 0;
    for (const Variant &level : record::counts(farm, "levels").values()) levels += int64_t(level);
    Dictionary figures;
    figures["lv"] = live ? live->farmer_level() : FarmData::farmer_level(int(MIN(levels, int64_t(record::MOST_COUNT))));
    figures["pct"] = live ? live->farm_pct() : int(std::lround(Save::built(farm) * 100));
    figures["money"] = live ? live->money : record::whole(farm, "money");
    return figures;
}

static Dictionary game_summary() {
    const Save *save = Save::inst;
    if (!save) return Dictionary();
    const World *live = save->visiting ? nullptr : TradeHome::live();
    const Dictionary own = save->own_farm();
    Dictionary game = farm_figures(own, live);

    Array farms;
    for (const Dictionary slot : save->farms) {
        Dictionary farm =
            farms.size() == save->active ? game.duplicate() : farm_figures(record::dictionary(slot, "farm"), nullptr);
        farm["n"] = record::text(slot, "name");
        farms.push_back(farm);
    }
    game["farms"] = farms;
    game["active"] = save->active;
    game["gold"] = live ? live->gold_eggs : record::count(own, "gold_eggs");

    static constexpr std::pair<const char *, const char *> COUNTERS[] = {
        {"earned", "earn"}, {"sold", "sell"}, {"orders", "order"}, {"upgrades", "upgrade"}, {"lands", "regions"}};
    const Dictionary counters = record::dictionary(record::dictionary(own, "ach"), "c");
    for (const auto &[key, counter] : COUNTERS) game[key] = record::whole(counters, counter);
    game["workers"] = record::dictionary(own, "staff").size();
    game["trucks"] = record::whole(own, "trucks");
    game["pets"] = record::array(own, "pets").size();
    game["decor"] = record::array(own, "decor").size();
    game["streak"] = record::whole(record::dictionary(own, "daily"), "streak");
    game["loan"] = record::whole(record::dictionary(record::dictionary(own, "bank"), "loan"), "principal");
    game["outfit"] = record::text(own, "outfit");
    return game;
}

Dictionary Reports::presence() const {
    Dictionary told = about_device(device);
    told["name"] = Save::inst ? Save::inst->name : String();
    told["version"] = game_version();
    told["state"] = Net::inst && Net::inst->online() ? "friends" : TradeHome::live() ? "farm" : "menu";
    told["game"] = game_summary();
    return told;
}

// ---- Guests

using Keys = std::initializer_list<const char *>;

static Dictionary only(const Dictionary &from, Keys texts, Keys numbers) {
    Dictionary kept;
    for (const char *key : texts) kept[key] = record::text(from, key).left(LONGEST_TEXT);
    for (const char *key : numbers) kept[key] = record::whole(from, key);
    return kept;
}

// Keeps only the keys of presence(), since the host forwards all of this to the service.
static Dictionary sound_presence(const Dictionary &sent) {
    const Dictionary sent_game = record::dictionary(sent, "game");
    Dictionary game = only(sent_game, {"outfit"},
                           {"active", "lv", "pct", "money", "gold", "earned", "sold", "orders", "upgrades", "lands",
                            "workers", "trucks", "pets", "decor", "streak", "loan"});
    Array farms;
    for (const Dictionary farm : record::dictionaries(sent_game, "farms").slice(0, Save::MAX_FARMS))
        farms.push_back(only(farm, {"n"}, {"lv", "pct", "money"}));
    game["farms"] = farms;
    Dictionary kept = only(sent, {"device", "name", "version", "os", "model", "locale", "state"}, {});
    kept["game"] = game;
    return kept;
}

void Reports::guest_ping(int peer, const Dictionary &sent) {
    const String id = record::text(sent, "device");
    if (id.length() < SHORTEST_ID || id.length() > LONGEST_TEXT || id == device) return;
    for (const Variant &sender : guests.keys()) // the same guest may have returned with a new peer id
        if (String(Dictionary(guests[sender])["device"]) == id) guests.erase(sender);
    Dictionary guest = sound_presence(sent);
    guest["seen"] = clocks::date_s();
    guests[peer] = guest;
}

void Net::_got_presence(int peer, const Dictionary &message) {
    if (Reports::inst) Reports::inst->guest_ping(peer, message);
}

// ---- The ping

void Reports::_ping() {
    const double now = clocks::date_s();
    for (const Variant &sender : guests.keys())
        if (now - double(Dictionary(guests[sender])["seen"]) > GUEST_STAYS_S) guests.erase(sender);
    if (ping_url.is_empty() || !is_idle(ping_req)) return;

    Dictionary body = presence();
    body["rtt"] = rtt;
    body["guests"] = guests.values().slice(0, MOST_GUESTS);
    ping_at = Time::get_singleton()->get_ticks_msec();
    if (!post(ping_req, ping_url, body)) ping_wait = PING_AFTER_FAILURE_S;
}

void Reports::_on_ping(const ServiceReply &reply) {
    rtt = reply.ok() ? int(Time::get_singleton()->get_ticks_msec() - ping_at) : 0;
    if (reply.ok()) {
        if (record::number(reply.object(), "inbox") > 0) inbox_due = true;
        return;
    }
    ping_wait = PING_AFTER_FAILURE_S;
    if (Net::inst && Net::inst->online() && !Net::inst->is_host()) Net::inst->_send(Net::HOST, "pres", presence());
}
