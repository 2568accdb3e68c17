#include "src/game/callable_helpers.h"
#include "src/game/dev/switch_table.h"
#include "src/game/hud.h"
#include "src/game/hud/kit/boxes.h"
#include "src/game/hud/messages/lane_card.h"
#include "src/game/joystick.h"
#include "src/game/main.h"
#include "src/game/net.h"
#include "src/game/player.h"
#include "src/game/save.h"
#include "src/game/sfx.h"
#include "src/game/world.h"

#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/panel.hpp>
#include <godot_cpp/classes/timer.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

constexpr float TOP_MARGIN = 40, BOTTOM_MARGIN = 30; // controls are this far from the edge even without a notch
constexpr float NOTCH_GAP = 6;
constexpr float BAR_HEIGHT = 76;
constexpr int ZOOM_STEPS = 3;
constexpr double TASKS_SWITCH_S = 3, ZOOM_SWITCH_EVERY_S = 4;

Hud::Hud() = default;

// Cards still queued for the toast lane aren't in the tree, so nothing else would free them.
Hud::~Hud() {
    for (const Waiting &waiting : lane_queue)
        if (waiting.card) memdelete(waiting.card);
    if (friends_open && Net::inst) Net::inst->search(false); // else the search for games would outlive the sheet
}

void Hud::_bind_methods() {
    ADD_SIGNAL(MethodInfo("home_pressed"));
    ADD_SIGNAL(MethodInfo("save_pressed"));
    ClassDB::bind_method(D_METHOD("refresh_panel"), &Hud::refresh_panel);
    ClassDB::bind_method(D_METHOD("_fill_alerts"), &Hud::_fill_alerts);
}

// Controls added later are drawn on top.
void Hud::_ready() {
    _safe_insets();
    _build_root();
    _build_top_bar();
    _build_top_buttons();
    _build_zoom_button();
    _build_gift_chip();
    _build_alert_chip();
    _build_info_column();
    _build_hint();
    _build_layers();
    _build_lane(); // above the overlay, so that toasts show over an open panel
    _read_switches();
    get_viewport()->connect("size_changed", callable_mp(this, &Hud::_move_to_insets));
    Save::inst->connect("not_saved", fn(this, [this] { toast("GAME NOT SAVED", TOAST_REFUSAL); }));
}

// True also when a bot or a script steers the player, but not while the player follows a friend.
static bool is_steered(const World *farm) { return farm && !farm->following && farm->player->move_dir != Vector2(); }

void Hud::_process(double delta) {
    const float dt = float(delta);
    clock += dt;
    if (is_steered(world)) player_is_there();
    _open_next_card();
    _bank_tick(dt);
    _info_tick(dt);
    _friends_tick(dt);
    _room_tick(dt);
    _link_tick();
    if (prompt_box) _prompt_stack();
    _note_tick();
    _lane_tick(dt); // after the calls above, which may move controls that the toasts avoid
    _keyboard_fit();
    _update_next(dt);
    _hint_tick();
}

void Hud::_safe_insets() {
    const DisplayServer *display = DisplayServer::get_singleton();
    // On a desktop, the safe area leaves out task bars, but those don't cover the window.
    if (!display->has_feature(DisplayServer::FEATURE_VIRTUAL_KEYBOARD)) return;
    const int screen_height = display->screen_get_size().y;
    const Rect2i safe = display->get_display_safe_area();
    if (screen_height <= 0 || safe.size.y <= 0) return;
    const float units_per_pixel = get_viewport()->get_visible_rect().size.y / float(screen_height);
    const int below = screen_height - safe.position.y - safe.size.y;
    inset_top = MAX(0.f, float(safe.position.y) * units_per_pixel + NOTCH_GAP - TOP_MARGIN);
    inset_bottom = MAX(0.f, float(below) * units_per_pixel + NOTCH_GAP - BOTTOM_MARGIN);
}

// Keeps the controls at the top clear of the notch, and those at the bottom clear of the home bar.
void Hud::_move_to_insets() {
    const float top = inset_top, bottom = inset_bottom;
    _safe_insets();
    const float down = inset_top - top, up = inset_bottom - bottom;
    if (down == 0 && up == 0) return;
    bar_bottom += down;
    for (const Variant &child : root->get_children()) {
        Control *part = vcast<Control>(child);
        const float moved = part->get_anchor(SIDE_BOTTOM) == 0 ? down : part->get_anchor(SIDE_TOP) == 1 ? -up : 0;
        for (const Side side : {SIDE_TOP, SIDE_BOTTOM}) part->set_offset(side, part->get_offset(side) + moved);
    }
}

void Hud::_build_root() {
    root = untouchable<Control>();
    root->set_layout_direction(Control::LAYOUT_DIRECTION_LTR);
    root->set_anchors_preset(Control::PRESET_FULL_RECT);
    root->set_theme(UI::theme());
    add_child(root);
    joystick = put(root, memnew(Joystick));
    bar_bottom = inset_top + TOP_MARGIN + BAR_HEIGHT + 12;
}

static void pin_top_right(Control *control, float left, float right, float top) {
    control->set_anchors_preset(Control::PRESET_TOP_RIGHT);
    control->set_offset(SIDE_LEFT, left);
    control->set_offset(SIDE_RIGHT, right);
    control->set_offset(SIDE_TOP, top);
}

static Label *placed(Label *label, const Vector2 &position, const Vector2 &size) {
    label->set_position(position);
    label->set_size(size);
    return label;
}

void Hud::_build_top_buttons() {
    Button *pause = UI::button("", Color("42a5f5"), 34, Vector2(76, BAR_HEIGHT));
    UI::set_icon(pause, "pause", 34);
    pause->set_icon_alignment(HORIZONTAL_ALIGNMENT_CENTER);
    pin_top_right(pause, -286, -210, inset_top + TOP_MARGIN);
    pause->connect("pressed", fn(this, [this] { _show_pause(); }));

    menu_button = UI::button("MENU", Color("37474f"), 26, Vector2(184, BAR_HEIGHT));
    UI::set_icon(menu_button, "menu", 26);
    pin_top_right(menu_button, -200, -16, inset_top + TOP_MARGIN);
    menu_button->connect("pressed", fn(this, [this] { _set_menu(!menu_open); }));
    menu_badge = UI::label("!", 30, C_WHITE, 6);
    menu_badge->add_theme_stylebox_override("normal", with_margins(UI::flat(Color("e53935"), 20), 0, 0, 0, 0));
    put(menu_button, placed(menu_badge, Vector2(154, -12), Vector2(40, 40)))->hide();

    _add_control(pause);
    _add_control(menu_button);
}

// Beside the minimap, level with its upper edge.
void Hud::_build_zoom_button() {
    zoom_button = UI::button("", Color("26a69a"), 34, Vector2(108, 93));
    zoom_button->set_icon_alignment(HORIZONTAL_ALIGNMENT_CENTER);
    zoom_button->set_anchors_preset(Control::PRESET_CENTER_BOTTOM);
    zoom_button->set_position(Vector2(_map_w() / 2 - 59 + 10, -(_map_bottom() + MAP_HEIGHT)));
    zoom_button->set_tooltip_text("ZOOM");
    _add_control(zoom_button);
    _zoom_icon();

    // Each press zooms in by one step; after the closest comes the farthest again.
    zoom_button->connect("pressed", fn(this, [this] { _zoom_to((Save::inst->zoom + ZOOM_STEPS - 1) % ZOOM_STEPS); }));
    joystick->connect("zoomed", fn_args(this, [this](const Variant **arguments, int) {
                          if (overlay_free()) _zoom_to(CLAMP(Save::inst->zoom + int(*arguments[0]), 0, ZOOM_STEPS - 1));
                          return Variant();
                      }));
}

void Hud::_zoom_to(int step) {
    if (!world || step == Save::inst->zoom) return;
    world->zoom_step(step - Save::inst->zoom);
    _zoom_icon();
    Sfx::inst->play("ui_tap");
}

void Hud::_zoom_icon() { UI::set_icon(zoom_button, vformat("zoom%d", Save::inst->zoom), 34); }

void Hud::_build_hint() {
    hint = untouchable<Control>();
    hint->set_anchors_preset(Control::PRESET_CENTER_BOTTOM);
    hint->set_position(Vector2(0, -(_map_bottom() + MAP_HEIGHT + 24 + 100)));
    root->add_child(hint);
    Panel *ring = put(hint, untouchable<Panel>());
    ring->add_theme_stylebox_override("panel", UI::flat(Color(C_WHITE, 0.18f), 100, Color(C_WHITE, 0.8f), 5));
    ring->set_position(Vector2(-100, -100));
    ring->set_size(Vector2(200, 200));
    hint_dot = put(hint, placed(UI::label(U"●", 80, Color(C_WHITE, 0.95f), 6), Vector2(-50, -50), Vector2(100, 100)));
    put(hint, placed(UI::label("DRAG TO MOVE", 50, C_WHITE, 16), Vector2(-330, -194), Vector2(660, 80)));
}

void Hud::show_hint(bool on) { hint->set_visible(on); }

// Once the player has walked, whether because of this hint or the tutorial, the hint is never shown again.
void Hud::_hint_tick() {
    const bool by_keys = !Main::autoplay && world && world->player->move_dir != Vector2();
    if (joystick->moved || by_keys) Save::inst->moved = true;
    if (!hint->is_visible()) return;
    hint_dot->set_position(Vector2(std::sin(3 * clock) * 60 - 50, std::cos(2 * clock) * 20 - 50));
    if (Save::inst->moved || Main::autoplay) hint->hide();
}

void Hud::_build_layers() {
    right_column = untouchable<VBoxContainer>();
    pin_top_right(right_column, -296, -16, bar_bottom);
    right_column->set_h_grow_direction(Control::GROW_DIRECTION_BEGIN); // long lines grow to the left
    root->add_child(right_column);
    overlay = untouchable<Control>();
    overlay->set_anchors_preset(Control::PRESET_FULL_RECT);
    root->add_child(overlay);
}

void Hud::_read_switches() {
    if (switched_on("--uitest")) callable_mp(this, &Hud::_ui_test).call_deferred();
    if (switched_on("--tasks")) after(this, TASKS_SWITCH_S, [this] { _show_tasks(true); });
    if (!switched_on("--zoomtest")) return;
    Timer *timer = memnew(Timer);
    timer->set_wait_time(ZOOM_SWITCH_EVERY_S);
    timer->set_autostart(true);
    timer->connect("timeout", fn(this, [this] {
                       zoom_button->emit_signal("pressed");
                       UtilityFunctions::print("SOWBROOK zoom ", Save::inst->zoom);
                   }));
    add_child(timer);
}
