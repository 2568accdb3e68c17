#pragma once

#include "src/farm_animals.h"
#include "src/game/held.h"
#include "src/game/places.h"
#include "src/game/walker.h"

class World;

// A dog, cat, pig or horse that goes with a player, each with its job. PetCore moves it; this class says where to.
// Sources: people/pet/.
class Pet : public PetCore {
    GDCLASS(Pet, PetCore)

public:
    // Set by the creator before `add_child`; call `place` afterwards.
    World *world = nullptr;
    String kind = "dog";
    Held<Walker> lead;             // whom the pet follows: the world's player, unless set
    bool remote = false;           // a friend's pet only follows
    int horse_lv = 0, cart_lv = 0; // of a friend's horse

    // pet/behaviour.cpp
    void _ready() override;
    void place(); // beside its owner, or at the farmhouse
    void think(float dt);
    void _work(const Vector3 &goal, float dt);

    // pet/horse.cpp: saddle, rope and cart
    Node3D *saddle = nullptr;
    Node3D *cart = nullptr; // null at cart level 0

    void set_gear(int horse_level, int cart_level);
    void horse_tick();
    void _exit_tree() override;

    // pet/model.cpp
    static Node3D *model(const String &kind); // without joints; the caller owns it

protected:
    static void _bind_methods();

private:
    float cash_acc = 0; // bills that the cat may take, with a fraction; grows by CAT_BILLS_PER_S
    Vector3 stroll_to = V3_INF;
    float stroll_wait = 0; // seconds
    bool _follows() const;
    bool _home() const;
    Vector3 _house_spot() const;
    float _lead_speed() const;
    Vector3 _job_target() const;
    Vector3 _cash_near_lead() const;
    Vector3 _stroll(float dt);
    void _fetch_cash(const Vector3 &at, float dt);
    void _dig_gold(const Vector3 &at);

    MeshInstance3D *rope = nullptr;
    Node3D *collar = nullptr;
    Node3D *wheels[2] = {};
    int cart_shown = 0;
    float wheel_angle = 0;
    void _saddle_up();
    void _hitch(int cart_level);
    void _pull_cart(float yaw);
    void _cart_follow();
    void _lay_rope();

    void _build_body();
};
