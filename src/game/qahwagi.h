#pragma once

#include "src/game/ahwa.h"

// The coffee house's waiter: brews for the guest who has waited longest and brings the drink on a tray. Not one of the
// staff, and takes no breaks. Source: staff_day/qahwagi.cpp.
class Qahwagi : public Walker {
    GDCLASS(Qahwagi, Walker)

public:
    enum State { IDLE, BREWING, CARRYING };

    // Set by the builder before `add_child`.
    Held<Ahwa> ahwa;
    int index = 0; // the number of this waiter's place at the kiosk

    State state = IDLE;
    int seat = -1; // the seat being served; -1: none
    String order;

    void _ready() override;
    void _process(double delta) override;
    void set_level(int to);
    Vector3 home() const;

protected:
    static void _bind_methods() {}

private:
    float timer = 0; // seconds until the current state's next step
    Node3D *coffee_tray = nullptr, *tea_tray = nullptr;

    void _next();
    void _carry_out();
    bool _still_waits() const;
    void _close_order(float pause_s);
};
