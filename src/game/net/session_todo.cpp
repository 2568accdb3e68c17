#include "src/game/net.h"
#include "src/game/voice.h"

// Not written yet: session and voices are null or silent.

Net *Net::inst = nullptr;
void Net::_bind_methods() {
    ADD_SIGNAL(MethodInfo("avatar_ready", PropertyInfo(Variant::STRING, "hash")));
    ADD_SIGNAL(
        MethodInfo("visit_ready", PropertyInfo(Variant::INT, "peer"), PropertyInfo(Variant::DICTIONARY, "farm")));
}
bool Net::in_game() const { return false; }

bool VoiceChat::speaking(int peer) const { return false; }
