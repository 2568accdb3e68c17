#pragma once

#include "src/game/held.h"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/vector3.hpp>

#include <array>
#include <optional>
#include <unordered_map>
#include <vector>

class Machine;
class TruckDepot;
class World;

using namespace godot;

// Turns what goes on near the player into sound: trucks, the horse, machines, pond and bees, animals and pets. A child
// of the sound manager, which does the playing. It is updated from Mowstead's slow list, so only while a farm runs. Its
// timers are real seconds. Source: sound/farm_sounds.cpp.
class FarmSounds : public Node {
    GDCLASS(FarmSounds, Node)

public:
    struct Loop {
        String id; // "": none
        Vector3 at;
    };

    std::array<Loop, 2> slots; // the nearest machines, whose loops play; one that stays near keeps its slot
    Loop nature;               // the nearest pond or bee yard

    void _ready() override;
    void _process(double delta) override;

protected:
    static void _bind_methods() {}

private:
    struct TruckSeen {
        int state, load;
    };

    uint64_t last_world = 0; // instance id of the farm that the machines and trucks belong to
    Vector3 ear;
    float call_timer = 4, scan_timer = 0, refresh_timer = 0, creak_timer = 8, snip_timer = 0;
    std::array<float, 4> pet_cd = {30, 40, 35, 60}; // seconds until the next sound of the dog, cat, pig and horse
    std::vector<Held<Machine>> machines;
    std::unordered_map<uint64_t, TruckSeen> trucks_seen; // by the depot's instance id
    std::optional<Vector3> idle_spot;                    // where the nearest waiting truck is

    float _away(const Vector3 &place) const;
    void _forget_farm();
    void _trucks_tick(const World *world);
    void _truck_tick(const TruckDepot *depot);
    void _cart_tick(const World *world);
    void _machines_scan(const World *world);
    std::vector<Loop> _nearest_machines() const;
    void _creak(const std::vector<Loop> &heard);
    void _snip(const World *world);
    void _nature_scan(const World *world);
    void _loops_keep();
    void _voices_tick(const World *world, float dt, float game_speed);
    void _animal_call(const World *world);
    void _pets_tick(const World *world, float dt);
};
