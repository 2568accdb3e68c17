#include "src/game/avatar_view.h"
#include "src/game/hud/friends/pieces.h"
#include "src/game/hud/messages/lane_card.h"
#include "src/game/net.h"
#include "src/game/world.h"

#include <godot_cpp/classes/property_tweener.hpp>

#include <numbers>

using namespace friends;

static constexpr float BANNER_WIDTH = 680, BANNER_HEIGHT = 132;
static constexpr float DISC = 44;
static constexpr const char *WALK_ALONE = "WALK ALONE";
static constexpr double TURN_S = 1;
static constexpr float CONNECTED_AGAIN_S = 1.5f;

// ---- On a friend's farm

// The friend's picture, found by peer id and not by name: two friends may share a name.
static AvatarView *visited_face() {
    if (Net::inst->roster.has(World::visit_peer)) return Hud::_room_avatar(World::visit_peer, 40);
    AvatarView *stranger = at_least(memnew(AvatarView), 40, 40);
    stranger->setup("", "", C_WHITE, 0);
    return stranger;
}

static HBoxContainer *visit_title(const String &name) {
    const String title = UI::ltr(Lang::t(vformat("VISITING %s'S FARM", name)));
    HBoxContainer *row = hbox(10, BoxContainer::ALIGNMENT_CENTER);
    put(row, middle(visited_face()));
    put(row, untranslated(UI::label(title, UI::fitting_size(title, BANNER_WIDTH - 100, 28, 18), C_WHITE, 6)));
    mirror_in_arabic(row);
    return row;
}

// A button's icon gets only the space that the text leaves. `widest` is the longest text that the button will show.
static float width_with_icon(const String &widest, int font) {
    constexpr float MARGINS = 40, ICON_AND_GAP = 1.6f; // ICON_AND_GAP in font sizes
    return UI::text_width(Lang::t(widest), font) + ICON_AND_GAP * float(font) + MARGINS;
}

static Button *banner_button(const ButtonSpec &spec, const char *icon, int font, const Vector2 &size) {
    Button *made = UI::button(spec.text, spec.color, font, size);
    if (icon) UI::set_icon(made, icon, font);
    made->connect("pressed", spec.action);
    return made;
}

// `left` counts from the middle of the screen, `above` from its lower edge.
static void dock(Control *control, float left, float above, const Vector2 &size) {
    control->set_anchors_preset(Control::PRESET_CENTER_BOTTOM);
    control->set_offset(SIDE_LEFT, left);
    control->set_offset(SIDE_RIGHT, left + size.x);
    control->set_offset(SIDE_TOP, -above - size.y);
    control->set_offset(SIDE_BOTTOM, -above);
    control->set_h_grow_direction(Control::GROW_DIRECTION_BOTH);
    control->set_v_grow_direction(Control::GROW_DIRECTION_BEGIN);
}

void Hud::show_visit(const String &name, const Callable &on_home, const Callable &on_follow, const Callable &on_trade) {
    visiting = true;
    following = false;
    VBoxContainer *rows = vbox(6, BoxContainer::ALIGNMENT_CENTER);
    put(rows, visit_title(name));

    const Callable toggle = fn(this, [this, on_follow] { on_follow.call(!following); });
    HBoxContainer *actions = put(rows, hbox(10, BoxContainer::ALIGNMENT_CENTER));
    const auto size = [](const char *widest) { return Vector2(width_with_icon(widest, 24), 72); };
    put(actions, wide(banner_button({"TRADE", TRADE, on_trade}, nullptr, 24, size("TRADE"))));
    follow_button = put(actions, banner_button({"FOLLOW", VISIT, toggle}, "friends", 24, size(WALK_ALONE)));
    put(actions, banner_button({"BACK HOME", PLAIN, on_home}, "home", 24, size("BACK HOME")));
    mirror_in_arabic(actions);

    visit_banner = plate(padded(UI::flat(VISIT_FILL(), 28, UI::CREAM(), 4, 8), 16, 8, 8), rows);
    dock(visit_banner, -BANNER_WIDTH / 2, _dock_y(BANNER_WIDTH), Vector2(BANNER_WIDTH, BANNER_HEIGHT));
    _add_control(visit_banner);
    _layout_side();
}

// ---- Following the friend

void Hud::set_follow(bool on) {
    following = on;
    if (follow_button) follow_button->set_text(on ? WALK_ALONE : "FOLLOW");

    const bool needs_own_button = on && !world->visiting;
    if (needs_own_button && !stop_follow_button) {
        const char *text = "STOP FOLLOWING";
        const Vector2 size(width_with_icon(text, 26), 76);
        const Callable stop = fn(this, [this] { world->set_follow(false); });
        stop_follow_button = banner_button({text, STOP, stop}, "friends", 26, size);
        dock(stop_follow_button, zoom_button->get_offset(SIDE_LEFT) + zoom_button->get_size().x - size.x,
             _map_bottom() + MAP_HEIGHT + 14, size);
        _add_control(stop_follow_button);
    }
    if (stop_follow_button) stop_follow_button->set_visible(needs_own_button);
}

// ---- While the line is lost

// Whether the banner is still on the screen: the toast lane may have removed it.
bool Hud::_link_shown() const {
    const LaneCard *banner = Object::cast_to<LaneCard>(ObjectDB::get_instance(link_banner));
    return banner && !banner->leaving;
}

void Hud::_link_tick() {
    const bool lost = Net::inst->reconnecting();
    const bool wanted = lost && !friends_open; // the FRIENDS sheet shows the state itself, where the banner would be
    if (wanted && !_link_shown())
        _link_show();
    else if (!wanted && !link_lost && _link_shown())
        _link_done(!lost && Net::inst->state == Net::JOINED);
}

void Hud::_link_show() {
    PanelContainer *disc = UI::disc_icon(UI::LEVEL()[TOAST_WARNING], Ref<Texture2D>(), "refresh", DISC);
    disc->set_pivot_offset(Vector2(DISC, DISC) / 2);
    link_banner = lane_push(UI::toast_card(TOAST_WARNING, disc, "RECONNECTING...", _place_lane()), 0, "");
    disc->create_tween()->set_loops()->tween_property(disc, "rotation", 2 * std::numbers::pi, TURN_S)->from(0.0);
}

// Ends the banner. If the connection is not back, the session's own notes say why.
void Hud::_link_done(bool connected) {
    const ObjectID banner = std::exchange(link_banner, ObjectID());
    if (connected)
        lane_swap(banner, UI::toast_card(TOAST_SUCCESS, Variant(), "CONNECTED AGAIN!", _place_lane()),
                  CONNECTED_AGAIN_S);
    else
        lane_drop(banner);
}
