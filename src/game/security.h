#pragma once

#include "src/game/held.h"
#include "src/game/places.h"
#include "src/game/walker.h"

#include <vector>

namespace godot {
class Label3D;
} // namespace godot
class FarmSecurity;
class Producer;
class World;

// Guards a post by day or by night, sleeps in the post's box in between, and runs after thieves and wolves.
// Source: upkeep/security/guard.cpp.
class Guard : public Walker {
    GDCLASS(Guard, Walker)

public:
    FarmSecurity *sec = nullptr;
    int post = 0;
    bool night = false;  // works the night shift
    bool asleep = false; // hidden in the box

    bool awake() const;   // the guard's shift is on
    Vector3 home() const; // in front of the post's box
    void _ready() override;
    void _process(double delta) override;

protected:
    static void _bind_methods() {}

private:
    float patrol_t = 0; // seconds until the guard strolls on

    void _wake();
    bool _run_after(const Vector3 &prey, float pace, float dt);
    bool _walk(const Vector3 &goal, float dt);
    bool _hunt_wolf(float dt);
    void _patrol(float dt);
    void _warm_hands(float dt);
    void _go_to_bed(float dt);
};

// A thief, who walks where the security manager sends them. Moves in every frame, as the manager is called too rarely
// for smooth steps. Source: upkeep/security/thief.cpp.
class Thief : public Walker {
    GDCLASS(Thief, Walker)

public:
    Label3D *marker = nullptr; // the "!" over the thief
    Vector3 looks_at = V3_INF; // what the thief faces while standing
    bool running_off = false;  // nobody can stop the thief any more

    void _ready() override;
    void _process(double delta) override;

protected:
    static void _bind_methods() {}
};

// Thieves, and the farm's defences: the office, a post for every two areas, and guards. Only the countdown to
// the next thief is saved. Sources: upkeep/security/.
class FarmSecurity : public Node, public Carrier {
    GDCLASS(FarmSecurity, Node)

public:
    World *world = nullptr;

    // --- posts.cpp: the office, the posts and who holds them
    static constexpr float BOX_Z = -32.2f, DOOR_Z = -31, FIRE_Z = -29.6f;
    struct Post {
        float x0, x1;                           // the stretch of the farm that it watches
        Node3D *box = nullptr, *fire = nullptr; // null without an office
        Label3D *zzz = nullptr;

        float x() const { return (x0 + x1) / 2; }
    };

    int hired = 0;
    Node3D *office = nullptr;
    std::vector<Post> posts;
    std::vector<Guard *> guards; // in the order of hiring; none is ever dismissed

    void _ready() override;
    void _process(double delta) override; // called from Mowstead's slow list, not in every frame
    void load_from(const Dictionary &saved);
    Dictionary to_save() const;
    void build_booth(const Dictionary &node);
    void set_hired(int n);
    int needed() const { return 2 * int(posts.size()); }
    bool wants_more() const { return hired < needed(); }
    Array open_posts() const; // indices of the posts without a guard on duty

    // --- thief.cpp: one at a time
    enum ThiefState { APPROACHING, STEALING, ESCAPING, CHASED };

    float t_next = 300; // seconds until the next thief
    Thief *thief = nullptr;
    ThiefState thief_state = APPROACHING;
    int thief_post = -1;
    int stolen = 0; // goods in the sack

    bool _thieves_on() const;         // whether thieves come at all: only once the office can be bought
    bool thief_on(int post) const;    // a thief is there and can still be stopped
    Vector3 thief_target() const;     // where the thief is, if only the player can stop them; else V3_INF
    int64_t loss() const;             // the money that a thief would take now
    void chase_off(const String &by); // "player" or "guard"
    std::vector<UnderWay> under_way() const override; // goods that the thief still has to give back

    // --- follow.cpp: a player who wants to follow a friend must ask the friend's guards.
    // These two are keyed by a friend's token and hold for this room, even after a change of farm or a restart.
    static Dictionary answers();  // whether that friend may follow this player
    static Dictionary refusals(); // true: that friend's guards have said no

    Dictionary pending;      // peer -> time of the last question, until the answer arrives
    Held<Walker> gate_guard; // at the edge of a plot that is closed to this player

    void ask_follow(int peer);
    static bool barred(int peer); // whether this player has refused to let `peer` follow

    // --- models.cpp
    static Dictionary LOOK();
    static Dictionary THIEF_LOOK();
    static Node3D *_office();
    static Node3D *_sentry_box();
    static Node3D *_campfire(); // with "Flame" and "Glow", both off

protected:
    static void _bind_methods() {}

private:
    int post_sig = -1; // encodes the open land and the office that the posts were laid out for; -1: none yet
    float check_t = 0; // seconds until the posts are checked again
    std::vector<Post> _layout() const;
    void _check_posts();
    void _rebuild_posts();
    void _assign();
    bool _held(int post) const;
    void _lights();

    Held<Producer> thief_house; // the yard being robbed, if any
    float steal_t = 0;
    void _thief_tick(float dt);
    void _spawn_thief();
    void _send_thief(const Post &post);
    void _steal(float dt);
    void _run_off(ThiefState state, float speed);
    void _getaway();

    float gate_cd = 0; // seconds until the gate warns again
    void _listen();
    void _on_follow_answer(int peer, bool ok, const String &why);
    void _on_rekeyed(const Dictionary &new_ids);
    void _decide(const String &token, bool ok);
    void _on_follow_asked(int peer);
    Array _closed_plots() const; // Rect2
    void _gate_tick(float dt);
    void _warn();
    void _post_gate_guard(const Vector3 &gate, float dt);
    void _fol_test(); // dev/follow_check.cpp
};
