#include "src/game/farm_data.h"
#include "src/game/hud.h"

#define HUD_CONSTANT(Type, name, ...)                                                                                  \
    const Type &Hud::name() {                                                                                          \
        static const Type value = __VA_ARGS__;                                                                         \
        return value;                                                                                                  \
    }
#define HUD_COLOR(name, ...) HUD_CONSTANT(Color, name, Color(__VA_ARGS__))

static Array colors(std::initializer_list<const char *> codes) {
    Array made;
    for (const char *code : codes) made.push_back(Color(code));
    return made;
}

// clang-format off
// The HUD's frame, and questions
HUD_COLOR(INFO_FILL,      0.06f, 0.08f, 0.11f, 0.92f)
HUD_COLOR(INFO_EDGE,      "ffffff22")
HUD_COLOR(INFO_SEASON,    "b0bec5")
HUD_COLOR(INFO_EVENT,     "ffa000")
HUD_COLOR(INFO_EVENT_INK, "3e2723")
HUD_COLOR(FLY_MONEY,      "76ff03")
HUD_COLOR(PROMPT_ACCENT,  "3949ab")
HUD_COLOR(PROMPT_NO_EDGE, "90a4ae")
HUD_COLOR(PROMPT_NO_INK,  "546e7a")

// Sheets
HUD_COLOR(SH_BG,    "fff8e7")
HUD_COLOR(SH_EDGE,  "f5b301")
HUD_COLOR(SH_LINE,  "efdcb4")
HUD_COLOR(SH_RULE,  "f1e3c4")
HUD_COLOR(SH_INK,   "4e342e")
HUD_COLOR(SH_SOFT,  "8d6e63")
HUD_COLOR(SH_MUTED, "a1887f")
HUD_COLOR(SH_TAN,   "efe1c1")
HUD_COLOR(SH_CHIP,  "f6efe0")

// The room bar and visits
HUD_COLOR(ROOM_BACK,      0.07f, 0.09f, 0.12f, 0.82f)
HUD_COLOR(ROOM_BADGE,     "ffb300")
HUD_COLOR(ROOM_BADGE_INK, "3e2723")
HUD_COLOR(ROOM_TALK,      "c5f542")
HUD_COLOR(ROOM_NEW,       "e53935")
HUD_COLOR(ROOM_EXIT,      0.55f, 0.16f, 0.12f, 0.85f)
HUD_COLOR(ROOM_INK,       "37474f")
HUD_COLOR(ROOM_ACCENT,    "3949ab")
HUD_COLOR(ROOM_KICK,      "c62828")
HUD_COLOR(ROOM_MUTE,      "546e7a")
HUD_COLOR(ROOM_DM,        "8e24aa")
HUD_COLOR(VISIT_FILL,     0.102f, 0.137f, 0.494f, 0.92f)
HUD_CONSTANT(Array, ROOM_COLORS, // one for each player
             colors({"ef5350", "ab47bc", "42a5f5", "26a69a", "ffa726", "8d6e63", "ec407a", "9ccc65"}))
HUD_CONSTANT(Array, ROOM_NEWS_DOT, colors({"90a4ae", "42a5f5", "ffb300"}))              // by the importance of the news
HUD_CONSTANT(Array, ROOM_PING_COLORS, colors({"43a047", "fdd835", "e53935", "9e9e9e"})) // good, fair, poor, unknown
HUD_CONSTANT(Dictionary, THEME_SWATCH, D({{"mountains", Color("81a86b")}, {"desert", Color("e9c46a")},
                                          {"city", Color("90a4ae")}, {"volcano", Color("e57373")}}))

// Wooden boards: the alerts' chip, the minimap's frame
HUD_COLOR(WOOD,       "a1683a")
HUD_COLOR(WOOD_EDGE,  "6d4320")
HUD_COLOR(WOOD_SHADE, "4e2f16")
HUD_COLOR(WOOD_TEXT,  "fff6e0")

// An alert's rank, by its key up to the colon; 0 is the most urgent
HUD_CONSTANT(Dictionary, ALERT_RANK, D({{"v", 0}, {"b", 1}, {"h", 2}, {"s", 3}, {"m", 4}, {"mood", 5}, {"tip", 7}}))
HUD_CONSTANT(Array, ALERT_ROW, colors({"e53935", "ffa000", "90a4ae"})) // one colour for every three ranks

HUD_CONSTANT(Array, DENY, Array::make("NOT ENOUGH MONEY", "UNLOAD THE HORSE FIRST", "HORSE TOO WEAK",
                                      "NO FREE LAND: THE WHOLE FARM IS BUILT", "NO MONEY TO COLLECT"))
HUD_CONSTANT(Vector2, DECK_STEP, Vector2(12, 9))
HUD_CONSTANT(Vector3, PET_VIEW, Vector3(-1, 0.55f, -0.45f))
// clang-format on
