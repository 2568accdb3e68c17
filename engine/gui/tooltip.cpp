#include "engine/core/names.h"
#include "engine/gui/gui_state.h"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/classes/style_box_flat.hpp>
#include <godot_cpp/classes/theme.hpp>

namespace engine {

using namespace godot;

namespace {

constexpr double DELAY = 0.5; // seconds until a tooltip appears
constexpr int LAYER = 1024;   // above everything else

Control *find_owner(Control *control) {
    for (; control; control = control->get_parent_control()) {
        if (!control->get_tooltip_text().is_empty() && control->get_mouse_filter() != Control::MOUSE_FILTER_IGNORE)
            return control;
        if (control->get_mouse_filter() == Control::MOUSE_FILTER_STOP) break;
    }
    return nullptr;
}

} // namespace

void await_tooltip(Control *control) {
    if (!find_owner(control)) return;
    Callable show(control, ENGINE_NAME("_show_tooltip"));
    control->get_tree()
        ->create_timer(DELAY, true, false, true)
        ->connect(ENGINE_NAME("timeout"), show.bind(GuiState::of(control->get_viewport()).tooltip_wait));
}

void show_tooltip(Control *control, int wait) {
    if (!control->is_inside_tree()) return;
    Viewport *viewport = control->get_viewport();
    GuiState &state = GuiState::of(viewport);
    Control *owner = find_owner(control);
    if (wait != state.tooltip_wait || !owner) return;

    Label *label = memnew(Label);
    label->set_text(owner->get_tooltip_text());
    label->set_auto_translate(owner->can_auto_translate());
    Ref<StyleBoxFlat> box;
    box.instantiate();
    box->set_bg_color(Color(0.1f, 0.1f, 0.12f, 0.92f));
    box->set_corner_radius_all(5);
    box->set_content_margin_all(6);
    PanelContainer *panel = memnew(PanelContainer);
    panel->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
    panel->add_theme_stylebox_override("panel", box);
    label->add_theme_font_override("font", owner->get_theme_font("font"));
    label->add_theme_font_size_override("font_size", owner->get_theme_font_size("font_size"));
    panel->add_child(label);

    Vector2 size = panel->get_combined_minimum_size(), room = viewport->get_visible_rect().size;
    Vector2 place = viewport->get_mouse_position() + Vector2(12, 16);
    panel->set_position(place.min(room - size).max(Vector2()));
    CanvasLayer *layer = memnew(CanvasLayer);
    layer->set_layer(LAYER);
    layer->add_child(panel);
    owner->add_child(layer); // as in Godot: whoever looks through its children meets a tooltip, too
    state.tooltip = layer->get_instance_id();
}

void hide_tooltip(Viewport *viewport) {
    GuiState &state = GuiState::of(viewport);
    state.tooltip_wait++;
    if (Object *layer = ObjectDB::get_instance(state.tooltip)) static_cast<Node *>(layer)->queue_free();
    state.tooltip = 0;
}

} // namespace engine
