// The inbox without a web service: nothing arrives, and the board stays empty.

#include "src/game/inbox.h"

void FarmInbox::ask_board() { board.clear(); }
