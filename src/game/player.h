#pragma once

#include "src/game/held.h"
#include "src/game/money.h"
#include "src/game/places.h"
#include "src/game/walker.h"

#include <map>

namespace godot {
class CPUParticles3D;
}

// The farmer steered by the player, carrying goods and money on the back. Rectangles lie on the ground: x and z.
// Sources: people/player/.
class Player : public Walker {
    GDCLASS(Player, Walker)

public:
    // player/frame.cpp: one frame of walking or sitting
    Vector2 move_dir; // where to walk: written by the world each frame; the length scales the speed
    float speed_mult = 1;
    MoneyStack *money_stack = nullptr;
    Label3D *max_label = nullptr;
    float max_t = 0;         // seconds that "MAX!" has been showing
    Node3D *chair = nullptr; // null unless sitting
    float seat_y = 0;        // height of the seat above the chair's origin

    void _ready() override;
    void _process(double delta) override;
    void sit_on(Node3D *chair, float seat_y); // until the player steers again

    // player/ground.cpp: where the farmer may go
    Rect2 home_rect = Rect2(-10.5f, -21, 21, 32); // the open land
    Rect2 service_rect;                           // the service land while it is cut off from the rest; otherwise empty
    Rect2 map_rect;                               // the shared map while it is shown; otherwise empty
    Rect2 plot_rect;                              // the player's own plot on the shared map
    Vector3 home_pos = V3_INF;                    // the last place at home
    Array solids;                                 // of Rect2: builders append their footprints
    Array map_solids;                             // the same for the other farms on the shared map
    Array closed_plots;                           // Rect2 of plots on the map that guards keep closed

    bool at_home(const Vector3 &p = V3_INF) const; // whether p is at home; without p, whether the farmer is
    bool is_apart(const Vector3 &p) const;         // on the service land, while that can't be walked to
    Vector3 home_point() const;                    // the last place at home, or the current one when there
    Vector3 ground_near(const Vector3 &p) const;   // p, or the nearest place to it where the farmer can stand

    // player/gear.cpp: the outfit, and what the running boosts add to it
    std::map<String, std::vector<Held<Node3D>>> boost_gear;
    Held<CPUParticles3D> streaks;
    float gear_t = 0; // seconds; animates the gear that floats

    void set_look(const Dictionary &look);
    void wear_boosts(const Array &ids);

protected:
    static void _bind_methods();

private:
    Vector3 last_pos; // at the end of the previous frame
    void _notice_jump();
    void _walk(float dt);
    void _place_stacks(float dt);
    void _sitting(float dt);
    void _stand_up();
    void _show_max(float dt);

    Vector3 _step_to(Vector3 wanted);
    Vector3 _map_step(const Vector3 &wanted) const;
    bool _walkable(const Vector3 &p) const;
    Vector3 _nearest_land(const Vector3 &p) const;
    Vector3 _beside_solids(Vector3 p) const;

    std::vector<Held<Node3D>> _make_gear(const String &id);
    Node3D *_floating(const String &id) const;
    void _gear_tick(float dt);
};
