#include "src/game/callable_helpers.h"
#include "src/game/lang.h"
#include "src/game/loading.h"
#include "src/game/main.h"
#include "src/game/menu.h"
#include "src/game/title_scene.h"
#include "src/game/world.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/classes/v_box_container.hpp>
#include <godot_cpp/classes/viewport.hpp>

// The farm itself is still being made. Until it is there, this file stands for it: PLAY leads through the loading
// screen back to the menu, with a friendly word.

World *World::building = nullptr;
bool World::build_step() { return true; }
float World::build_frac() const { return 0; }
int World::unopened_gifts() const { return 0; }

static void when_gone(Main *main, uint64_t screen, const std::function<void()> &then) {
    auto look = [=] { ObjectDB::get_instance(screen) ? when_gone(main, screen, then) : then(); };
    main->get_tree()->create_timer(.05)->connect("timeout", fn(main, look));
}

// The new menu waits behind the loading screen. That one would take the title scene along when it goes.
void Main::_start_world() {
    _show_menu();
    screen->get_viewport()->gui_release_focus();
    TitleScene *scene = std::exchange(TitleScene::current, nullptr);
    auto greet = [this, scene] {
        TitleScene::current = scene;
        Menu *menu = Object::cast_to<Menu>(screen);
        Menu::_focus_first(menu->box);
        menu->toast(1, Lang::arabic() ? "مزرعتك هتفتح قريب. شكرًا على زيارتك!"
                                      : "YOUR FARM OPENS SOON. THANK YOU FOR STOPPING BY!");
    };
    for (const Variant &child : host->get_children())
        if (Loading *loading = vcast<Loading>(child)) when_gone(this, loading->get_instance_id(), greet);
}
