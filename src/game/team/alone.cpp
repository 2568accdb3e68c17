// The team of somebody who plays alone. What he has earned with friends before stays his.

#include "src/game/coop.h"
#include "src/game/coop_ui.h"
#include "src/game/record.h"
#include "src/game/save.h"
#include "src/game/team_help.h"
#include "src/game/team_ui.h"
#include "src/game/world.h"

#include <godot_cpp/classes/tween.hpp>

static constexpr struct { const char *unlock, *outfit; } OUTFIT_OF[] = {{"friend", "bestie"}, {"captain", "captain"}};

bool FarmCoop::unlocked(const String &id) { return record::dictionary(Save::inst->coop, "un").has(id); }

void FarmCoop::apply_unlocks(World *world) {
    if (!world || world->visiting) return;
    for (const auto &[unlock, outfit] : OUTFIT_OF)
        if (unlocked(unlock) && !world->outfits.has(outfit)) world->outfits.append(outfit);
}

String FarmCoop::_mul_text(float factor) { return String::num(factor, 2).trim_suffix(".0"); }

TeamUI::TeamUI() = default;
TeamUI::~TeamUI() = default;
void TeamUI::_ready() {}
void TeamUI::_process(double) {}
void TeamUI::_input(const Ref<InputEvent> &) {}
void TeamUI::_notification(int) {}
void TeamUI::closed() {}
void TeamUI::show_chat(const String &) {}
bool TeamUI::want_bar() const { return false; }
void TeamUI::show_profile(const Callable &) {}
void CoopUI::fill_goals(Hud *) {}
void FarmCoop::_ready() {}
void FarmCoop::_process(double) {}
void TeamHelp::_ready() {}
void TeamHelp::_process(double) {}

void FarmCoop::on_trade(const String &, int, int64_t) {}
String FarmCoop::can_gift() { return ""; }
int64_t FarmCoop::gift_cash_max() { return 1000; }
void FarmCoop::gift_sent() {}
void FarmCoop::gift_back() {}
void FarmCoop::poke() {}
bool FarmCoop::active() const { return false; }
void FarmCoop::got_contrib(int, const Dictionary &) {}
void FarmCoop::got_week(const Dictionary &) {}
void FarmCoop::on_sold(const String &, int) {}
