#include "src/game/security.h"

#include "src/game/callable_helpers.h"
#include "src/game/chance.h"
#include "src/game/dev/switch_table.h"
#include "src/game/farm_data.h"
#include "src/game/hud.h"
#include "src/game/models.h"
#include "src/game/player.h"
#include "src/game/producer.h"
#include "src/game/raids.h"
#include "src/game/sfx.h"
#include "src/game/world.h"

#include <godot_cpp/classes/label3d.hpp>

static constexpr float LEAST_PEACE_S = 170, MOST_PEACE_S = 280, TEST_PEACE_S = 25;
static constexpr float PREFERS_OPEN_POST = .75f; // share of the thieves who choose an unguarded post if there is one
static constexpr float SNEAKS_M_S = 4.4f, ESCAPES_M_S = 5.5f, FLEES_M_S = 8;
static constexpr float COMES_FROM_Z = -35, THROUGH_TREES_Z = -31.2f, TURNS_IN_Z = -20, GONE_AT_Z = -36;
static constexpr float STEALS_S = 6, GOOD_EVERY_S = .8f;
// A thief takes this much money per open area, or this many seconds of income if that is more, but at most this share
// of the player's money.
static constexpr double TAKES_AN_AREA = 60, TAKES_INCOME_OF_S = 45, TAKES_AT_MOST = .1;
static constexpr int64_t LEAST_REWARD = 20;
static constexpr int LOSS_TO_REWARD = 4;

void Thief::_ready() {
    build(FarmSecurity::THIEF_LOOK());
    Models::sphere(.32f, Color("8d6e4a"), Vector3(0, 1.15f, .42f), model, Vector3(1, 1.1f, .9f), 8)->set_name("Sack");
    speed = SNEAKS_M_S;
    set_process(true);
}

void Thief::_process(double delta) {
    step_path(float(delta));
    if (arrived() && is_set(looks_at)) face(looks_at - get_position(), float(delta));
    raids::hover(marker, this, 2.6f, !running_off);
}

bool FarmSecurity::_thieves_on() const {
    if (world->visiting || !world->sky) return false;
    const Dictionary node = FarmData::node("security");
    return !node.is_empty() && world->_req_ok(node);
}

bool FarmSecurity::thief_on(int post) const { return thief && !thief->running_off && thief_post == post; }

Vector3 FarmSecurity::thief_target() const {
    return thief_on(thief_post) && !_held(thief_post) ? thief->get_position() : V3_INF;
}

int64_t FarmSecurity::loss() const {
    const double wanted =
        std::max(TAKES_AN_AREA * double(world->open_regions.size()), TAKES_INCOME_OF_S * world->earn_rate);
    return int64_t(std::min(wanted, TAKES_AT_MOST * double(world->money)));
}

void FarmSecurity::_thief_tick(float dt) {
    if (!thief) {
        if (!_thieves_on() || !raids::comes(t_next, dt)) return;
        t_next = switched_on("--thief") ? TEST_PEACE_S : chance::between(LEAST_PEACE_S, MOST_PEACE_S);
        return _spawn_thief();
    }
    if (thief->running_off) {
        if (!thief->arrived()) return;
        thief->marker->queue_free();
        thief->queue_free();
        thief = nullptr;
    } else if (raids::caught(thief, world->player)) {
        chase_off("player");
    } else if (thief_state == STEALING) {
        _steal(dt);
    } else if (thief->arrived()) {
        thief_state = STEALING;
        steal_t = 0;
    }
}

// The yard with the most goods in its tray, on the post's stretch of the farm.
static Producer *richest_yard(const World *world, const FarmSecurity::Post &post) {
    Producer *richest = nullptr;
    for (const Variant &entry : world->producers) {
        Producer *yard = vcast<Producer>(entry);
        if (!yard || yard->get_position().x <= post.x0 || yard->get_position().x >= post.x1) continue;
        if (!richest || yard->tray->count() > richest->tray->count()) richest = yard;
    }
    return richest;
}

void FarmSecurity::_spawn_thief() {
    if (posts.empty()) posts = _layout(); // thieves come even before the farm has a security office
    if (posts.empty()) return;
    const Array open = open_posts();
    const bool careful = !open.is_empty() && chance::happens(PREFERS_OPEN_POST);
    thief_post = careful ? int(open[chance::index(open.size())]) : chance::index(std::ssize(posts));
    thief_house = richest_yard(world, posts[size_t(thief_post)]);
    thief_state = APPROACHING;
    stolen = 0;
    _send_thief(posts[size_t(thief_post)]);

    if (open.has(thief_post)) {
        world->hud->toast("A THIEF! NO GUARD THERE - CHASE HIM!", Hud::TOAST_WARNING);
        Sfx::inst->play("fox");
    }
    UtilityFunctions::print("SOWBROOK thief post=", thief_post, " open=", open,
                            " house=", thief_house ? thief_house->kind : String("-"));
}

void FarmSecurity::_send_thief(const Post &post) {
    const Vector3 goal = thief_house ? thief_house->take_zone->pos + Vector3(1, 0, .6f) : Vector3(post.x(), 0, -12);
    const float x = std::clamp(goal.x + chance::within(4), post.x0 + 2, post.x1 - 2);
    thief = memnew(Thief);
    thief->marker = raids::make_warning(world);
    if (thief_house) thief->looks_at = thief_house->tray->get_global_position();
    thief->set_position(Vector3(x, 0, COMES_FROM_Z));
    world->add_child(thief);
    thief->walk_to(Array::make(Vector3(x, 0, THROUGH_TREES_Z), Vector3(goal.x, 0, std::min(goal.z, TURNS_IN_Z)), goal));
}

// How many goods the thief tries to grab in the first `steal_t` seconds, however long the frames are.
static int grabs_until(float steal_t) { return int(std::min(steal_t, STEALS_S) / GOOD_EVERY_S); }

void FarmSecurity::_steal(float dt) {
    const int before = grabs_until(steal_t);
    steal_t += dt;
    for (int i = before; i < grabs_until(steal_t) && thief_house; i++) {
        if (!raids::snatch(thief_house, thief->get_position() + Vector3(0, 1.2f, .3f))) continue;
        stolen++;
        Sfx::inst->play_at("fox_steal", thief->get_position());
    }
    if (steal_t >= STEALS_S) _getaway();
}

void FarmSecurity::_run_off(ThiefState state, float speed) {
    thief_state = state;
    thief->running_off = true;
    thief->speed = speed;
    thief->walk_to(Array::make(Vector3(thief->get_position().x, 0, GONE_AT_Z)));
}

void FarmSecurity::_getaway() {
    _run_off(ESCAPING, ESCAPES_M_S);
    const int64_t cash = std::max<int64_t>(loss(), 0);
    world->money -= cash;
    world->player->money_stack->sync(world->money);
    world->hud->toast(stolen > 0 ? vformat("A THIEF STOLE $%s AND %d GOODS! HIRE GUARDS AT THE SECURITY OFFICE",
                                           Hud::fmt(cash), stolen)
                                 : vformat("A THIEF STOLE $%s! HIRE GUARDS AT THE SECURITY OFFICE", Hud::fmt(cash)),
                      Hud::TOAST_REFUSAL);
    world->mission_event("thief", "", 1);
    UtilityFunctions::print("SOWBROOK thief got away cash=", cash, " items=", stolen);
}

std::vector<UnderWay> FarmSecurity::under_way() const {
    if (!thief || thief->running_off || !thief_house) return {};
    return {{thief_house->tray, thief_house->kind, stolen}};
}

void FarmSecurity::chase_off(const String &by) {
    if (!thief || thief->running_off) return;
    _run_off(CHASED, FLEES_M_S);
    const Vector3 sack = thief->get_position() + Vector3(0, .8f, 0);
    if (thief_house) raids::give_back(thief_house, stolen, sack);
    Sfx::inst->play_at("lunch_whistle", thief->get_position());
    if (by == "guard") {
        world->hud->toast("YOUR GUARD CHASED A THIEF AWAY!", Hud::TOAST_SUCCESS);
    } else if (by == "player") {
        const int64_t reward = std::max(LEAST_REWARD, loss() / LOSS_TO_REWARD);
        world->gain(reward, sack);
        world->hud->toast("THIEF CHASED! +$" + Hud::fmt(reward), Hud::TOAST_SUCCESS);
        Sfx::inst->play("jingle_small");
    }
    UtilityFunctions::print("SOWBROOK thief chased by ", by);
}
