#include "src/farm_hauler.h"

#include <godot_cpp/classes/time.hpp>

#include <algorithm>

namespace {

constexpr float HANDLE_S = 0.1f; // time to load or unload one good
constexpr float DROP_FLIGHT_S = 0.25f;
constexpr float REST_S = 1;                  // break when there is no job
constexpr float TRY_ELSEWHERE_S = 2.5f;      // wait at a full target before trying another one
constexpr float TAKE_BACK_S = 10;            // wait at full targets before taking the goods back
constexpr float GOODS_WORTH_A_METRE = 0.15f; // each metre of the way counts like this many goods fewer at the source
constexpr int PLENTY = 20, PLENTY_OF_ANIMALS = 6; // a source with this many goods has enough for everybody
constexpr int FEED_RESERVE = 20;                  // goods that stay at their source while a trough is short
constexpr float ON_ROAD_M = 0.5f, STRAIGHT_ACROSS_M = 1;
constexpr float HEARD_M = 20; // a hauler can be heard up to this far outside the view

constexpr int MOST_HENS_AHEAD = 20;        // how far the plant's count of hens may be ahead of the stall's
constexpr uint64_t STALL_WAITS_MS = 90000; // the stall keeps its turn this long after its hauler last asked for hens

float g_road_z = 0;
// Hens are shared between the stall that sells them and the plant that cuts them.
int hens_to_stall = 0;
int hens_to_plant = 0;
uint64_t hen_stall_seen = 0; // when the stall's hauler last asked for hens, in ms; 0: never

// Which station turns a good into a more valuable one.
struct Processing {
    const char *kind, *station;
};
constexpr Processing PROCESSING[] = {
    {"bean", "coffee_grinder"}, {"coffee", "ahwa"},  {"wheat", "flour_mill"},
    {"sunflower", "oil_press"}, {"calf", "butcher"}, {"hen", "poultry_plant"},
};

// In the farm's first frame every hauler calls these two functions for every zone, so their strings are created only
// once.
bool processes(const String &station) {
    static const std::vector<String> stations = [] {
        std::vector<String> names;
        for (const Processing &row : PROCESSING) names.push_back(row.station);
        return names;
    }();
    return std::ranges::find(stations, station) != stations.end();
}

bool is_trough(const ZoneCore *zone) {
    static const String ending = "_feed";
    return zone->group.ends_with(ending);
}

bool is_feed(const String &kind) { return kind == "corn" || kind == "hay"; }

// Notes when the stall wants hens. Returns whether the plant's hauler must leave the few hens there to the stall.
bool is_stalls_turn(const String &asking_group, int hens_there) {
    const uint64_t now = Time::get_singleton()->get_ticks_msec();
    if (asking_group == "stall_hen") {
        hen_stall_seen = now;
        hens_to_plant = std::min(hens_to_plant, hens_to_stall + MOST_HENS_AHEAD);
    }
    return asking_group == "poultry_plant" && hen_stall_seen != 0 && now - hen_stall_seen < STALL_WAITS_MS &&
           hens_to_plant > hens_to_stall && hens_there < PLENTY;
}

void count_hen(const String &to_group) {
    if (to_group == "stall_hen") hens_to_stall++;
    if (to_group == "poultry_plant") hens_to_plant++;
}

} // namespace

void HaulerBrain::_bind_methods() {
    ClassDB::bind_method(D_METHOD("can_break"), &HaulerBrain::can_break);
    ClassDB::bind_method(D_METHOD("quiet"), &HaulerBrain::quiet);
    ClassDB::bind_static_method("HaulerBrain", D_METHOD("set_road_z", "z"), &HaulerBrain::set_road_z);
    BIND_FIELD(HaulerBrain, Variant::ARRAY, zones);
    BIND_FIELD(HaulerBrain, Variant::ARRAY, kinds);
    BIND_FIELD(HaulerBrain, Variant::STRING, dst_group);
    BIND_FIELD(HaulerBrain, Variant::INT, state);
    ClassDB::bind_method(D_METHOD("set_trough_half", "v"), &HaulerBrain::set_trough_half);
    ClassDB::bind_method(D_METHOD("get_trough_half"), &HaulerBrain::get_trough_half);
    ClassDB::bind_method(D_METHOD("set_sfx", "v"), &HaulerBrain::set_sfx);
    ClassDB::bind_method(D_METHOD("get_sfx"), &HaulerBrain::get_sfx);
}

HaulerBrain::~HaulerBrain() { release(); }

void HaulerBrain::set_road_z(float z) { g_road_z = z; }

void HaulerBrain::set_zones(const Array &v) {
    zones = v;
    seen_count = -1;
}

void HaulerBrain::set_dst_group(const String &v) {
    dst_group = v;
    dst_names.clear();
    for (const String &name : dst_group.split("|")) dst_names.push_back(name);
    seen_count = -1;
}

// ---- which zones matter

bool HaulerBrain::serves(const ZoneCore *zone) const {
    static const String all_troughs = "@feed";
    if (dst_group == all_troughs) return is_trough(zone);
    for (const String &name : dst_names)
        if (zone->group == name || (!zone->alias.is_empty() && zone->alias == name)) return true;
    return false;
}

// Reads only the new zones: a farm never removes any, and adds them at the end of the list.
void HaulerBrain::refresh() {
    static const String take = "take";
    if (zones.size() == seen_count) return;
    if (seen_count < 0 || seen_count > zones.size()) {
        for (std::vector<ZoneCore *> *list : {&serving, &sources, &troughs, &processors}) list->clear();
        seen_count = 0;
    }
    while (seen_count < zones.size()) {
        ZoneCore *zone = Object::cast_to<ZoneCore>(zones[seen_count++]);
        if (!zone) continue;
        if (serves(zone)) serving.push_back(zone);
        if (zone->mode == take) sources.push_back(zone);
        if (is_trough(zone)) troughs.push_back(zone);
        if (processes(zone->group) || (processes(zone->alias) && zone->alias != "ahwa")) processors.push_back(zone);
    }
}

bool HaulerBrain::trough_short(const String &kind) const {
    for (const ZoneCore *trough : troughs)
        if (trough->active && trough->room(kind) > trough_half) return true;
    return false;
}

bool HaulerBrain::feed_short(const String &kind) {
    refresh();
    return trough_short(kind);
}

// How many goods of this kind have to stay at their source, as feed for the animals.
int HaulerBrain::keep_back(const String &kind) const {
    return dst_group != "@feed" && is_feed(kind) && trough_short(kind) ? FEED_RESERVE : 0;
}

bool HaulerBrain::first_short(const String &kind) {
    const char *station = nullptr;
    for (const Processing &row : PROCESSING)
        if (kind == row.kind) station = row.station;
    if (!station || dst_group == station) return false;
    for (const ZoneCore *zone : processors)
        if ((zone->group == station || zone->alias == station) && zone->active && zone->room(kind) > 0) return true;
    return false;
}

Ref<ZoneCore> HaulerBrain::find_src(const String &wanted, const Vector3 &to) {
    Vector3 p = owner->get_position();
    ZoneCore *best = nullptr;
    float best_score = -INFINITY;
    for (ZoneCore *zone : sources) {
        if (!zone->active || zone->makes != wanted || !zone->pile) continue;
        int there = zone->pile->count_kind(wanted) - zone->booked(wanted, this);
        if (there <= 0) continue;
        float score = float(there) - GOODS_WORTH_A_METRE * (zone->pos.distance_to(p) + to.distance_to(zone->pos));
        if (score <= best_score) continue;
        best = zone;
        best_score = score;
    }
    return Ref<ZoneCore>(best);
}

Ref<ZoneCore> HaulerBrain::find_dst(bool carrying) {
    refresh();
    ZoneCore *best = nullptr;
    int most = 0;
    for (ZoneCore *zone : serving) {
        for (const Variant &entry : kinds) {
            String kind_name = entry;
            if (carrying && !owner->stack_core->has_kind(kind_name)) continue;
            int room = zone->room(kind_name);
            if (room <= most) continue;
            best = zone;
            most = room;
        }
    }
    return Ref<ZoneCore>(best);
}

// ---- the job

// Walks straight to the road, along it, then straight to the target.
void HaulerBrain::go(Vector3 to) {
    // `aside.z` is an offset toward the road, since there may be a counter on the far side of the zone.
    to += Vector3(aside.x, 0, to.z > g_road_z ? -aside.z : aside.z);
    Vector3 p = owner->get_position();
    if (std::fabs(p.z - g_road_z) < ON_ROAD_M || std::fabs(p.x - to.x) < STRAIGHT_ACROSS_M)
        owner->walk_to({to});
    else
        owner->walk_to({Vector3(p.x, 0, g_road_z), Vector3(to.x, 0, g_road_z), to});
}

void HaulerBrain::release() {
    if (src.is_valid()) src->unbook(this);
    if (dst.is_valid()) dst->unbook(this);
}

void HaulerBrain::rest() {
    release();
    state = REST;
    timer = -REST_S;
}

// Takes a job for an available good, preferring the target with the most room.
void HaulerBrain::pick() {
    struct Option {
        int room;
        ZoneCore *zone;
        String kind;
    };
    refresh();
    std::vector<Option> options;
    for (ZoneCore *zone : serving) {
        if (!zone->active) continue;
        for (const Variant &entry : kinds) {
            String kind_name = entry;
            int room = zone->room(kind_name) - zone->booked(kind_name, this);
            if (room > 0) options.push_back({room, zone, kind_name});
        }
    }
    std::stable_sort(options.begin(), options.end(), [](const Option &a, const Option &b) { return a.room > b.room; });

    for (const Option &option : options)
        if (take_job(option.zone, option.kind, option.room)) return;
    rest();
}

// Books the goods at the source and the room for them at the target, then sets out. Refuses if the goods are scarce and
// others have priority: the animals, or the processing.
bool HaulerBrain::take_job(ZoneCore *to, const String &good, int room) {
    const Ref<ZoneCore> from = find_src(good, to->pos);
    const int lying = from.is_valid() ? from->pile->count_kind(good) : 0;
    const int there = from.is_valid() ? lying - from->booked(good, this) : 0;
    const bool plenty = there >= (good == "calf" || good == "hen" ? PLENTY_OF_ANIMALS : PLENTY);
    const int reserve = keep_back(good);
    if (reserve > 0 && !plenty) return false;
    if (good == "hen" && is_stalls_turn(dst_group, lying)) return false;
    if (!plenty) {
        const bool stall_is_behind = good == "hen" && dst_group == "stall_hen" && hens_to_stall <= hens_to_plant;
        if (from.is_null() || (!stall_is_behind && first_short(good))) return false;
    }

    int n = std::min(owner->stack_core->capacity, room);
    if (reserve > 0) n = std::min(n, there - reserve);
    if (n < 1) return false;
    src = from;
    dst = Ref<ZoneCore>(to);
    kind = good;
    src->book(this, good, n);
    dst->book(this, good, n);
    state = TO_SOURCE;
    go(src->pos);
    return true;
}

void HaulerBrain::load_one() {
    StackCore *stack = owner->stack_core;
    int space = dst->room(kind) - (dst->booked(kind, this) + stack->count_kind(kind));
    int there = src->active ? src->pile->count_kind(kind) - src->booked(kind, this) : 0;
    if (space >= 1 && !stack->is_full() && there > keep_back(kind)) {
        if (ItemCore *it = src->pile->take(kind)) {
            stack->add(it);
            sound("worker_pick");
            return;
        }
    }
    if (stack->count() == 0) {
        rest();
        return;
    }
    src->unbook(this);
    state = TO_TARGET;
    go(dst->pos);
}

void HaulerBrain::finish_job() {
    static const StringName work_done("work_done");
    dst->unbook(this);
    state = CHOOSE;
    int n = delivered;
    delivered = 0;
    owner->call(work_done, n);
}

void HaulerBrain::unload_one() {
    StackCore *stack = owner->stack_core;
    for (const Variant &entry : kinds) {
        String good = entry;
        if (!stack->has_kind(good) || dst->room(good) <= 0) continue;
        dst->pile->add(stack->take(good), DROP_FLIGHT_S);
        delivered++;
        if (good == "hen") count_hen(dst_group);
        sound("worker_drop");
        if (stack->count() == 0) finish_job();
        return;
    }
    if (stack->count() == 0)
        finish_job();
    else
        wait_for_room();
}

void HaulerBrain::wait_for_room() {
    wait_t += HANDLE_S;
    stuck_t += HANDLE_S;
    if (stuck_t >= TAKE_BACK_S) { // no target has room: back to the source, even if that is closed by now
        dst->unbook(this);
        state = RETURN;
        timer = 0;
        go(src->pos);
    } else if (wait_t > TRY_ELSEWHERE_S) {
        wait_t = 0;
        Ref<ZoneCore> other = find_dst(true);
        if (other.is_null() || other == dst) return;
        dst->unbook(this);
        dst = other;
        state = TO_TARGET;
        go(dst->pos);
    }
}

void HaulerBrain::return_one() {
    ItemCore *it = owner->stack_core->take();
    if (!it) return rest();
    src->pile->add(it, DROP_FLIGHT_S);
    sound("worker_drop");
}

void HaulerBrain::step(float dt) {
    dt = owner->lod(dt);
    if (dt == 0 || owner->rest_step(dt)) return;

    auto good_by_good = [&](int while_state, void (HaulerBrain::*action)()) {
        timer += dt;
        while (timer >= HANDLE_S && state == while_state) {
            timer -= HANDLE_S;
            (this->*action)();
        }
    };
    switch (state) {
    case CHOOSE: pick(); break;
    case TO_SOURCE:
        if (owner->arrived()) {
            state = LOAD;
            timer = 0;
        }
        break;
    case LOAD: good_by_good(LOAD, &HaulerBrain::load_one); break;
    case TO_TARGET:
        if (owner->arrived()) {
            state = UNLOAD;
            wait_t = 0;
            stuck_t = 0;
        }
        break;
    case UNLOAD: good_by_good(UNLOAD, &HaulerBrain::unload_one); break;
    case REST:
        timer += dt;
        if (timer >= 0) pick(); // without a job, this goes on as rest
        break;
    case RETURN:
        if (owner->arrived()) good_by_good(RETURN, &HaulerBrain::return_one);
        break;
    }
    if (owner->core_step(dt)) owner->core_animate(dt, false);
}

// ---- questions from the schedule

bool HaulerBrain::on_call() {
    if (dst_group != "@feed") return false;
    refresh();
    for (const Variant &entry : kinds)
        if (trough_short(entry)) return true;
    return false;
}

bool HaulerBrain::can_break() const { return (state == CHOOSE || state == REST) && owner->stack_core->count() == 0; }

bool HaulerBrain::quiet() const { return state == REST && owner->stack_core->count() == 0; }

void HaulerBrain::sound(const char *name) {
    static const StringName play_at("play_at");
    Vector3 p = owner->get_global_position();
    if (sfx && Mowstead::seen(p, HEARD_M)) sfx->call(play_at, name, p, owner->get_instance_id());
}
