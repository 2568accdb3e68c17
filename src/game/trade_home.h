#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

class World;

using namespace godot;

// The own farm as a party to trades: the running farm at home, its saved record on a visit.
// Source: economy/trade_home.cpp.
class TradeHome : public RefCounted {
    GDCLASS(TradeHome, RefCounted)

public:
    static World *live(); // null while the player is away
    static int64_t money();

protected:
    static void _bind_methods() {}
};
