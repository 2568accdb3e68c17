#pragma once

// Goods and everything that holds them: batches, piles, zones, cash, carried stacks. Sources: item_core.cpp,
// item_batch_core.cpp, pile_core.cpp, zone_core.cpp, money_core.cpp, stack_core.cpp, stack_core_herd.cpp.

#include "src/core_field.h"

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <unordered_map>
#include <vector>

using namespace godot;

class ItemCore;
class PileCore;

// Moves and draws all goods of a farm. Resting goods cost nothing: a batch for each mesh and 12-unit band along x draws
// them. Moving ones share a batch for each mesh, and take no turns of their own, which would cost the engine more.
class ItemBatchCore : public Node3D {
    GDCLASS(ItemBatchCore, Node3D)

public:
    struct Batch {
        Ref<MultiMesh> mm;
        MultiMeshInstance3D *node = nullptr;
        std::vector<ItemCore *> items; // item k is drawn by instance k
    };

    std::unordered_map<uint64_t, std::unordered_map<int32_t, Batch *>> resting; // mesh id, band
    std::unordered_map<uint64_t, Batch *> moving;
    Ref<Material> mat;

    static ItemBatchCore *inst;           // the one that is in the tree
    static std::vector<ItemCore *> awake; // the goods that move, in no order
    static float z_min, z_max;

    ~ItemBatchCore() override;

    // Both do nothing for a good that is hidden, or that its own nodes draw.
    static void add(ItemCore *item); // to the resting ones
    static void add_moving(ItemCore *item);
    static void remove(ItemCore *item);
    Batch *make(const Ref<Mesh> &mesh, const AABB &bounds);
    void push();
    Vector2i stats() const;
    static void configure(float zmin, float zmax);
    CORE_FIELD(Ref<Material>, mat)

    void _process(double delta) override;

protected:
    static void _bind_methods();
    void _notification(int what);
};

// One good: lies in a pile or stack, flies between them, or walks when it is an animal.
class ItemCore : public Node3D {
    GDCLASS(ItemCore, Node3D)

public:
    String kind;
    int64_t value = 0;
    float height = 0.3f;
    Vector3 target;
    float target_yaw = 0;
    float follow_speed = 22.0f;
    bool animal = false;
    bool hide_on_rest = false; // set by piles and stacks: once at rest, it is hidden instead of joining a batch
    Ref<Mesh> mesh;            // drawn by a batch
    MeshInstance3D *mesh_node = nullptr; // draws it instead, once it rides on a truck; others have none
    float gait_speed = 2.0f;
    float gait_rate = 18.0f;
    float gait_swing = 0.7f;
    float gait_phase = 0;
    bool rig_on = false;
    std::vector<Node3D *> legs;
    const PileCore *home = nullptr; // the pile it was last taken from; only for comparison, as the pile may be gone
    ItemBatchCore::Batch *batch = nullptr; // which draws it; like its index, written only by ItemBatchCore
    int32_t batch_index = -1;
    int32_t awake_index = -1;
    Vector3 fly_from;
    float fly_t = 1.0f; // below 1: flying
    float fly_dur = 0.3f;

    void wake(); // from now on it moves to its target, until it rests there
    void sleep();
    void place(const Vector3 &pos);
    void fly_to(const Vector3 &pos, float dur = 0.3f);
    bool is_flying() const { return fly_t < 1; }
    bool is_awake() const { return awake_index >= 0; }
    bool is_batched() const { return batch && !is_awake(); }
    void core_gait(float speed, float rate, float swing);
    void core_legs(const Array &legs);
    void rig_shown(bool on); // no batch draws it while its rig is shown

    CORE_FIELD(String, kind)
    CORE_FIELD(int64_t, value)
    CORE_FIELD(float, height)
    void set_target(const Vector3 &v); // a resting item whose place has not changed is not woken
    Vector3 get_target() const { return target; }
    void set_target_yaw(float v);
    float get_target_yaw() const { return target_yaw; }
    CORE_FIELD(float, follow_speed)
    CORE_FIELD(bool, animal)
    void set_mesh_node(MeshInstance3D *v) { mesh_node = v; }
    MeshInstance3D *get_mesh_node() const { return mesh_node; }

    void move(float dt);

protected:
    static void _bind_methods();
    void _notification(int what);

private:
    void walk(float dt);
    void swing_legs(float dt, bool walking);
    void come_to_rest();
};

using Goods = std::vector<ItemCore *>;

// As a property, a list of goods is an array.
#define GOODS_FIELD(m_name)                                                                                            \
    void set_##m_name(const TypedArray<ItemCore> &v) { m_name = goods_of(v); }                                         \
    TypedArray<ItemCore> get_##m_name() const { return array_of(m_name); }
Goods goods_of(const TypedArray<ItemCore> &array);
TypedArray<ItemCore> array_of(const Goods &goods);

// Goods that lie in layers of a grid.
class PileCore : public Node3D {
    GDCLASS(PileCore, Node3D)

public:
    struct KindCount {
        String kind;
        int n;
    };

    Goods items; // bottom first
    int cols = 3;
    int rows = 3;
    Vector2 spacing = Vector2(0.68f, 0.58f);
    float layer_h = 0.34f;
    int max_items = 999;
    bool flat = false;
    // Without setters: the stations write these members directly.
    int show_max = 0; // how many items are visible at most; 0: all
    float sign_y = 0.75f;
    bool sign_off = false;
    std::vector<KindCount> counts; // a pile has few kinds, so a scan beats a map

    int count() const { return int(items.size()); }
    bool is_full() const { return count() >= max_items; }
    int count_kind(const String &k) const;
    void recount();
    Vector3 slot_global(int i) const;
    void add(ItemCore *it, float dur = 0.3f);
    ItemCore *take(const String &k = "");
    void drop(const String &k, int n);
    void reflow();
    int &counter(const String &kind);

    GOODS_FIELD(items)
    CORE_FIELD(int, cols)
    CORE_FIELD(int, rows)
    CORE_FIELD(Vector2, spacing)
    CORE_FIELD(float, layer_h)
    CORE_FIELD(int, max_items)
    CORE_FIELD(bool, flat)

    virtual void _count_sign() {}

protected:
    static void _bind_methods();

private:
    Vector3 slot(int i) const; // in the pile's coordinates
};

// A place where goods are handed over: a rectangle on the ground and its pile. Workers book the goods they will fetch
// there, and the space for those they will bring.
class ZoneCore : public RefCounted {
    GDCLASS(ZoneCore, RefCounted)

public:
    struct Booking {
        const void *owner;
        String kind;
        int32_t n;
        uint64_t expiry; // in ms, by Time::get_ticks_msec()
    };

    Vector3 pos;
    Vector2 size = Vector2(2.4f, 1.8f);
    String mode = "take"; // or "give"
    PileCore *pile = nullptr;
    Dictionary accepts; // what a "give" zone takes: kind -> capacity
    String makes;       // the kind of goods that a "take" zone offers
    String group;
    String alias; // for an additional machine: the id of the original one, so that the same workers serve both
    bool active = true;
    mutable std::vector<Booking> bookings; // expired ones are removed at the next count

    bool has_point(const Vector3 &p) const;
    int room(const String &kind) const;
    bool has_room_for_any(const Array &kinds) const;
    static Array at(const Array &zones, const Vector3 &p);

    void book(const void *owner, const String &kind, int n);
    int booked(const String &kind, const void *except) const;
    void unbook(const void *owner);

    CORE_FIELD(Vector3, pos)
    CORE_FIELD(Vector2, size)
    CORE_FIELD(String, mode)
    void set_pile(PileCore *v) { pile = v; }
    PileCore *get_pile() const { return pile; }
    CORE_FIELD(Dictionary, accepts)
    CORE_FIELD(String, makes)
    CORE_FIELD(String, group)
    CORE_FIELD(bool, active)

protected:
    static void _bind_methods();
};

// Bills that wait on the ground to be picked up.
class CashCore : public Node3D {
    GDCLASS(CashCore, Node3D)

public:
    Goods bills;

    static Array near(const Array &tiles, const Vector3 &p, float reach);
    GOODS_FIELD(bills)

protected:
    static void _bind_methods();
};

// Goods that lie in none of the saved piles. The farm's record counts them in the pile that they came from.
struct UnderWay {
    const PileCore *home; // if this pile isn't saved either, the goods go to the trade box
    String kind;
    int n;
};

// Anything that holds goods outside the saved piles: carried, on a belt or a truck, or made and not yet handed over.
class Carrier {
public:
    virtual ~Carrier() = default;
    virtual std::vector<UnderWay> under_way() const = 0;

protected:
    static std::vector<UnderWay> taken(const Goods &goods); // counts each good under its home pile
};

// How a carried column trails behind its carrier: it bends like a whip, with the square of the height, and the higher a
// good, the more slowly it follows.
struct Trail {
    float trail_s;     // the time by which the column trails
    float bend_rows;   // the row that leans by 0.6 times the sway
    float lag_per_row; // by which the easing rate drops
    Vector3 last, speed, sway;

    void follow(const Vector3 &carrier, float dt);
    void lay(ItemCore *it, const Vector3 &place, float yaw, float row) const;
};

// Everything that a person has with them: goods in columns that they carry themselves, on a helper's back and in a
// cart, and animals led on ropes.
class StackCore : public Node3D {
    GDCLASS(StackCore, Node3D)

public:
    Goods items; // the last one is on top
    int capacity = 20;
    uint64_t helper = 0; // instance ids, so that a freed helper or cart is simply not found
    uint64_t cart = 0;
    int cart_cap = 0;
    Vector2i cart_grid = Vector2i(2, 2);
    int max_cols = 3;
    // Without setters: the walkers write these members directly.
    int show_max = 0;
    bool sign_off = false;
    int herd_max = 6;
    Vector3 base = Vector3(0, 0.95f, -0.55f);
    Trail trail = {0.035f, 8, 0.8f};
    Transform3D layout_xf;
    int layout_count = -1; // at the last layout; -1: the load has changed since, or was out of view
    Rect2 load_area;       // the area where the load's goods are: out of view, they stay where they were picked up

    // Those in the tree that carry something. ItemBatchCore has them follow their carriers.
    static std::vector<StackCore *> loaded;

    int count() const { return int(items.size()); }
    int total_cap() const;
    bool is_full() const { return count() >= total_cap(); }
    int space() const { return total_cap() - count(); }
    int count_kind(const String &k) const;
    bool has_kind(const String &k) const;
    void set_side(float x);
    int cols() const;
    int goods_count() const;
    Vector3 top_global() const;
    float top_height() const;
    void add(ItemCore *it);
    ItemCore *take(const String &k = "");
    void goods(Goods &list) const;

    Node3D *helper_node() const;
    Node3D *cart_node() const;
    int extra_show() const;
    Vector3 helper_slot(const Goods &goods, int j) const;
    bool herd_small() const;
    Vector3 herd_slot(int i, bool small) const;
    void lead_herd();

    GOODS_FIELD(items)
    CORE_FIELD(int, capacity)
    void set_helper(Node3D *v) { helper = v ? v->get_instance_id() : 0; }
    Node3D *get_helper() const { return helper_node(); }
    void set_cart(Node3D *v) { cart = v ? v->get_instance_id() : 0; }
    Node3D *get_cart() const { return cart_node(); }
    CORE_FIELD(int, cart_cap)
    CORE_FIELD(Vector2i, cart_grid)
    CORE_FIELD(int, max_cols)
    CORE_FIELD(Vector3, base)
    Vector3 get_sway() const { return trail.sway; }

    static void follow_carriers(float dt); // lays out all loads anew, after everybody has moved
    virtual bool follow(float dt);         // false: it is empty, and has come to rest
    virtual void _count_sign() {}
    virtual void _herd_sign(int /* n */) {}

protected:
    static void _bind_methods();
    void _notification(int what);

private:
    Vector3 column_slot(int column, int columns, float height) const;  // in the carrier's coordinates
    Vector3 overflow_slot(bool on_cart, int cell, float height) const; // in the cart's or the helper's coordinates
    int overflow_cells(bool on_cart) const;
    bool show_if_within(ItemCore *it, int place, int shown) const;
    void layout_own(int goods_n);
    void layout_overflow();
    void fetch_load(const Vector3 &to);
    void place_overflow(ItemCore *it, int n);
};

// The column of money that the player carries.
class MoneyCore : public Node3D {
    GDCLASS(MoneyCore, Node3D)

public:
    Goods items;
    Vector3 base = Vector3(0, 0.98f, 0.4f);
    float tier_h = 0.1f;
    int tier = 0; // what the money is shown as: 0 bills, 1 gold bars, 2 cases; set by the subclass
    Trail trail = {0.03f, 20, 1};

    Vector3 slot(int i) const; // in the carrier's coordinates
    GOODS_FIELD(items)
    CORE_FIELD(Vector3, base)
    CORE_FIELD(float, tier_h)

    void _process(double delta) override;

protected:
    static void _bind_methods();
};
