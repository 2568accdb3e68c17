#include "src/game/callable_helpers.h"
#include "src/game/farm_data.h"
#include "src/game/hud.h"
#include "src/game/hud/kit/boxes.h"
#include "src/game/mini_map.h"
#include "src/game/world.h"

static constexpr const char *PURPLE = "8e24aa";
static constexpr float ABOVE_MAP = 20;
static constexpr int BACK_HOME = -1; // passed instead of a slot to move a building back to its first place

static String move_title(const String &id) {
    return Lang::t("MOVE") + " " + Lang::t(FarmData::node(id).get("title", ""));
}

static Callable move_to(Hud *hud, const String &id, const String &area, int slot) {
    return fn(hud, [=] {
        hud->_clear_overlay();
        hud->world->move_building(id, area, slot);
    });
}

static Button *area_button(const String &area, bool is_home, bool stands_here, const Callable &move) {
    const String name = (is_home ? String(U"★ ") : String()) + Lang::t(MiniMap::short_name(area));
    const ButtonSpec spec = {name, Color(stands_here ? "ef6c00" : "43a047"), move, !move.is_valid()};
    Button *button = wide(wired(UI::button(spec.text, spec.color, 20, Vector2(136, 64)), spec));
    button->set_auto_translate(false);
    const Color grey(stands_here ? "ffb74d" : "cfd8dc");
    set_disabled_look(button, grey, grey.darkened(0.2f), 4, stands_here ? C_WHITE : Color("90a4ae"));
    if (spec.disabled) button->add_theme_constant_override("outline_size", 0);
    return button;
}

static void fill_move(Hud *hud, const String &id) {
    const World *world = hud->world;
    const String home = world->move_home(id), now = FarmData::node(id).get("region", "");
    const Dictionary lots = world->move_lots(id);

    hud->_note("TAP A REGION: THE HOUSE GOES ON A BACK LOT THERE, BEHIND THE OTHERS. IT KEEPS ITS LEVEL.", NOTE_INK(),
               23);
    GridContainer *areas = put(hud->panel_body, grid(4, 8, 8));
    for (const Dictionary region : FarmData::REGIONS()) {
        const String area = region["id"];
        if (area == "service") continue;
        const Callable move = lots.has(area) ? move_to(hud, id, area, lots[area]) : Callable();
        put(areas, area_button(area, area == home, area == now, move));
    }
    hud->_note(U"★ = ITS OWN REGION\nORANGE = WHERE IT IS NOW\nGREY = LOCKED OR FULL", NOTE_INK(), 20);
    if (world->moves.has(id))
        hud->_row("BACK TO WHERE IT WAS BUILT", "", DONE_INK(),
                  {{"MOVE", Color(PURPLE), move_to(hud, id, now, BACK_HOME)}});
}

void Hud::show_move(const String &kind, World *) {
    move_kind = kind;
    if (!move_panel) {
        move_panel = UI::button("", Color(PURPLE), 28, Vector2(420, 84));
        move_panel->connect("pressed", fn(this, [this] { _show_move(world); }));
        _add_above_map(move_panel, ABOVE_MAP);
    }
    move_panel->set_visible(!kind.is_empty());
    if (kind.is_empty()) return;
    if (next_button) next_button->set_visible(false); // both buttons use the same spot
    move_panel->set_text(move_title(kind));
    UI::pop(move_panel, 1.15f);
}

void Hud::_show_move(World *) {
    if (move_kind.is_empty()) return;
    if (move_panel) move_panel->set_visible(false);
    _open_panel(move_title(move_kind), Color(PURPLE), fn(this, [this, id = move_kind] { fill_move(this, id); }));
}
