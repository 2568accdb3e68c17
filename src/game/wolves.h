#pragma once

#include "src/game/held.h"

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <unordered_map>
#include <vector>

namespace godot {
class Label3D;
}
class Producer;
class World;

using namespace godot;

// Once the dairy land is open, a pack of wolves comes every few minutes and takes animals, unless the player or the
// guards chase it off. Each animal taken costs its yard a level. Only the countdown is saved.
// Source: upkeep/wolves.cpp.
class FarmWolves : public Node {
    GDCLASS(FarmWolves, Node)

public:
    enum State { APPROACHING, PROWLING, FLEEING, LEAVING };
    struct Wolf {
        Node3D *node;
        Label3D *alert;
        Held<Producer> target; // the yard
        Vector3 off;           // where this wolf prowls, relative to the yard
        float phase;           // keeps the wolves' circling and hopping out of step
        State state = APPROACHING;
        float t = 0; // seconds of prowling

        bool attacks() const { return state == APPROACHING || state == PROWLING; }
    };

    World *world = nullptr;
    float t_next = 720;       // seconds until the next raid
    std::vector<Wolf> pack;   // empty between raids
    int lost = 0, chased = 0; // animals lost and wolves chased off in this raid

    static Node3D *wolf_model();
    void load_from(const Dictionary &saved);
    Dictionary to_save() const;
    void _process(double delta) override;

    bool active() const { return !pack.empty(); }
    int max_loss() const;                   // how many animals one raid can take
    int _size() const;                      // wolves in a pack
    Vector3 target() const;                 // the attacker nearest to the player; all infinite: none
    Wolf *hunting(const Node3D *guard);     // the wolf that this guard chases in this frame; null: none
    void hit(Wolf &wolf, const String &by); // "farmer" or "guard" chases it off

protected:
    static void _bind_methods() {}

private:
    float clock = 0;                                         // seconds of all raids so far
    std::unordered_map<const Node3D *, const Node3D *> hunt; // guard: wolf
    float assign_in = 0;

    std::vector<Producer *> _prey_houses() const;
    void _attack();
    void _tick(Wolf &wolf, float dt);
    Vector3 _approach(Wolf &wolf);
    Vector3 _prowl(Wolf &wolf, float dt);
    void _take_animal(Producer *house);
    void _assign();
    void _over();
};
