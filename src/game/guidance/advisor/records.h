#pragma once

#include "src/game/farm_data.h"
#include "src/game/places.h"

// Helpers for the adviser's source files: they write a fix, or read a node of the catalogue.

constexpr int WORTH_A_WALK = 4;          // the player is sent to a tray only if it holds at least this many goods
constexpr int WORTH_A_HELPER = 12;       // half a yard's tray; if this many goods pile up, there are too few carriers
constexpr float PECKISH_S = 3;           // a yard without feed for longer than this counts as the cause of a shortage
constexpr const char *TROUGHS = "@feed"; // the site id of the troughs

inline Dictionary fix_at(const String &text, const Vector3 &at = V3_INF) { return D({{"text", text}, {"at", at}}); }

// Whether the node is a hauler who brings `kind` to `site`.
inline bool serves(const Dictionary &node, const String &kind, const String &site) {
    return String(node.get("kind", "")) == "hauler" && Array(node.get("kinds", Array())).has(kind) &&
           String(node.get("dst", "")).split("|").has(site);
}
