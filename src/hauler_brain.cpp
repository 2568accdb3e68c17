#include "src/farm_hauler.h"

#include <godot_cpp/classes/time.hpp>

#include <algorithm>

namespace {

float g_road_z = 0;
// Hens are shared between the stall that sells them and the plant that cuts them.
int hens_to_stall = 0;
int hens_to_plant = 0;
uint64_t hen_stall_seen = 0; // ms; 0: no hauler serves the stall

// Which station turns a good into something better.
struct Processing {
    const char *kind, *station;
};
constexpr Processing PROCESSING[] = {
    {"bean", "coffee_grinder"}, {"coffee", "ahwa"},  {"wheat", "flour_mill"},
    {"sunflower", "oil_press"}, {"calf", "butcher"}, {"hen", "poultry_plant"},
};

bool processes(const String &station) {
    for (const Processing &row : PROCESSING)
        if (station == row.station) return true;
    return false;
}

bool is_feed(const String &kind) { return kind == "corn" || kind == "hay"; }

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
    seen_count = -1;
}

// ---- which zones matter

bool HaulerBrain::serves(const ZoneCore *zone) const {
    if (dst_group == "@feed") return zone->group.ends_with("_feed");
    for (const String &name : dst_names)
        if (zone->group == name || (!zone->alias.is_empty() && zone->alias == name)) return true;
    return false;
}

void HaulerBrain::refresh() {
    if (zones.size() == seen_count) return;
    seen_count = zones.size();
    if (dst_names.empty())
        for (const String &name : dst_group.split("|")) dst_names.push_back(name);
    serving.clear();
    sources.clear();
    troughs.clear();
    processors.clear();
    for (const Variant &entry : zones) {
        ZoneCore *zone = Object::cast_to<ZoneCore>(entry);
        if (!zone) continue;
        if (serves(zone)) serving.push_back(zone);
        if (zone->mode == "take") sources.push_back(zone);
        if (zone->group.ends_with("_feed")) troughs.push_back(zone);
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

// Goods that stay at the source for the animals.
int HaulerBrain::keep_back(const String &kind) const {
    return dst_group != "@feed" && is_feed(kind) && trough_short(kind) ? 20 : 0;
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
        float score = float(there) - 0.15f * (zone->pos.distance_to(p) + to.distance_to(zone->pos));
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

// Straight to the road, along it, straight to the target.
void HaulerBrain::go(const Vector3 &to) {
    Vector3 p = owner->get_position();
    if (std::fabs(p.z - g_road_z) < 0.5f || std::fabs(p.x - to.x) < 1)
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
    timer = -1;
}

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

    for (const Option &option : options) {
        const String &good = option.kind;
        Ref<ZoneCore> from = find_src(good, option.zone->pos);
        int there = from.is_valid() ? from->pile->count_kind(good) - from->booked(good, this) : 0;
        bool full = from.is_valid() && there >= (good == "calf" || good == "hen" ? 6 : 20);
        bool reserve = keep_back(good) > 0;
        if (reserve && !full) continue;

        bool stall = good == "hen" && dst_group == "stall_hen";
        bool plant = good == "hen" && dst_group == "poultry_plant";
        uint64_t now = Time::get_singleton()->get_ticks_msec();
        if (stall) {
            hen_stall_seen = now;
            hens_to_plant = std::min(hens_to_plant, hens_to_stall + 20);
        }
        if (plant && hen_stall_seen != 0 && now - hen_stall_seen < 90000 && hens_to_plant > hens_to_stall &&
            (from.is_null() || from->pile->count_kind(good) < 20))
            continue; // the stall's turn

        if (!full) {
            if ((!stall || hens_to_stall > hens_to_plant) && first_short(good)) continue; // left for the processing
            if (from.is_null()) continue;
        }

        int n = std::min(owner->stack_core->capacity, option.room);
        if (reserve) n = std::min(n, there - 20);
        if (n < 1) continue;
        dst = Ref<ZoneCore>(option.zone);
        kind = good;
        src = from;
        src->book(this, good, n);
        dst->book(this, good, n);
        state = TO_SOURCE;
        go(src->pos);
        return;
    }
    rest();
}

void HaulerBrain::load_one() {
    StackCore *stack = owner->stack_core;
    int space = dst->room(kind) - (dst->booked(kind, this) + stack->count_kind(kind));
    int there = src->pile->count_kind(kind) - src->booked(kind, this);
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

static bool takes_back(const Ref<ZoneCore> &zone) { return zone.is_valid() && zone->active && zone->pile; }

void HaulerBrain::unload_one() {
    StackCore *stack = owner->stack_core;
    for (const Variant &entry : kinds) {
        String good = entry;
        if (!stack->has_kind(good) || dst->room(good) <= 0) continue;
        dst->pile->add(stack->take(good), 0.25f);
        delivered++;
        if (good == "hen") {
            if (dst_group == "stall_hen")
                hens_to_stall++;
            else if (dst_group == "poultry_plant")
                hens_to_plant++;
        }
        sound("worker_drop");
        if (stack->count() == 0) finish_job();
        return;
    }
    if (stack->count() == 0) {
        finish_job();
        return;
    }
    wait_t += 0.1f;
    stuck_t += 0.1f;
    if (stuck_t >= 10) { // nobody wants it: back to where it came from
        dst->unbook(this);
        state = RETURN;
        timer = 0;
        if (takes_back(src))
            go(src->pos);
        else
            owner->path.clear();
    } else if (wait_t > 2.5f) {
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
    if (!it) {
        rest();
    } else if (takes_back(src)) {
        src->pile->add(it, 0.25f);
        sound("worker_drop");
    } else {
        it->queue_free();
    }
}

void HaulerBrain::step(float dt) {
    float e = owner->lod(dt);
    if (e == 0 || owner->rest_step(e)) return;

    auto every_tenth = [&](int while_state, void (HaulerBrain::*action)()) {
        timer += e;
        while (timer >= 0.1f && state == while_state) {
            timer -= 0.1f;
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
    case LOAD: every_tenth(LOAD, &HaulerBrain::load_one); break;
    case TO_TARGET:
        if (owner->arrived()) {
            state = UNLOAD;
            wait_t = 0;
            stuck_t = 0;
        }
        break;
    case UNLOAD: every_tenth(UNLOAD, &HaulerBrain::unload_one); break;
    case REST:
        timer += e;
        if (timer >= 0) state = CHOOSE;
        break;
    case RETURN:
        if (owner->arrived()) every_tenth(RETURN, &HaulerBrain::return_one);
        break;
    }
    if (owner->core_step(e)) owner->core_animate(e, false);
}

// ---- what the schedule asks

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
    if (sfx && Mowstead::seen(p, 20)) sfx->call(play_at, name, p, owner->get_instance_id());
}
