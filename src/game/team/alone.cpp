// The team of somebody who plays alone. What he has earned with friends before stays his.

#include "src/game/coop.h"
#include "src/game/coop_ui.h"
#include "src/game/record.h"
#include "src/game/save.h"
#include "src/game/team_help.h"
#include "src/game/team_ui.h"
#include "src/game/world.h"

#include <godot_cpp/classes/tween.hpp>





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

