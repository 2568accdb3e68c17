#include "src/game/world.h"

#include "src/game/cinematic.h"
#include "src/game/hud.h"
#include "src/game/main.h"
#include "src/game/missions.h"
#include "src/game/player.h"
#include "src/game/sfx.h"
#include "src/game/trade_home.h"
#include "src/mowstead.h"

static constexpr float TRANSFER_EVERY_S = .055f, AUTOSAVE_EVERY_S = 20, MISSIONS_EVERY_S = .25f;

// However long a frame is, the timer is due only once.
static bool is_due(float &timer_s, float dt, float every_s) {
    timer_s += dt;
    if (timer_s < every_s) return false;
    timer_s = 0;
    return true;
}

void World::_process(double delta) {
    const float dt = float(delta);
    if (Main::autoplay) _time_frame();
    WalkerCore::tick_far(dt);
    Mowstead::slow_tick(dt);
    _refresh_missions(dt); // after the stations have sold
    _house_tick(dt);
    _trade_box_tick(dt);
    if (!visiting) _move_tick(dt);
    _print_statistics(dt);
    _ghost_tick();
    player->move_dir = _move_input(); // before the player, a child node, walks in this frame
    visiting ? _look_around(dt) : _play(dt);
    if (is_due(autosave_timer, dt, AUTOSAVE_EVERY_S)) _save(); // on a visit, only what is the player's own
    _follow_player(dt); // last: the nodes that are processed after the world use this view
}

void World::_play(float dt) {
    _end_absence(); // before the bank is processed
    const Vector3 at = player->get_position();
    _harvest(at);
    if (is_due(transfer_timer, dt, TRANSFER_EVERY_S)) _transfers(at);
    _collect_cash(at, dt);
    _tile_tick(at, dt); // after collecting, so that pads can take this frame's cash
    hud->set_money(money);
    _perk_tick(dt);
    _update_guide(dt);
}

// A guest changes nothing, and the HUD shows the money of their own farm.
void World::_look_around(float dt) {
    hud->set_money(TradeHome::money());
    _perk_tick(dt);
}

void World::_follow_player(float dt) {
    Sfx::inst->ear_pos = player->get_global_position();
    Sfx::inst->world = this;
    _update_camera(dt);
    cinematic->fly(dt);
    _update_view();
}

Vector2 World::_move_input() {
    if (friend_left) return Vector2();
    if (std::isfinite(debug_walk.x) || std::isfinite(debug_walk.y)) return debug_walk;
    if (Main::autoplay && !visiting) return _bot_input();
    const Vector2 own = _manual_input();
    if (following && own != Vector2()) set_follow(false);
    return following ? _follow_friend() : own;
}

// Shows changed missions at most every MISSIONS_EVERY_S. The first change after a pause is shown at once.
void World::_refresh_missions(float dt) {
    missions_timer -= dt;
    if (!missions_dirty || missions_timer > 0) return;
    missions_timer = MISSIONS_EVERY_S;
    missions_dirty = false;
    hud->set_missions(missions->list);
}
