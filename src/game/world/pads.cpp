// The pad under the player takes their money; the HUD can also buy a pad outright.

#include "src/game/world.h"

#include "src/game/callable_helpers.h"
#include "src/game/clocks.h"
#include "src/game/hud.h"
#include "src/game/joystick.h"
#include "src/game/player.h"
#include "src/game/unlock_tile.h"
#include "src/mowstead.h"

static constexpr float HIRE_PAD_REACH = 1.5f; // metres
static constexpr float STILL_M_S = .5f;       // a slower player counts as standing, since players glide to a stop
static constexpr double SLOT_CHECK_EVERY_S = 30;
static constexpr const char *HIRE_KINDS[] = {"hauler", "workers", "crew", "guards", "waterman", "waiter", "carrier"};

static PackedVector3Array squares_of(const Array &pads) {
    PackedVector3Array squares;
    for (const Variant &entry : pads) {
        const UnlockTile *pad = vcast<UnlockTile>(entry);
        squares.push_back(pad ? Vector3(pad->get_position().x, pad->half(), pad->get_position().z) : Vector3());
    }
    return squares;
}

UnlockTile *World::pad_at(const Vector3 &p) {
    if (tile_list.size() != pads.size() || tile_squares.size() != pads.size()) {
        tile_list = pads.values();
        tile_squares = squares_of(tile_list);
    }
    const int index = Mowstead::square_at(tile_squares, p);
    return index < 0 ? nullptr : vcast<UnlockTile>(tile_list[index]);
}

int64_t World::price_at(const Vector3 &p) {
    const UnlockTile *pad = pad_at(p);
    return pad ? pad->remaining() : 0;
}

bool World::buys_on(const UnlockTile *pad) {
    return pad && pad == pad_at(player->get_position()) && (will_rest || pad->get_instance_id() == rests_on);
}

void World::_rest_on(const UnlockTile *pad) {
    if (UnlockTile *left = Object::cast_to<UnlockTile>(ObjectDB::get_instance(rests_on))) left->on_leave();
    rests_on = pad ? pad->get_instance_id() : 0;
    will_rest = false;
}

// The player pays only where they have walked and stopped themselves. If they are put, pushed or led onto a pad,
// stopped on it by a card, or the next pad appears under them, they pay nothing until they have walked again.
void World::_tile_tick(const Vector3 &pos, float dt) {
    const bool is_free = hud->joystick->may_steer(), walks = player->move_dir != Vector2();
    if (!is_free || walks) {
        _rest_on(nullptr);
        will_rest = is_free && !following;
    }
    UnlockTile *pad = pad_at(pos);
    if (will_rest && !walks && player->velocity.length() < STILL_M_S) _rest_on(pad);
    if (pad && pad->get_instance_id() == rests_on) pad->on_stand(this, dt);
}

String World::buy_tile(const String &id) {
    UnlockTile *pad = pad_of(id);
    if (!pad || pad->done) return "NOT AVAILABLE";
    const int rest = pad->remaining();
    if (money < rest) return "NOT ENOUGH MONEY";
    pay(rest, pad->get_global_position() + Vector3(0, 0.1f, 0));
    pad->paid = pad->cost;
    pad->_complete();
    return "";
}

static bool hires(const UnlockTile *pad) {
    const String kind = pad->node.get("kind", "");
    return std::ranges::any_of(HIRE_KINDS, [&](const char *hire) { return kind == hire; });
}

String World::hire_tile_at(const Vector3 &p) const {
    for (const String id : pads.keys()) {
        const UnlockTile *pad = pad_of(id);
        if (pad && !pad->done && ground_distance(pad->get_global_position(), p) <= HIRE_PAD_REACH && hires(pad))
            return id;
    }
    return "";
}

bool World::_room_left() {
    if (clocks::uptime_s() - slot_check_time > SLOT_CHECK_EVERY_S) {
        slot_check_time = float(clocks::uptime_s());
        room_free = !free_slot("eggs").is_empty();
    }
    return room_free;
}

bool World::land_waits(const UnlockTile *pad) {
    return String(pad->node.get("kind", "")) == "land" && String(pad->node.get("target", "")).begins_with("ext") &&
           _room_left();
}
