#include "src/game/world.h"

#include "src/game/album.h"
#include "src/game/callable_helpers.h"
#include "src/game/chance.h"
#include "src/game/hud.h"
#include "src/game/market.h"
#include "src/game/models.h"
#include "src/game/net.h"
#include "src/game/player.h"
#include "src/game/region_goals.h"
#include "src/game/sfx.h"
#include "src/game/truck_depot.h"

#include <godot_cpp/classes/box_mesh.hpp>
#include <godot_cpp/classes/cpu_particles3d.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

static constexpr int STAR_AT_ORDERS[] = {3, 8, 15}; // how many fast orders a depot needs for each star
static constexpr int STAR_PAYS_TIMES = 2;           // a star pays this many times the order's reward
static constexpr const char *STAR_LIT = "ffc107", *STAR_DARK = "455a64";
static constexpr const char *VICTORY_COLORS[] = {"ffd54f", "f06292", "4fc3f7", "81c784"};
static constexpr int VICTORY_BURSTS = 8;
static constexpr float VICTORY_SPREAD_M = 3; // round the player
static constexpr double VICTORY_CARD_AFTER_S = 1, BURST_GONE_AFTER_S = 1.5;

// --- Orders

void World::_build_truck(const Dictionary &node) {
    TruckDepot *yard = _add_truck_stop(node, node["id"], "TRUCK");
    if (!dock) dock = yard;
    depots.push_back(yard);
    stations[yard->id] = yard;
}

static void award_star(World &world, TruckDepot *depot, int64_t bonus) {
    const Vector3 at = depot->get_global_position();
    const String product = TraderMarket::name_of(depot->kinds[0]);
    world._show_stars(depot, true);
    world.gain(bonus, at + Vector3(0, 2, -14.35f)); // the money appears at the factory
    world.hud->toast(vformat("%s %d STARS! +$%s", product, depot->stars, Hud::fmt(bonus)), Hud::TOAST_SUCCESS);
    Sfx::inst->play("jingle_star");
    Sfx::inst->buzz(160);
    world._burst(Vector3(at.x, 3, -7.2f), Color(STAR_LIT));
}

void World::order_done(TruckDepot *depot, float mult, int64_t reward) {
    mission_event("order", "", 1);
    if (rgoals) rgoals->on_order(depot);
    if (album && depot->vip) album->find("r_vip");
    if (Net::inst->online())
        Net::inst->activity(depot->vip ? "FINISHED A VIP TRUCK ORDER" : "FINISHED A TRUCK ORDER", depot->vip ? 1 : 0);
    Sfx::inst->buzz(60);

    const bool fast_at_a_dock = mult >= 1 && !depot->kinds.is_empty();
    if (!fast_at_a_dock) return;
    const int stars = _stars_for(++depot->fast_orders);
    if (stars <= depot->stars) return;
    depot->stars = stars;
    award_star(*this, depot, STAR_PAYS_TIMES * reward);
}

int World::_stars_for(int fast_orders) {
    int stars = 0;
    for (const int needed : STAR_AT_ORDERS) stars += fast_orders >= needed;
    return stars;
}

void World::_show_stars(TruckDepot *depot, bool pop) {
    const Array stars = depot->get_meta("stars", Array());
    for (int i = 0; i < stars.size(); i++) {
        MeshInstance3D *star = vcast<MeshInstance3D>(stars[i]);
        star->set_material_override(Models::mat(Color(i < depot->stars ? STAR_LIT : STAR_DARK), .3f, false));
        if (!pop || i != depot->stars - 1) continue;
        star->set_scale(Vector3(2.5f, 2.5f, 2.5f));
        star->create_tween()
            ->tween_property(star, "scale", Vector3(1, 1, 1), .5)
            ->set_trans(Tween::TRANS_BACK)
            ->set_ease(Tween::EASE_OUT);
    }
}

String World::vip_extra(const String &kind) const {
    Array others;
    for (const Variant &entry : docks) {
        const String shipped = vcast<TruckDepot>(entry)->kinds[0];
        if (shipped != kind && !others.has(shipped) && market->is_made(shipped)) others.push_back(shipped);
    }
    return others.is_empty() ? String() : String(others.pick_random());
}

Dictionary World::_truck_done() const {
    Dictionary done;
    for (const Variant &entry : depots)
        if (const TruckDepot *yard = vcast<TruckDepot>(entry); yard && yard != dock) done[yard->id] = yard->orders_done;
    return done;
}

// --- Celebrations

void World::_burst(const Vector3 &pos, const Color &color) {
    Ref<BoxMesh> confetti;
    confetti.instantiate();
    confetti->set_size(Vector3(.14f, .14f, .04f));
    confetti->set_material(Models::mat(color, .5f, true));

    CPUParticles3D *burst = memnew(CPUParticles3D);
    burst->set_mesh(confetti);
    burst->set_amount(24);
    burst->set_lifetime(.9);
    burst->set_one_shot(true);
    burst->set_explosiveness_ratio(1);
    burst->set_direction(Vector3(0, 1, 0));
    burst->set_spread(70);
    burst->set_gravity(Vector3(0, -12, 0));
    burst->set_param_min(CPUParticles3D::PARAM_INITIAL_LINEAR_VELOCITY, 3);
    burst->set_param_max(CPUParticles3D::PARAM_INITIAL_LINEAR_VELOCITY, 6);
    burst->set_param_min(CPUParticles3D::PARAM_SCALE, .7f);
    burst->set_param_max(CPUParticles3D::PARAM_SCALE, 1.3f);
    burst->set_position(pos);
    add_child(burst);
    burst->set_emitting(true);
    after(burst, BURST_GONE_AFTER_S, [burst] { burst->queue_free(); });
}

void World::_victory() {
    won = true;
    Sfx::inst->play("jingle_victory");
    for (size_t i = 0; i < VICTORY_BURSTS; i++) {
        const float x = chance::within(VICTORY_SPREAD_M), z = chance::within(VICTORY_SPREAD_M);
        _burst(player->get_global_position() + Vector3(x, 2, z), Color(VICTORY_COLORS[i % std::size(VICTORY_COLORS)]));
    }
    after(this, VICTORY_CARD_AFTER_S, [this] { hud->open_when_free(callable_mp(hud, &Hud::show_victory)); });
}
