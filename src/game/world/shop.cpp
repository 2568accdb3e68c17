#include "src/game/world.h"

#include "src/game/achievements.h"
#include "src/game/callable_helpers.h"
#include "src/game/hud.h"
#include "src/game/pet.h"
#include "src/game/player.h"
#include "src/game/sfx.h"
#include "src/game/tips.h"
#include "src/game/unlock_tile.h"
#include "src/game/wardrobe.h"
#include "src/texts.h"

static constexpr int EGG_LEAST_PRICE = 50, EGG_PRICE_A_LEVEL = 3;
static constexpr int EGGS_A_PLOT = 100; // an egg's price is at most the next land's price divided by this
// When eggs are sold together, each of the first ones brings a tenth more than the one before, up to double. Eggs
// beyond DOUBLE_EGGS bring the plain price again.
static constexpr int RISING_EGGS = 11, DOUBLE_EGGS = 30;
static constexpr double RISE_AN_EGG = .1; // of the price

static const char *const TOO_DEAR = "NOT ENOUGH MONEY";

bool World::_spend(int64_t price) {
    if (money < price) return false;
    if (price > 0) pay(price, player->get_global_position() + Vector3(0, 3, 0));
    return true;
}

void World::_bought(const String &news) {
    hud->toast(news, Hud::TOAST_SUCCESS);
    Sfx::inst->play("jingle_small");
    _save();
}

// ---- Outfits

String World::buy_outfit(const String &id) {
    if (outfits.has(id)) return "";
    if (!Wardrobe::OUTFITS().has(id)) return "NOT AVAILABLE";
    const Dictionary entry = Wardrobe::OUTFITS()[id];
    const int stars = entry.get("stars", 0);
    if (entry.has("coop")) return "PLAY WITH FRIENDS TO UNLOCK IT";
    if (achievements->stars() < stars) return vformat("NEEDS %d STARS FROM GOALS", stars);
    if (stars == 0 && !_spend(entry["price"])) return TOO_DEAR;

    outfits.push_back(id);
    achievements->set_state("outfit", outfits.size());
    set_outfit(id);
    _bought("NEW OUTFIT: " + String(entry["name"]) + "!");
    return "";
}

void World::set_outfit(const String &id) {
    if (!outfits.has(id)) return;
    outfit = id;
    player->set_look(Wardrobe::look(id));
    refresh_perks();
    _burst(player->get_position() + Vector3(0, 1.4f, 0), Color("f48fb1"));
    Sfx::inst->play("ui_toggle_on");
    hud->refresh_panel();
    _save();
}

// ---- Pets

String World::buy_pet(const String &kind) {
    if (pets.has(kind)) return "";
    if (!Wardrobe::PETS().has(kind)) return "NOT AVAILABLE";
    const Dictionary entry = Wardrobe::PETS()[kind];
    if (!_spend(entry["price"])) return TOO_DEAR;

    pets.push_back(kind);
    _spawn_pet(kind, true);
    hud->refresh_panel();
    _bought("NEW PET: " + String(entry["name"]) + "!");
    return "";
}

void World::_spawn_pet(const String &kind, bool burst) {
    if (pet_nodes.has(kind)) return;
    Pet *pet = memnew(Pet);
    pet->world = this;
    pet->kind = kind;
    add_child(pet);
    pet->place();
    pet_nodes[kind] = pet;
    if (burst) _burst(pet->get_position() + Vector3(0, .6f, 0), Color("ffd54f"));
}

bool World::pet_out(const String &kind) const { return pets.has(kind) && !pets_home.has(kind); }

String World::toggle_pet_home(const String &kind) {
    if (!pets.has(kind)) return "";
    const bool horse_is_loaded = player->stack_core->goods_count() > player->stack_core->capacity;
    if (pets_home.has(kind))
        pets_home.erase(kind);
    else if (kind == "horse" && horse_is_loaded)
        return "UNLOAD THE HORSE FIRST";
    else
        pets_home.push_back(kind);
    Sfx::inst->play("ui_toggle_on");
    hud->refresh_panel();
    _save();
    return "";
}

// ---- Horse and cart

String World::upgrade_horse() {
    if (horse_lv >= TOP_HORSE_LV) return "";
    if (!_spend(Wardrobe::HORSE_PRICE()[horse_lv + 1])) return TOO_DEAR;
    horse_lv++;
    _horse_gear();
    _bought(vformat("STRONGER HORSE! LV%d", horse_lv));
    return "";
}

String World::buy_cart() {
    if (cart_lv + 1 >= Wardrobe::CARTS().size()) return "";
    if (!can_pull(cart_lv + 1)) return "HORSE TOO WEAK";
    const Dictionary cart = Wardrobe::CARTS()[cart_lv + 1];
    if (!_spend(cart["price"])) return TOO_DEAR;
    cart_lv++;
    _horse_gear();
    _bought("NEW " + String(cart["name"]) + "!");
    return "";
}

void World::_horse_gear() {
    if (Pet *horse = vcast<Pet>(pet_nodes.get("horse", Variant()))) horse->set_gear(horse_lv, cart_lv);
    hud->refresh_panel();
}

// ---- Golden eggs

void World::add_gold_eggs(int n) {
    gold_eggs = MAX(0, gold_eggs + n);
    hud->set_gold(gold_eggs, n > 0);
    if (n > 0) tips->show("gold");
    _save();
}

int World::gold_egg_price() const {
    int price = EGG_LEAST_PRICE + EGG_PRICE_A_LEVEL * total_levels();
    for (const Variant &entry : pads.values())
        if (const UnlockTile *pad = vcast<UnlockTile>(entry); pad && !pad->done && pad->node["kind"] == "land")
            price = MIN(price, MAX(EGG_LEAST_PRICE, pad->cost / EGGS_A_PLOT));
    return int(std::lround(price / 10.0)) * 10;
}

int64_t World::gold_eggs_value(int n) const {
    const double rising = MIN(n, RISING_EGGS), wanted = MIN(n, DOUBLE_EGGS);
    const double prices = rising + RISE_AN_EGG / 2 * rising * (rising - 1) + 2 * (wanted - rising) + (n - wanted);
    return std::llround(gold_egg_price() * prices);
}
