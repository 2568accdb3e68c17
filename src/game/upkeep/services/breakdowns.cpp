#include "src/game/attended.h"
#include "src/game/callable_helpers.h"
#include "src/game/conveyor.h"
#include "src/game/farm_data.h"
#include "src/game/gifts.h"
#include "src/game/hud.h"
#include "src/game/machine.h"
#include "src/game/posing.h"
#include "src/game/producer.h"
#include "src/game/service_models.h"
#include "src/game/services.h"
#include "src/game/sfx.h"
#include "src/game/sky.h"
#include "src/game/tips.h"
#include "src/game/world.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

constexpr float RETRY_S = 60; // time until the next try if nothing could break
constexpr float WINTER_WEAR = 1.6f;
constexpr double MENDS_ITSELF_S = 180;
// Until the player has played this long and bought this many areas, nothing breaks unless they have the shop that
// repairs it.
constexpr double SPARED_AT_FIRST_S = 1200;
constexpr int SPARED_BELOW_AREAS = 2;
constexpr float MED_CARD_EVERY_S = 0.2f, LIGHTS_EVERY_S = 0.25f, LAMPS_EVERY_S = 2;

// clang-format off
static constexpr struct News {
    const char *trade, *sent, *nobody, *tip, *tip_nobody;
} NEWS[] = {
    {"carpenter", "BROKEN BOARDS! CARPENTER ON THE WAY",           "BROKEN BOARDS! BUILD A CARPENTER IN SERVICES",                "breakdown", "services"},
    {"electric",  "POWER CUT! ELECTRICIAN ON THE WAY",             "POWER CUT! BUILD AN ELECTRICIAN IN SERVICES",                 "breakdown", "services"},
    {"vet",       "SICK ANIMALS! VET ON THE WAY",                  "SICK ANIMALS! BUILD A VET CLINIC IN SERVICES",                nullptr,     nullptr},
    {"plumber",   "A PIPE IS LEAKING! PLUMBER ON THE WAY",         "A PIPE IS LEAKING! BUILD A PLUMBER IN SERVICES",              "homes_fix", nullptr},
    {"appliance", "THE TV AND FRIDGE BROKE! REPAIRMAN ON THE WAY", "THE TV AND FRIDGE BROKE! BUILD APPLIANCE REPAIR IN SERVICES", "homes_fix", nullptr},
};
// clang-format on

static int64_t uptime_s() { return int64_t(Time::get_singleton()->get_ticks_msec() / 1000); }

// Counts down, and returns true once per period.
static bool due(float &left_s, float dt, float period_s) {
    if ((left_s -= dt) > 0) return false;
    left_s = period_s;
    return true;
}

void FarmServices::_ready() { Mowstead::slow_add(this); }

void FarmServices::_process(double delta) {
    if (!world || world->visiting) return;
    const float dt = float(delta);
    const float real_dt = dt / std::max(float(Engine::get_singleton()->get_time_scale()), 0.01f);
    sick_gap = std::max(0.0f, sick_gap - dt);
    const float wear = real_dt * (world->sky->winter() ? WINTER_WEAR : 1);
    if (is_attended() && due(t_next, wear, BREAKDOWN_EVERY_S) && !breakdown("", V3_INF)) t_next = RETRY_S;
    if (!jobs.is_empty()) _tend_jobs(dt, real_dt);
    if (due(med_t, real_dt, MED_CARD_EVERY_S)) _update_med_card();
    if (due(light_t, dt, LIGHTS_EVERY_S)) _place_lights();
    if (due(lamp_t, dt, LAMPS_EVERY_S)) {
        _scan_lamps();
        _night_glow();
    }
}

// ---- where things are on a broken building

namespace {
struct Site {
    Vector3 marker, tradesman;
};
} // namespace

static Site site_of(Node3D *node) {
    if (node->has_method("svc_anchor")) return {node->call("svc_anchor"), node->call("svc_spot")};
    if (const Conveyor *belt = Object::cast_to<Conveyor>(node)) {
        const Vector3 middle = belt->points[belt->points.size() / 2];
        return {middle + Vector3(0, 1.6f, 0), middle + Vector3(0.6f, 0, 0.6f)};
    }
    if (const RoadLights *lights = Object::cast_to<RoadLights>(node)) {
        const Vector3 post = lights->east_post->get_global_position();
        return {post + Vector3(0, 3, 0), post + Vector3(0.7f, 0, -0.5f)};
    }
    const Vector3 p = node->get_global_position();
    if (Object::cast_to<Producer>(node)) return {p + Vector3(0, 4.4f, -1), p + Vector3(1.7f, 0, 2.1f)};
    // The marker is in front of a mill's sails, and the tradesman stands clear of the eaves.
    return {p + Vector3(0, 5.4f, 1), p + Vector3(1, 0, 2.05f)};
}

Vector3 FarmServices::_anchor(Node3D *node) { return site_of(node).marker; }
Vector3 FarmServices::work_spot(Node3D *node) { return site_of(node).tradesman; }

// Where to show the damage, relative to the node. V3_INF: nowhere, as for belts and lamps.
static Vector3 damage_place(Node3D *node, const String &trade) {
    if (node->has_method("svc_damage_pos")) return node->call("svc_damage_pos", trade);
    if (Object::cast_to<Producer>(node)) return Vector3(0, 0, -1.3f);
    return Object::cast_to<Machine>(node) ? Vector3(0, 0, 1.2f) : V3_INF;
}

// ---- what breaks

// Things that this trade repairs don't break until the player has its shop, or is far enough into the game and could
// afford it.
bool FarmServices::can_break(const String &trade) const {
    if (trade == "vet" && !has_pharmacy()) return false;
    if ((trade == "plumber" || trade == "appliance") && !world->stations.has("worker_homes")) return false;
    if (has_shop(trade)) return true;
    const Dictionary &open = world->open_regions;
    const int64_t bought_areas = open.size() - open.has("eggs") - open.has("service");
    const Array costs = FarmData::node("svc_" + trade + "_1").get("costs", Array::make(0));
    return world->gifts->clock >= SPARED_AT_FIRST_S && bought_areas >= SPARED_BELOW_AREAS &&
           world->money >= int64_t(costs[0]);
}

static bool breaks_for(Node *node, const String &trade, bool winter) {
    if (node->has_method("svc_trades")) return Array(node->call("svc_trades")).has(trade);
    if (const Producer *yard = Object::cast_to<Producer>(node)) {
        if (trade == "electric") return winter && FarmServices::HEATED().has(yard->kind);
        return trade == "carpenter" || (trade == "vet" && FarmServices::VET_PRODUCTS().has(yard->kind));
    }
    if (Object::cast_to<Machine>(node)) return trade == "carpenter" || trade == "electric";
    return trade == "electric" && (Object::cast_to<Conveyor>(node) || Object::cast_to<RoadLights>(node));
}

Array FarmServices::_targets(const String &trade) const {
    Array found;
    for (int i = 0; i < world->get_child_count(); i++) {
        Node *child = world->get_child(i);
        if (child->get_process_mode() == PROCESS_MODE_DISABLED || jobs.has(child)) continue;
        if (breaks_for(child, trade, world->sky->winter())) found.append(child);
    }
    return found;
}

static Node3D *nearest_of(const Array &targets, const Vector3 &point) {
    Node3D *nearest = nullptr;
    float least = INFINITY;
    for (const Variant &entry : targets) {
        Node3D *target = Object::cast_to<Node3D>(entry);
        const float distance = point.distance_to(FarmServices::_anchor(target));
        if (nearest && distance >= least) continue;
        nearest = target;
        least = distance;
    }
    return nearest;
}

bool FarmServices::breakdown(const String &trade, const Vector3 &near) {
    Array trades = TRADES().duplicate();
    trades.shuffle();
    for (const String candidate : trades) {
        if (trade.is_empty() ? !can_break(candidate) : candidate != trade) continue;
        const Array targets = _targets(candidate);
        if (targets.is_empty()) continue;
        _break(is_set(near) ? nearest_of(targets, near) : Object::cast_to<Node3D>(targets.pick_random()), candidate);
        return true;
    }
    return false;
}

void FarmServices::_break(Node3D *node, const String &trade, const String &cause) {
    if (node->has_method("set_broken"))
        node->call("set_broken", trade, true);
    else
        node->set_process_mode(PROCESS_MODE_DISABLED);
    // Hides the list of missing goods: they wouldn't restart a broken machine.
    if (Machine *machine = Object::cast_to<Machine>(node)) machine->clear_need();
    if (trade == "electric") _lamp_power(node, false);
    UtilityFunctions::print("SOWBROOK svc break ", trade, " ", node->get_name(), " t=", uptime_s());

    Node3D *marker = ServiceModels::alert(trade);
    marker->set_position(_anchor(node));
    marker->set_meta("y0", marker->get_position().y);
    world->add_child(marker);
    const Vector3 place = damage_place(node, trade);
    Node3D *damage = is_set(place) ? ServiceModels::damage(trade) : memnew(Node3D);
    if (is_set(place)) damage->set_position(place);
    node->add_child(damage);

    Dictionary job =
        D({{"trade", trade}, {"worker", Variant()}, {"left", MENDS_ITSELF_S}, {"alert", marker}, {"damage", damage}});
    jobs[node] = job;
    const Producer *yard = Object::cast_to<Producer>(node);
    if (yard && trade == "vet") job["med"] = _prescription(*yard, cause);
    if (!_send_tradesman(node, job)) _show_med(node); // no vet will come to tell the player about the medicine
    _announce(node, job);
}

void FarmServices::_announce(Node3D *node, const Dictionary &job) {
    const String trade = job["trade"];
    const bool sent = vcast<ServiceWorker>(job["worker"]);
    const News &news = NEWS[TRADES().find(trade)];
    if (trade == "electric" && Object::cast_to<Producer>(node))
        world->hud->toast("THE HEATER BROKE! THE ANIMALS ARE COLD", Hud::TOAST_REFUSAL);
    else if (job.has("med"))
        world->hud->toast(String(Dictionary(job["med"])["cause"]) + "!", Hud::TOAST_WARNING);
    else
        world->hud->toast(sent ? news.sent : news.nobody, Hud::TOAST_WARNING);
    if (news.tip) world->tips->show(news.tip);
    if (news.tip_nobody && !sent) world->tips->show(news.tip_nobody);
    Sfx::inst->play("alert_soft");
}

// ---- mending

bool FarmServices::_send_tradesman(Node3D *node, Dictionary job) {
    ServiceWorker *tradesman = _free_worker(job["trade"], _anchor(node));
    if (!tradesman) return false;
    job["worker"] = tradesman;
    tradesman->go_fix(node, fix_time(tradesman->shop_id));
    return true;
}

void FarmServices::_tend_jobs(float dt, float real_dt) {
    const float bob = 0.15f * float(std::sin(posing::clock_s() / 0.3));
    for (const Variant &key : jobs.keys()) {
        Node3D *node = vcast<Node3D>(key);
        if (!node) {
            _close_job(key);
            continue;
        }
        Dictionary job = jobs[key];
        Node3D *marker = vcast<Node3D>(job["alert"]);
        posing::ease_height(marker, float(marker->get_meta("y0")) + bob);
        if (waiting_med(node)) {
            _await_medicine(node, real_dt);
        } else if (!vcast<ServiceWorker>(job["worker"]) && !_send_tradesman(node, job)) {
            job["left"] = double(job["left"]) - dt;
            if (double(job["left"]) <= 0) repaired(node);
        }
    }
}

// Removes the job from the list, and its models from the farm.
Dictionary FarmServices::_close_job(const Variant &node) {
    const Dictionary job = jobs[node];
    jobs.erase(node);
    for (const char *model : {"alert", "damage"})
        if (Node *shown = vcast<Node>(job[model])) shown->queue_free();
    return job;
}

void FarmServices::_restart(Node3D *node, const String &trade) {
    if (node->has_method("set_broken"))
        node->call("set_broken", trade, false);
    else if (!world->keep_frozen(node))
        node->set_process_mode(PROCESS_MODE_INHERIT);
}

void FarmServices::repaired(Node3D *node) {
    if (!jobs.has(node)) return;
    const Dictionary job = _close_job(node);
    _restart(node, job["trade"]);
    _lamp_power(node, true);

    ServiceWorker *tradesman = vcast<ServiceWorker>(job["worker"]);
    UtilityFunctions::print("SOWBROOK svc fixed ", job["trade"], " ", node->get_name(), " t=", uptime_s(),
                            " by=", tradesman ? tradesman->shop_id : String("-"));
    if (tradesman) {
        xp[tradesman->shop_id] = int(xp.get(tradesman->shop_id, 0)) + 1;
        tradesman->refresh_badge();
    }
    world->hud->toast("FIXED!", Hud::TOAST_SUCCESS);
    Sfx::inst->play("jingle_tut");
}
