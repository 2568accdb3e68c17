#pragma once

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <array>
#include <map>

class MapChunks;
class MapPlot;
class MapScenery;
class World;

using namespace godot;

// The landscape in which the farms of up to four players lie, in two rows of two slots with roads round them. Every
// player's game builds the same map, shifted so that the player's slot lies under the real farm; the others' farms are
// miniatures. Map coordinates are those of slot 0's farm. It is never on for a player alone. Sources: map/shared_map/.
class SharedMap : public Node3D {
    GDCLASS(SharedMap, Node3D)

public:
    // --- layout.cpp: slots, themes and who lives where. Rectangles are x and z.
    static constexpr int SLOTS = 4;
    static constexpr float ROAD_M = 14; // width
    static int fake;                    // how many made-up friends are on the map outside a room: "--fakemap="
    static int fake_slot;               // the player's slot among them
    static String &fake_theme();
    static bool fake_trade; // the first made-up friend has yet to send a truck

    static const Rect2 &MAP();    // the four plots, without the ring road
    static const Rect2 &PLOT();   // relative to its slot's origin; a farm that has all its land is longer
    static const Vector2 &MID();  // the inner corner of the first plot
    static const Vector2 &GATE(); // relative to its slot's origin
    static const Array &THEMES(); // ids; the first stands in for an unknown one
    static const Array &OFFERED() { return THEMES(); }
    static const Dictionary &THEME_NAMES(); // id -> text
    static const Dictionary &THEME_INFO();  // id -> its description in one line
    static bool active();
    static Dictionary slots();    // slot -> peer
    static int slot_of(int peer); // -1: none
    static int my_slot();         // 0 if the player has none
    static Vector3 offset(int slot);
    static Vector3 rel(int peer); // offset from the player's own farm to that peer's; zero without a slot
    static float far_mult();      // factor on the distances beyond which parts of the map aren't drawn
    static String theme_id();
    static bool made_up(int peer); // not every negative id is: after a change of host, real members have them too
    static String peer_name(int peer);
    static Color peer_color(int peer);
    static PackedVector3Array route(int from, int to); // from gate to gate; `from` and `to` are slots
    static float route_length(const PackedVector3Array &points);
    static float route_time(int from, int to); // seconds

    // --- summary.cpp: what the others need to draw a farm.
    //   "r" open areas: "service,eggs"       "x" extras: "type@area@slot,…"
    //   "b" node id -> level                 "m" moved buildings: "id@area@slot,…", sorted
    static Dictionary summary_of(const World *world);

    // --- node.cpp: the map as it is built round the player's own farm, following the room.
    struct Slot {
        String token;           // the owner's; peer ids change with the host
        String owner;           // token, name and colour, as on the sign
        Node3D *node = nullptr; // a MapPlot; in the player's own slot only the name sign
    };
    World *world = nullptr; // set before it enters the tree
    bool on = false;        // the scenery and the others' farms are built
    Node3D *root = nullptr; // holds the whole map, in map coordinates. Null while the map is off, like the next two.
    MapChunks *roads = nullptr;
    MapScenery *scenery = nullptr;

    void _ready() override;
    void _process(double delta) override;
    void _refresh();
    MapPlot *plot_in(int slot) const; // null: the player's own slot, or the map is off

    // --- far_land.cpp: a farm's land beyond its plot, and where players who are there are shown.
    // Where to show a player who is on the farm of the peer `farm`, at `at` from its origin.
    static Vector3 seen_from(int slot, int farm, const Vector3 &at); // relative to that slot's farm
    Vector3 seen_at(int farm, const Vector3 &at) const;              // relative to the player's own farm
    Vector3 from_above(const Vector3 &at) const; // on the HUD's map; `at` is relative to the player's own farm

    // --- trucks.cpp: trades and gifts on the road. The session says when they start and end.
    struct Truck {
        Node3D *node; // under `root`
        PackedVector3Array route;
        float length_m, start_s, takes_s; // `start_s` is a time of Net::now()
    };
    std::map<String, Truck> trucks; // by the id of the trade

protected:
    static void _bind_methods() {}

private:
    std::array<Slot, SLOTS> plots;
    String signature; // identifies the theme, slots and owners for which the map was last built
    Dictionary own_summary;
    float look_in_s = 0;

    void _switch_on();
    void _build_scenery();
    void _teardown();
    Node3D *_own_sign(int slot);
    Node3D *_miniature(int slot, int peer);
    void _fill_slots();
    void _take_player_along(const Vector3 &stood_at, const String &whose);
    void _on_plot(int peer);
    void _collect_solids();

    int64_t areas_open = 0;  // number of open areas at the last _fit_own_land()
    Rect2 own_far_land;      // the player's land beyond the plot, with its hedge; relative to the farm's origin
    Node3D *hedge = nullptr; // where that land ends

    static float _east_edge(const Array &open_areas);
    void _fit_own_land();

    void _on_ship(const Dictionary &ship);
    void _start_fake_truck();
    void _drive_trucks();
    void _drop_truck(const String &id);
};

void statics_shared_map(); // resets what the switches have set
