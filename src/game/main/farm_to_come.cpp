#include "src/game/lang.h"
#include "src/game/loading.h"
#include "src/game/main.h"
#include "src/game/ui.h"

#include <godot_cpp/classes/center_container.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>

// The farm itself is still being made. Until it is there, this file stands for it: PLAY leads through the loading
// screen back to the menu, with a friendly word.

static void greet(Node *menu) {
    CanvasLayer *layer = memnew(CanvasLayer);
    layer->set_layer(10);
    CenterContainer *top = memnew(CenterContainer);
    top->set_anchors_preset(Control::PRESET_TOP_WIDE);
    top->set_offset(SIDE_TOP, 24);
    top->set_theme(UI::theme());
    top->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
    const String words =
        Lang::arabic() ? "مزرعتك هتفتح قريب. شكرًا على زيارتك!" : "YOUR FARM OPENS SOON. THANK YOU FOR STOPPING BY!";
    top->add_child(UI::toast_card(1, Variant(), words, 660, true));
    layer->add_child(top);
    menu->add_child(layer);
    menu->get_tree()->create_timer(6)->connect("timeout", Callable(layer, "queue_free"));
}

// The loading screen takes the title scene along when it goes, so the new menu waits for that.
void Main::_start_world() {
    for (const Variant &child : host->get_children())
        if (Object::cast_to<Loading>(child)) {
            get_tree()->create_timer(0.05)->connect("timeout", Callable(this, "_start_world"));
            return;
        }
    _show_menu();
    greet(screen);
}
