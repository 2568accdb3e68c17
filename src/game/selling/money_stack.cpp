#include "src/game/money.h"

#include "src/game/callable_helpers.h"
#include "src/game/item.h"
#include "src/game/models.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/property_tweener.hpp>

// The tiers of the money column, each used for amounts from `from` dollars. The column grows with the square root of
// the amount: it has `pieces` items for `worth` dollars, and at most `most`.
static constexpr struct Tier {
    const char *kind;
    int64_t from;
    double pieces, worth;
    int most;
} TIER_ROWS[] = {{"bill", 1, 1.9, 1, 60}, {"gold", 1'000, 48, 20'000, 48}, {"case", 20'000, 30, 200'000, 30}};

static constexpr float LEAVE_S = 0.25f, JOIN_S = 0.2f, MELT_IN_S = 0.18f, POOF_S = 0.15f;

const Array &MoneyStack::TIERS() {
    static const Array kinds = [] {
        Array list;
        for (const Tier &row : TIER_ROWS) list.append(row.kind);
        return list;
    }();
    return kinds;
}

Vector2i MoneyStack::shape_for(int64_t amount) {
    for (int tier = int(std::size(TIER_ROWS)) - 1; tier >= 0; tier--) {
        const Tier &row = TIER_ROWS[tier];
        if (amount < row.from) continue;
        const double pieces = std::ceil(row.pieces * std::sqrt(double(amount) / row.worth));
        return Vector2i(tier, int(std::min<double>(pieces, row.most)));
    }
    return Vector2i(-1, 0);
}

void MoneyStack::_ready() {
    _change_tier(tier);
    trail.last = get_global_position();
    set_process(true);
}

Vector3 MoneyStack::slot_global(int i) const { return get_global_transform().xform(slot(i)); }

Vector3 MoneyStack::top_global() const { return slot_global(int(items.size())) + Vector3(0, 0.1f, 0); }

void MoneyStack::catch_up() {
    trail.last = get_global_position();
    for (int i = 0; i < int(items.size()); i++) items[size_t(i)]->place(slot_global(i));
}

void MoneyStack::_change_tier(int to) {
    for (ItemCore *piece : items) _poof(piece);
    items.clear();
    tier = to;
    tier_h = Models::MONEY_HEIGHT()[TIERS()[tier]];
}

// The new piece starts from `arriving`, the item that brings the money. Without one, it pops up in its place.
Item *MoneyStack::_new_piece(const Item *arriving) {
    const String kind = TIERS()[tier];
    if (arriving) return Item::spawn(kind, arriving->get_global_position());
    Item *piece = Item::spawn(kind, slot_global(int(items.size())));
    piece->set_scale(Vector3(0.2f, 0.2f, 0.2f));
    Ref<Tween> pop = piece->create_tween()->set_trans(Tween::TRANS_BACK)->set_ease(Tween::EASE_OUT);
    pop->tween_property(piece, "scale", Vector3(1, 1, 1), JOIN_S);
    return piece;
}

int MoneyStack::sync(int64_t amount, Item *arriving, const Vector3 &to) {
    const Vector2i shape = shape_for(amount);
    const int wanted = shape.y;
    if (amount > 0 && shape.x != tier) _change_tier(shape.x);

    int removed = 0;
    for (; int(items.size()) > wanted; removed++) {
        ItemCore *piece = items.back();
        items.pop_back();
        is_set(to) ? fly_and_free(piece, to, LEAVE_S) : _poof(piece);
    }
    while (int(items.size()) < wanted) {
        const bool fits = arriving && arriving->kind == TIER_ROWS[tier].kind;
        Item *piece = fits ? std::exchange(arriving, nullptr) : _new_piece(arriving);
        piece->fly_to(slot_global(int(items.size())), JOIN_S);
        items.push_back(piece);
    }
    if (arriving) fly_and_free(arriving, top_global(), MELT_IN_S);
    return removed;
}

void MoneyStack::fly_and_free(ItemCore *item, const Vector3 &to, float flight_s) {
    item->fly_to(to, flight_s);
    after(item, flight_s, [item] { item->queue_free(); });
}

void MoneyStack::_poof(ItemCore *item) {
    // The item drifts up as it shrinks, because an item at rest is always drawn at a fixed size.
    item->follow_speed = 8;
    item->set_target(item->get_global_position() + Vector3(0, 0.2f, 0));
    Ref<Tween> shrink = item->create_tween();
    shrink->tween_property(item, "scale", Vector3(0.01f, 0.01f, 0.01f), POOF_S);
    shrink->tween_callback(fn(item, [item] { item->queue_free(); }));
}
