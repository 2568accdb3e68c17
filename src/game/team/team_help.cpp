#include "src/game/team_help.h"

#include "src/game/callable_helpers.h"
#include "src/game/dev/switch_table.h"
#include "src/game/hud.h"
#include "src/game/hud/kit/boxes.h"
#include "src/game/net.h"
#include "src/game/record.h"
#include "src/game/trade_home.h"
#include "src/game/world.h"

#include <godot_cpp/classes/h_slider.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

static constexpr float LOOK_EVERY_S = 5, ASK_AGAIN_S = 360;
// Help with goods is suggested only if the player has at least SPARE_GOODS of them. The slider for the amount starts at
// USUAL_GOODS.
static constexpr int SPARE_GOODS = 5, USUAL_GOODS = 10;
// The highest price, as a multiple of the fair price, and the number of slider steps up to the fair price.
static constexpr int DEAREST = 3, PRICE_STEPS = 10;
static constexpr int SAMPLE_STOCK = 34;
static constexpr double SAMPLE_SUGGESTION_S = 4, SAMPLE_SALE_S = 7;

void TeamHelp::_ready() {
    if (!switched_on("--helptest")) return;
    const Need sample = {"", "SARA", "flour"};
    after(this, SAMPLE_SUGGESTION_S, [this, sample] {
        world->hud->_clear_overlay();
        _suggest(sample, SAMPLE_STOCK);
    });
    after(this, SAMPLE_SALE_S, [this, sample] {
        world->hud->_clear_overlay();
        _amount(sample, SALE);
    });
}

// ---- Looking for somebody to help

void TeamHelp::_process(double delta) {
    if ((timer -= float(delta)) > 0) return;
    timer = LOOK_EVERY_S;
    const Net &net = *Net::inst;
    if (!net.in_game() || net.away() || world->visiting || !world->hud->may_interrupt()) return;
    for (const int peer : net.roster.keys())
        if (peer != net.my_id() && net.can_trade_with(peer) && !net.lost(peer) && _suggest_for(peer)) return;
}

bool TeamHelp::_suggest_for(int peer) {
    const Net &net = *Net::inst;
    for (const String &kind : record::text(net.member(peer), "nd").split(",", false)) {
        const int have = World::tradeable(kind) ? TradeHome::have(kind) : 0;
        const String key = net.tok_of(peer) + "|" + kind;
        if (have < (Net::is_animal(kind) ? 1 : SPARE_GOODS)) continue;
        if (asked.has(key) && Net::now() - float(asked[key]) < ASK_AGAIN_S) continue;
        asked[key] = Net::now();
        _suggest({net.tok_of(peer), net.name_of(peer), kind}, have);
        return true;
    }
    return false;
}

// ---- The two questions

void TeamHelp::_suggest(const Need &need, int have) {
    const auto help_by = [&](Way way) { return fn(this, [this, need, way] { _amount(need, way); }); };
    world->hud->_prompt(PROMPT_ID, vformat("%s NEEDS %s - CAN YOU HELP?", need.name, World::trade_name(need.kind)),
                        "GIFT", "LATER", help_by(GIFT), Callable(),
                        {.icon = Hud::_trade_icon(need.kind),
                         .sub = vformat(String(U"YOU HAVE %d · SEND A GIFT OR SELL IT"), have),
                         .alt = ButtonSpec{"SELL", Color("ef6c00"), help_by(SALE)}});
    UtilityFunctions::print("NETTEST help suggest ", need.name, " ", need.kind, " have=", have);
}

// Returns the line of text above the slider, which shows its value.
static Label *add_slider(VBoxContainer *body, HSlider *slider) {
    Label *line = put(body, UI::label("", 26, Hud::ROOM_INK()));
    put(body, slider);
    return line;
}

// `price` is null for a gift.
static VBoxContainer *sliders_of(HSlider *amount, HSlider *price) {
    VBoxContainer *body = vbox(4);
    Label *amount_line = add_slider(body, amount), *price_line = price ? add_slider(body, price) : nullptr;
    const Callable write = fn(body, [=] {
        const int64_t n = int64_t(amount->get_value()), each = price ? int64_t(price->get_value()) : 0;
        amount_line->set_text(vformat("AMOUNT: %d", n));
        if (price)
            price_line->set_text(vformat(String(U"PRICE: $%s EACH · $%s IN ALL"), Hud::fmt(each), Hud::fmt(n * each)));
    });
    amount->connect("value_changed", write);
    if (price) price->connect("value_changed", write);
    write.call();
    return body;
}

void TeamHelp::_amount(const Need &need, Way way) {
    const int have = need.token.is_empty() ? SAMPLE_STOCK : TradeHome::have(need.kind);
    const int most = std::clamp(have, 1, Net::max_count(need.kind)), fair = int(Hud::_fair_price(need.kind, 1));
    HSlider *amount = Hud::slider(1, most, 1, Net::is_animal(need.kind) ? 1 : std::min(most, USUAL_GOODS));
    HSlider *price = way == SALE ? Hud::slider(0, DEAREST * fair, std::max(1, fair / PRICE_STEPS), fair) : nullptr;

    // The sliders still exist here: they are freed with the card, at the end of the frame in which the player answers.
    const Callable send = fn(this, [this, need, way, amount, price] {
        const int n = int(amount->get_value());
        _send(need, way, n, price ? n * int64_t(price->get_value()) : 0);
    });
    world->hud->_prompt(
        PROMPT_ID, vformat(way == SALE ? "SELL %s TO %s" : "GIFT %s TO %s", World::trade_name(need.kind), need.name),
        "SEND", "BACK", send, fn(this, [this, need, have] { _suggest(need, have); }),
        {.icon = Hud::_trade_icon(need.kind),
         .sub = vformat("YOU HAVE %d", have),
         .body = sliders_of(amount, price),
         .answers_itself = false});
}

void TeamHelp::_send(const Need &need, Way way, int n, int64_t total) {
    Hud &hud = *world->hud;
    if (need.token.is_empty()) {
        hud.toast(way == SALE ? "SOLD (TEST)" : "GIFT SENT (TEST)", Hud::TOAST_SUCCESS);
        return UtilityFunctions::print("NETTEST help send sell=", way == SALE, " n=", n, " price=", total);
    }
    Net &net = *Net::inst;
    const int peer = net._key_of_tok(need.token);
    const String refusal = way == SALE ? net.offer(peer, "sell", need.kind, n, total) : net.gift(peer, need.kind, n);
    if (!refusal.is_empty())
        hud.toast(refusal, Hud::TOAST_WARNING);
    else if (way == SALE)
        hud.toast(vformat("WAITING FOR %s...", need.name));
    else
        hud.toast(vformat("GIFT SENT TO %s!", need.name), Hud::TOAST_SUCCESS);
}
