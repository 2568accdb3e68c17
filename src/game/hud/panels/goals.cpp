#include "src/game/achievements.h"
#include "src/game/coop_ui.h"
#include "src/game/hud.h"
#include "src/game/hud/kit/boxes.h"
#include "src/game/meta_ui.h"
#include "src/game/world.h"

static constexpr int STAR_CORNERS = 10;    // five tips and five notches
static constexpr float STAR_NOTCH = 0.46f; // radius of the notches, as a share of the tips' radius
static constexpr float STAR_SHINE = 0.55f; // radius of the bright inner star, as a share of the whole star's

// ---- A star

StarBadge *StarBadge::make(bool lit, float size) {
    StarBadge *star = middle(at_least(untouchable<StarBadge>(), size, size));
    star->lit = lit;
    return star;
}

static PackedVector2Array star_corners(const Vector2 &centre, float radius) {
    PackedVector2Array corners;
    for (int i = 0; i < STAR_CORNERS; i++) {
        const float angle = float(Math::TAU) * float(i) / STAR_CORNERS;
        corners.append(centre + Vector2(std::sin(angle), -std::cos(angle)) * radius * (i % 2 ? STAR_NOTCH : 1));
    }
    return corners;
}

void StarBadge::_draw() {
    const Vector2 centre = get_size() / 2;
    const float radius = std::min(centre.x, centre.y) - 2;
    PackedVector2Array corners = star_corners(centre, radius);
    draw_colored_polygon(corners, Color(lit ? "ffc928" : "d5dde1"));
    draw_colored_polygon(star_corners(centre - Vector2(0.08f, 0.1f) * radius, STAR_SHINE * radius),
                         Color(lit ? "fff3b0" : "eef2f4"));
    corners.append(Vector2(corners[0]));
    draw_polyline(corners, Color(lit ? "e07b00" : "98a7af"), std::max(2.f, 0.12f * radius), true);
}

// ---- The STARS tab

static void achievement_row(Hud *hud, const Achievements &achievements, const Array &entry) {
    const String key = entry[0];
    const int tier = achievements.tier(key);
    const int64_t goal = Achievements::goal(entry, tier);
    const bool done = tier == Achievements::TIERS;
    const String count = vformat("%s / %s", Hud::fmt(std::min(achievements.count(key), goal)), Hud::fmt(goal));
    HBoxContainer *row =
        hud->_row(Achievements::goal_text(entry, tier), done ? String("DONE!") : count, done ? DONE_INK() : NOTE_INK());
    HBoxContainer *stars = put(row, hbox(6));
    for (int i = 0; i < Achievements::TIERS; i++) put(stars, StarBadge::make(i < tier, 46));
}

static void fill_stars(Hud *hud) {
    const Achievements &achievements = *hud->world->achievements.ptr();
    HBoxContainer *header = put(hud->panel_body, hbox(14, BoxContainer::ALIGNMENT_CENTER));
    put(header, Hud::_icon(Hud::_trophy_icon(), 132));
    put(header, StarBadge::make(true, 72));
    const String count = vformat("%d / %d", achievements.stars(), Achievements::max_stars() + achievements.bonus);
    put(header, untranslated(UI::label(count, 44, HEADING_INK())));
    const String rules =
        Lang::t("EVERY STAR PAYS CASH. 3RD STAR: A FREE BOOST.\n18 STARS: FARM KING OUTFIT   36 STARS: GOLDEN FARMER");
    hud->_note(rules.replace("   ", "\n"), NOTE_INK(), 23); // the two outfits don't fit on one line
    for (const Variant &entry : Achievements::LIST()) achievement_row(hud, achievements, entry);
}

// ---- The panel

// clang-format off
static constexpr struct {
    const char *name;
    void (*fill)(Hud *hud);
} TABS[] = {
    { "STARS", fill_stars },
    { "DAILY", MetaUI::fill_daily },
    { "AREA",  MetaUI::fill_area },
    { "ALBUM", MetaUI::fill_album },
    { "CO-OP", CoopUI::fill_goals },
};
// clang-format on

void Hud::_fill_goals() {
    for (const auto &tab : TABS)
        if (goals_tab == tab.name) return tab.fill(this);
    fill_stars(this);
}

void Hud::_show_goals() {
    Array names;
    for (const auto &tab : TABS) names.append(tab.name);
    _open_panel("GOALS", Color("fb8c00"), callable_mp(this, &Hud::_fill_goals), names, goals_tab,
                callable_mp(this, &Hud::show_goals_tab));
    goals_open = true;
}

void Hud::show_goals_tab(const String &tab) {
    goals_tab = tab;
    _show_goals();
}

void Hud::refresh_goals() {
    if (goals_open) _soft_refresh();
}
