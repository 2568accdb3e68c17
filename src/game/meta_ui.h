#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/classes/texture2d.hpp>

class Hud;

using namespace godot;

// The tabs DAILY, AREA and ALBUM of the GOALS panel; each appends its rows to the open panel.
// (hud/panels/goals_tabs.cpp)
class MetaUI : public RefCounted {
    GDCLASS(MetaUI, RefCounted)

public:
    static int album_page; // kept while the program runs

    static void fill_daily(Hud *hud);
    static void fill_area(Hud *hud);
    static void fill_album(Hud *hud);

    static Ref<Texture2D> _cal_icon(int day);
    static Ref<Texture2D> _sticker(const String &id);

protected:
    static void _bind_methods() {}
};
