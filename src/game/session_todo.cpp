#include "src/game/net.h"
#include "src/game/voice.h"

// Not written yet: session and voices are null or silent.

Net *Net::inst = nullptr;
void Net::_bind_methods() { ADD_SIGNAL(MethodInfo("avatar_ready", PropertyInfo(Variant::STRING, "hash"))); }
bool Net::in_game() const { return false; }

bool VoiceChat::speaking(int peer) const { return false; }
