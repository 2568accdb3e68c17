#include "src/game/main.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

// Draws the game into a viewport of the pictures' size instead of the window, laid out as in a window of that size.
void Main::_open_shot_view() {
    DirAccess::make_dir_recursive_absolute(shots_dir);
    const Vector2i base = ui_base(shot_size);
    const int64_t width = shot_size.x, height = shot_size.y;
    const bool is_narrow = width * base.y <= height * base.x; // then the layout keeps its width and gets taller
    shot_view = memnew(SubViewport);
    shot_view->set_size(shot_size);
    shot_view->set_size_2d_override(is_narrow ? Vector2i(base.x, int(height * base.x / width))
                                              : Vector2i(int(width * base.y / height), base.y));
    shot_view->set_size_2d_override_stretch(true);
    shot_view->set_update_mode(SubViewport::UPDATE_ALWAYS);
    shot_view->set_msaa_3d(Viewport::MSAA_2X);
    shot_view->set_scaling_3d_scale(get_tree()->get_root()->get_scaling_3d_scale());
}

// Runs only while pictures are taken; counts real time.
void Main::_process(double delta) {
    shot_timer += float(delta / MAX(0.01, Engine::get_singleton()->get_time_scale()));
    if (shot_timer >= shot_every) _take_shot();
}

void Main::_take_shot() {
    const Ref<Image> picture = shot_view->get_texture()->get_image();
    if (picture.is_null()) return; // nothing drawn yet
    shot_timer = 0;
    shot_count++;
    const String file = vformat("%s/shot_%03d.png", shots_dir, shot_count);
    if (picture->save_png(file) != OK) UtilityFunctions::push_error("Can't save ", file);
    if (const Camera3D *camera = shot_view->get_camera_3d())
        UtilityFunctions::print("shot ", shot_count, " cam ", camera->get_global_position(), " fov ", camera->get_fov(),
                                " cur ", camera->get_name());
}
