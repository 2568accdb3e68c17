#pragma once

// A hauler's decisions. Source: hauler_brain.cpp.

#include "src/farm_items.h"
#include "src/mowstead.h"

// Carries goods from the zones that offer them to those that need them.
class HaulerBrain : public WalkerBrain {
    GDCLASS(HaulerBrain, WalkerBrain)

public:
    enum State { CHOOSE, TO_SOURCE, LOAD, TO_TARGET, UNLOAD, REST, RETURN };

    Array zones;      // the world's own array of all zones
    Array kinds;      // goods to carry, in the order in which the hauler tries them
    String dst_group; // "@feed" for the troughs, or station names joined by "|"
    Vector3 aside;    // the hauler's own offset from a zone's point; positive z is toward the road
    int state = CHOOSE;
    int trough_half = 0;
    Ref<ZoneCore> src;
    Ref<ZoneCore> dst;
    String kind;
    float timer = 0;
    float wait_t = 0;
    float stuck_t = 0;
    int delivered = 0;
    std::vector<String> dst_names;
    int64_t seen_count = -1; // number of zones when the lists were built; -1: build them again
    std::vector<ZoneCore *> serving;
    std::vector<ZoneCore *> sources;
    std::vector<ZoneCore *> troughs;
    std::vector<ZoneCore *> processors;
    Object *sfx = nullptr;

    ~HaulerBrain() override;

    void step(float dt) override;
    void pick();
    Ref<ZoneCore> find_src(const String &kind, const Vector3 &to);
    Ref<ZoneCore> find_dst(bool carrying);
    bool first_short(const String &kind);
    bool feed_short(const String &kind);
    bool serves(const ZoneCore *zone) const;
    void refresh();
    void go(Vector3 to);
    void rest();
    void release();
    void drop_books() { release(); }
    bool on_call();
    bool can_break() const;
    bool quiet() const;
    void sound(const char *name);
    static void set_road_z(float z);

    void set_zones(const Array &v);
    Array get_zones() const { return zones; }
    CORE_FIELD(Array, kinds)
    void set_dst_group(const String &v);
    String get_dst_group() const { return dst_group; }
    CORE_FIELD(int, state)
    CORE_FIELD(int, trough_half)
    void set_sfx(Object *v) { sfx = v; }
    Object *get_sfx() const { return sfx; }

protected:
    static void _bind_methods();

private:
    bool trough_short(const String &kind) const;
    int keep_back(const String &kind) const;
    bool take_job(ZoneCore *to, const String &good, int room);
    void load_one();
    void unload_one();
    void wait_for_room();
    void return_one();
    void finish_job();
};
