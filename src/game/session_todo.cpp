#include "src/game/net.h"
#include "src/game/sfx.h"
#include "src/game/voice.h"

// Not written yet: sounds, session and voices are null or silent.

Sfx *Sfx::inst = nullptr;
void Sfx::play(const String &id, double pitch_jitter, double min_gap, double vol_db) {}

Net *Net::inst = nullptr;
void Net::_bind_methods() { ADD_SIGNAL(MethodInfo("avatar_ready", PropertyInfo(Variant::STRING, "hash"))); }

bool VoiceChat::speaking(int peer) const { return false; }
