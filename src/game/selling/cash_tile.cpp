#include "src/game/money.h"

#include "src/game/chance.h"
#include "src/game/hud.h"
#include "src/game/item.h"
#include "src/game/models.h"
#include "src/game/pile.h"

#include <godot_cpp/classes/label3d.hpp>

static constexpr float THROW_HEIGHT_M = 1.2f, THROW_SCATTER_M = 0.2f;
static constexpr float QUICKEST_FLIGHT_S = 0.3f, SLOWEST_FLIGHT_S = 0.55f;

void CashTile::_bind_methods() {
    ClassDB::bind_method(D_METHOD("total"), &CashTile::total);
    ClassDB::bind_method(D_METHOD("add_money", "amount", "from", "unit"), &CashTile::add_money);
    ClassDB::bind_method(D_METHOD("add_quiet", "amount", "unit"), &CashTile::add_quiet);
    ClassDB::bind_method(D_METHOD("settle"), &CashTile::settle);
}

void CashTile::_ready() {
    const Color glow = Color("40e0d0");
    MeshInstance3D *rim = Models::box(Vector3(2, 0.06f, 2), glow, Vector3(0, 0.03f, 0), this, false);
    rim->set_material_override(Models::mat(glow, 0.6f, true));
    Models::box(Vector3(1.75f, 0.08f, 1.75f), Color("5f6670"), Vector3(0, 0.04f, 0), this, false);

    Node3D *mark = Models::baked("cash_mark", Models::fn_node(Models::bill), false);
    mark->set_position(Vector3(0, 0.08f, 0));
    mark->set_scale(Vector3(1.6f, 1, 1.6f));
    add_child(mark);

    pile = memnew(Pile);
    pile->cols = 2;
    pile->rows = 3;
    pile->spacing = Vector2(0.55f, 0.36f);
    pile->layer_h = 0.07f;
    pile->set_position(Vector3(0, 0.1f, 0));
    add_child(pile);
}

int64_t CashTile::total() const {
    int64_t sum = 0;
    for (const ItemCore *bill : bills) sum += bill->value;
    return sum;
}

void CashTile::add_money(int64_t amount, const Vector3 &from, int64_t unit) {
    while (amount > 0 && int(bills.size()) < max_bills) {
        const float x = chance::within(THROW_SCATTER_M), z = chance::within(THROW_SCATTER_M);
        Item *bill = Item::spawn("bill", from + Vector3(x, THROW_HEIGHT_M, z));
        bill->value = std::clamp<int64_t>(unit, 1, amount);
        amount -= bill->value;
        pile->add(bill, chance::between(QUICKEST_FLIGHT_S, SLOWEST_FLIGHT_S));
        bills.push_back(bill);
    }
    if (amount > 0) bills.back()->value += amount;
    _update_sign();
}

void CashTile::add_quiet(int64_t amount, int64_t unit) {
    quiet_unit = std::max<int64_t>(1, unit);
    if (bills.empty()) return add_money(amount, get_global_position(), amount);
    bills.back()->value += amount;
    _update_sign();
}

void CashTile::settle() {
    if (quiet_unit == 0) return;
    if (bills.empty() || int(bills.size()) >= max_bills || bills.back()->value <= quiet_unit) {
        quiet_unit = 0;
        return;
    }
    bills.back()->value -= quiet_unit;
    add_money(quiet_unit, get_global_position() + Vector3(0, 0.4f, 0), quiet_unit);
}

Item *CashTile::take_bill() {
    if (bills.empty()) return nullptr;
    bills.pop_back();
    _update_sign();
    return Object::cast_to<Item>(pile->take());
}

// Only a full tile needs a sign: its bills no longer show how much there is.
void CashTile::_update_sign() {
    const bool full = int(bills.size()) >= max_bills;
    if (full && !sign) sign = Models::label("", 44, Color("c5f542"), Vector3(0, 0.8f, -0.8f), this, true, 10);
    if (sign) sign->set_visible(full);
    if (full) sign->set_text("$" + Hud::fmt(total()));
}
