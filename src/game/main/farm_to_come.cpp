#include "src/game/loading.h"
#include "src/game/main.h"
#include "src/game/models.h"

#include <godot_cpp/classes/font_file.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>

// The farm itself is still being made. Until it is there, this file stands for it: PLAY leads through the loading
// screen back to the menu, with a friendly word.

static void greet(Node *menu) {
    CanvasLayer *layer = memnew(CanvasLayer);
    layer->set_layer(10);
    Label *label = memnew(Label);
    label->set_text("YOUR FARM OPENS SOON. THANK YOU FOR STOPPING BY!");
    label->set_horizontal_alignment(HORIZONTAL_ALIGNMENT_CENTER);
    label->set_autowrap_mode(TextServer::AUTOWRAP_WORD_SMART);
    label->add_theme_font_override("font", Models::font());
    label->add_theme_font_size_override("font_size", 34);
    label->add_theme_constant_override("outline_size", 12);
    label->add_theme_color_override("font_outline_color", Color("3e2210"));
    label->set_anchors_preset(Control::PRESET_TOP_WIDE);
    label->set_offset(SIDE_LEFT, 40);
    label->set_offset(SIDE_TOP, 40);
    label->set_offset(SIDE_RIGHT, -40);
    layer->add_child(label);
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
