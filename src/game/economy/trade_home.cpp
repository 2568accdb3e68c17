#include "src/game/trade_home.h"

#include "src/game/net.h"
#include "src/game/record.h"
#include "src/game/save.h"
#include "src/game/world.h"

World *TradeHome::live() { return Net::inst->away() ? nullptr : Net::inst->_live_world(); }

int64_t TradeHome::money() {
    const World *home = live();
    return home ? home->money : record::whole(Save::inst->own_farm(), "money");
}
