#include "src/game/callable_helpers.h"
#include "src/game/lang.h"
#include "src/game/loading.h"
#include "src/game/menu.h"
#include "src/game/title_scene.h"
#include "src/game/world.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/texture_rect.hpp>

// The farm itself is still being made. Until it is there, this file stands for it: a world that shows the title scene
// while the loading screen fades, and then asks for the menu with a friendly word.

void World::_ready() {
    building = this;
    CanvasLayer *layer = memnew(CanvasLayer);
    add_child(layer);
    TextureRect *picture = TitleScene::backdrop(get_parent());
    layer->add_child(picture);
    Menu::shades(picture);

    TitleScene *scene = std::exchange(TitleScene::current, nullptr); // the loading screen would take it along
    auto leave_when_loaded = [this, scene] {
        for (const Variant &sibling : get_parent()->get_children())
            if (vcast<Loading>(sibling)) return;
        TitleScene::current = scene;
        emit_signal("go_menu");
        Menu::toast(get_parent(), 1,
                    Lang::arabic() ? "مزرعتك هتفتح قريب. شكرًا على زيارتك!"
                                   : "YOUR FARM OPENS SOON. THANK YOU FOR STOPPING BY!");
    };
    get_tree()->connect("process_frame", fn(this, leave_when_loaded));
}

bool World::build_step() {
    building = nullptr;
    emit_signal("built");
    return true;
}

float World::build_frac() const { return 0; }
void World::save_now() {}
int World::unopened_gifts() const { return 0; }
