#include "engine/core/names.h"
#include "engine/gui/shares.h"

#include <godot_cpp/classes/box_container.hpp>

namespace godot {

void BoxContainer::_bind_methods() {
    BIND_PROPERTY(BoxContainer, alignment);
    BIND_BOOL_PROPERTY(BoxContainer, vertical);
}

void BoxContainer::set_alignment(AlignmentMode mode) {
    if (alignment == mode) return;
    alignment = mode;
    queue_sort();
}
void BoxContainer::set_vertical(bool on) {
    if (vertical == on) return;
    vertical = on;
    update_minimum_size();
    queue_sort();
}

Vector2 BoxContainer::_get_minimum_size() const {
    Vector2 size;
    int count = 0, along = vertical;
    _each_child([&](const Control *child) {
        Vector2 minimum = child->get_combined_minimum_size();
        size[along] += minimum[along];
        size[!along] = MAX(size[!along], minimum[!along]);
        count++;
    });
    if (count) size[along] += real_t((count - 1) * get_theme_constant(ENGINE_NAME("separation")));
    return size;
}

void BoxContainer::_notification(int what) {
    if (what != NOTIFICATION_SORT_CHILDREN) return;
    int along = vertical;
    std::vector<engine::Track> tracks;
    tracks.reserve(size_t(get_child_count()));
    bool something_expands = false;
    real_t needed = 0;
    _each_child([&](const Control *child) {
        bool expands = (vertical ? child->get_v_size_flags() : child->get_h_size_flags()) & SIZE_EXPAND;
        tracks.push_back({child->get_combined_minimum_size()[along], expands});
        something_expands |= expands;
        needed += tracks.back().length;
    });
    if (tracks.empty()) return;
    real_t separation = real_t(get_theme_constant(ENGINE_NAME("separation")));
    real_t room = get_size()[along] - separation * real_t(tracks.size() - 1);
    real_t at = 0;
    if (something_expands)
        engine::share_room(tracks, room);
    else if (alignment != ALIGNMENT_BEGIN)
        at = alignment == ALIGNMENT_CENTER ? Math::floor((room - needed) / 2) : room - needed;

    Rect2 place(Vector2(), get_size());
    size_t i = 0;
    _each_child([&](Control *child) {
        if (i == tracks.size()) return; // a handler has just shown this child: the next layout places it
        place.position[along] = at;
        place.size[along] = tracks[i].length;
        at += tracks[i++].length + separation;
        fit_child_in_rect(child, place);
    });
}

} // namespace godot
