#include "src/game/chance.h"
#include "src/game/diner.h"
#include "src/game/machine.h"
#include "src/game/models/kit/parts.h"
#include "src/game/pile.h"
#include "src/game/sfx.h"

constexpr float WALK_SPEED = 3.6f; // m/s
constexpr float WALKWAY_Z = 1.2f;  // between the rows of tables
constexpr float LOOK_EVERY_S = 0.4f, AFTER_SERVING_S = 0.3f;
constexpr int SPARE_PLATES = 2; // at most this many extra plates, for the guests who are next

static const char *const DISH = "breakfast";

void DinerWaiter::_ready() {
    constexpr const char *SKINS[] = {"f1c27d", "c68642", "e0ac69"};
    build(parts::person_look({{"skin", SKINS[chance::index(std::size(SKINS))]},
                              {"shirt", "fafafa"},
                              {"pants", "212121"},
                              {"overalls", "263238"},
                              {"hair", "3e2723"},
                              {"style", "short"}}));
    carry_pose_off = false; // waiters carry plates in front of them
    stack->base = Vector3(0, 0.95f, -0.5f);
    make_staff(WALK_SPEED, 1);
}

void DinerWaiter::_process(double delta) {
    const float dt = lod(float(delta));
    if (dt == 0 || rest_tick(dt)) return;
    switch (state) {
    case IDLE:
        if ((timer -= dt) <= 0) _next();
        break;
    case TO_KITCHEN:
        if (arrived()) _take_plates();
        break;
    case TO_GUEST:
        if (!_still_waits())
            _drop_claim();
        else if (arrived())
            _hand_over();
        break;
    }
    step_path(dt);
}

bool DinerWaiter::can_break() { return state == IDLE && stack->count() == 0; }
bool DinerWaiter::quiet() { return can_break() && diner->waiting().empty(); }
void DinerWaiter::left_work() { _drop_claim(); }

void DinerWaiter::_next() {
    timer = LOOK_EVERY_S;
    const Pile *plates = diner->kitchen_pile();
    const bool in_hand = stack->has_kind(DISH);
    if (!in_hand && !(plates && plates->count_kind(DISH) > 0)) return;
    const std::vector<int> waiting = diner->waiting();
    if (waiting.empty()) return;

    claim = waiting.front();
    claimed = diner->seats[claim].guest;
    diner->seats[claim].claimed = true;
    state = in_hand ? TO_GUEST : TO_KITCHEN;
    if (in_hand)
        walk_to({_beside_guest()});
    else
        _take_walkway(diner->kitchen_machine()->out_zone->pos);
}

void DinerWaiter::_take_plates() {
    Pile *plates = diner->kitchen_pile();
    const int ready = plates ? plates->count_kind(DISH) : 0;
    if (ready == 0 || !_still_waits()) return _drop_claim();
    const int wanted = 1 + std::min(int(diner->waiting().size()), SPARE_PLATES);
    for (int i = 0; i < std::min(wanted, ready); i++) stack->add(plates->take(DISH));
    Sfx::inst->play_at("worker_pick", get_global_position(), get_instance_id());
    state = TO_GUEST;
    _take_walkway(_beside_guest());
}

void DinerWaiter::_hand_over() {
    if (Item *plate = Object::cast_to<Item>(stack->take(DISH))) {
        diner->serve(claim, plate);
        work_done();
    }
    _drop_claim();
    timer = AFTER_SERVING_S;
}

void DinerWaiter::_take_walkway(const Vector3 &to) {
    walk_to({Vector3(get_position().x, 0, WALKWAY_Z), Vector3(to.x, 0, WALKWAY_Z), to});
}

Vector3 DinerWaiter::_beside_guest() const { return diner->seats[claim].pos + Vector3(0, 0, 0.9f); }

bool DinerWaiter::_still_waits() const {
    return claim >= 0 && diner->seats[claim].hungry() && diner->seats[claim].guest == claimed;
}

void DinerWaiter::_drop_claim() {
    if (_still_waits()) diner->seats[claim].claimed = false;
    claim = -1;
    state = IDLE;
}
