#include "src/game/avatar_view.h"
#include "src/game/coop.h"
#include "src/game/coop_ui.h"
#include "src/game/farm_data.h"
#include "src/game/hud/friends/pieces.h"
#include "src/game/net.h"
#include "src/game/producer.h"
#include "src/game/record.h"
#include "src/game/trade_home.h"
#include "src/game/world.h"
#include "src/texts.h"

#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/viewport.hpp>

using namespace friends;

static constexpr const char *ANIMAL_KINDS[] = {"a:egg", "a:hen", "a:milk", "a:calf", "a:fish"};
static constexpr int LARGE_STEP = 10;
static constexpr int PRICE_DIGITS = 9;

// ---- Kinds, amounts and prices

Array Hud::_trade_kinds() {
    Array kinds = FarmData::PRICE().keys();
    for (const char *kind : ANIMAL_KINDS) kinds.append(kind);
    return kinds;
}

int64_t Hud::_fair_price(const String &kind, int n) { return FarmCoop::fair_value(kind, n); }

void Hud::_set_trade_amount(int64_t wanted, int64_t most) {
    trade_amount = std::max<int64_t>(std::min(wanted, most), 1);
}

static bool is_selling(const Hud &hud) { return hud.trade_mode == "SELL"; }

// How many of this kind the player has to sell or, when buying, has room for.
static int stock(const Hud &hud, const String &kind) {
    return is_selling(hud) ? TradeHome::have(kind) : TradeHome::room(kind);
}

static int64_t fair_price(const Hud &hud, const String &kind, int n) {
    return is_selling(hud) ? TradeHome::fair_price(kind, n) : Hud::_fair_price(kind, n);
}
static int64_t fair_price(const Hud &hud) { return fair_price(hud, hud.trade_kind, int(hud.trade_amount)); }
static void propose_price(Hud &hud) { hud.trade_amount_text = hud.trade_proposed = itos(fair_price(hud)); }

static void limit_amount(Hud &hud, int64_t wanted) {
    hud._set_trade_amount(wanted, std::min(stock(hud, hud.trade_kind), Net::max_count(hud.trade_kind)));
}

static void choose(Hud &hud, int64_t amount) {
    limit_amount(hud, amount);
    propose_price(hud);
}

void Hud::open_trade(int peer, const String &mode) { open_help(peer, "", mode); }

void Hud::open_help(int peer, const String &kind, const String &mode) {
    if (!Net::inst->roster.has(peer)) return;
    _show_friends();
    trade_peer = peer;
    trade_mode = String(mode); // a copy, as `mode` may be trade_mode itself
    trade_kind = kind;
    if (!kind.is_empty()) {
        _set_trade_amount(LARGE_STEP, TradeHome::have(kind));
        propose_price(*this);
    }
    refresh_panel();
}

// ---- The list

static String stock_line(const Hud &hud, const String &kind, int count) {
    const bool animal = Net::is_animal(kind);
    const String text = is_selling(hud) ? vformat("YOU HAVE %d", count)
                        : animal        ? vformat("ROOM FOR %d", count)
                                        : String("YOUR FARM USES IT");
    // Animals are traded by levels of their yard, and one level may stand for several animals.
    const int a_level = animal ? int(Array(Producer::INFO()[kind.trim_prefix("a:")])[2]) : 1;
    return a_level > 1 ? text + vformat(String(U" · 1 = %d %s"), a_level, World::trade_name(kind)) : text;
}

static void add_kind(Hud &hud, GridContainer *tiles, const String &kind, int count) {
    const Callable pick = hud._then_refresh([&hud, kind] {
        hud.trade_kind = kind;
        choose(hud, 1);
        hud._scroll_sheet(1); // down to the amount and the price
    });
    VBoxContainer *tile = Hud::_tile(tiles, kind == hud.trade_kind, pick, TRADE, WAITING.fill);
    put(tile, picture_box(Hud::_trade_icon(kind), Vector2(0, 70)));
    const String name = World::trade_name(kind);
    // The largest size at which the longest word stays whole.
    const int size = unbroken_size(Lang::t(name).replace(" ", "\n"), 150, 23, 17);
    centred_line(tile, name, size, Hud::SH_INK());
    centred_line(tile, stock_line(hud, kind, count), 17, NOTE_INK());
    centred_line(tile, vformat("$%s EACH", Hud::fmt(fair_price(hud, kind, 1))), 17, DONE_INK());
}

static void add_list(Hud &hud, const String &name) {
    const bool selling = is_selling(hud);
    hud._section(vformat(selling ? "WHAT DO YOU WANT TO SELL TO %s?" : "WHAT DO YOU WANT TO BUY FROM %s?", name), "",
                 C_CLEAR);
    GridContainer *tiles = hud._grid();
    tiles->set_columns(3);
    for (const String kind : Hud::_trade_kinds())
        if (const int count = stock(hud, kind); count > 0) add_kind(hud, tiles, kind, count);
    if (tiles->get_child_count() == 0)
        centred_line(hud.panel_body, selling ? "NOTHING YET" : "YOUR FARM HAS NOTHING THAT USES MORE GOODS", 22,
                     Hud::SH_MUTED());
}

// ---- The offer

static HBoxContainer *amount_row(Hud &hud) {
    HBoxContainer *row = hbox(10);
    const auto add_step = [&](int step) {
        const Callable change = hud._then_refresh([&hud, step] { choose(hud, hud.trade_amount + step); });
        Button *stepper = button({vformat("%+d", step), step < 0 ? BACK : GO, change}, 25, 80);
        put(row, middle(at_least(stepper, std::abs(step) == LARGE_STEP ? 96 : 82, 80)));
    };
    add_step(-LARGE_STEP);
    add_step(-1);
    VBoxContainer *amount = put(row, wide(vbox(0)));
    put(amount, UI::label(itos(hud.trade_amount), 46, Hud::SH_INK()));
    put(amount, UI::label("AMOUNT", 17, Hud::SH_SOFT()));
    add_step(1);
    add_step(LARGE_STEP);
    return row;
}

static void send_offer(Hud &hud, int peer) {
    hud.get_viewport()->gui_release_focus();
    const String price = hud.trade_amount_text.strip_edges();
    if (!price.is_valid_int() || price.to_int() < 0) return hud.toast("TYPE A PRICE", Hud::TOAST_WARNING);

    const String refusal =
        Net::inst->offer(peer, hud.trade_mode.to_lower(), hud.trade_kind, int(hud.trade_amount), price.to_int());
    if (refusal.is_empty()) {
        hud.toast(vformat("WAITING FOR %s...", Net::inst->name_of(peer)));
        hud.trade_kind = String();
        hud._scroll_sheet(0); // up to the list with the new offer
    } else {
        hud.toast(refusal, Hud::TOAST_WARNING);
    }
    hud.refresh_panel();
}

// Called on each refresh, since the stock may have changed. A price that the player has not edited follows it.
static void follow_stock(Hud &hud) {
    limit_amount(hud, hud.trade_amount);
    if (hud.trade_amount_text == hud.trade_proposed) propose_price(hud);
}

static void add_composer(Hud &hud, const String &name) {
    follow_stock(hud);
    VBoxContainer *offer = white_card(hud, 24);
    line(offer, vformat(is_selling(hud) ? "SELL %s TO %s" : "BUY %s FROM %s", World::trade_name(hud.trade_kind), name),
         28, Hud::SH_INK());
    put(offer, amount_row(hud));
    line(offer, vformat("PRICE (FAIR PRICE ABOUT $%s)", Hud::fmt(fair_price(hud))), 21, NOTE_INK());
    const Callable typed = fn_text(&hud, [&hud](const String &text) { hud.trade_amount_text = text; });
    put(offer, Hud::_line_edit(hud.trade_amount_text, "$", true, typed))->set_max_length(PRICE_DIGITS);

    hud._foot({{"OTHER ITEM", BACK, hud._then_refresh([&hud] { hud.trade_kind = String(); })},
               {"SEND", GO, hud._for_member(hud.trade_peer, [&hud](int peer) { send_offer(hud, peer); })}});
}

// ---- The page

// Keeps the chosen goods when switching between SELL and GIFT, which both take from the player's stock.
static void change_mode(Hud &hud, const String &mode) {
    const bool from_own_stock = mode != "BUY" && hud.trade_mode != "BUY";
    hud.trade_mode = mode;
    if (from_own_stock && World::tradeable(hud.trade_kind) && TradeHome::have(hud.trade_kind) > 0)
        propose_price(hud);
    else
        hud.trade_kind = String();
    hud.refresh_panel();
}

static void add_header(Hud &hud, const String &name) {
    HBoxContainer *row = back_row(hud, [&hud] { hud.trade_peer = 0; });
    put(row, middle(Hud::_room_avatar(hud.trade_peer, 72)));
    VBoxContainer *lines = put(row, wide(middle(vbox(0))));
    line(lines, "TRADE WITH " + name, 30, TRADE);
    line(lines, CoopUI::trades_line(), 19, Hud::SH_SOFT());
    hud._seg({{"BUY", "BUY"}, {"SELL", "SELL"}, {"GIFT", "GIFT"}}, hud.trade_mode,
             fn_text(&hud, [&hud](const String &mode) { change_mode(hud, mode); }), TRADE);
}

static void add_waiting_offers(Hud &hud) {
    for (const Dictionary offer : Net::inst->pending_offers()) {
        if (int(offer["peer"]) != hud.trade_peer) continue;
        const char *pattern = offer["side"] == "buy" ? "WAITING: BUY %s FOR $%s" : "WAITING: SELL %s FOR $%s";
        line(card(hud, {WAITING.fill, Color("ffcc80")}),
             vformat(pattern, Net::gift_what(offer["kind"], offer["n"]), Hud::fmt(offer["price"])), 22,
             Color("8a4b12"));
    }
}

void Hud::_fill_trade() {
    const String name = Net::inst->name_of(trade_peer);
    add_header(*this, name);
    add_waiting_offers(*this);
    if (trade_mode == "GIFT") return _fill_card([&] { CoopUI::fill_gift(this, trade_peer, name); });
    add_list(*this, name);
    if (!trade_kind.is_empty()) add_composer(*this, name);
}
