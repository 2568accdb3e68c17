#pragma once

#include <godot_cpp/classes/node3d.hpp>

namespace godot {

// The current one hears for all 3D players; without one, the current camera does.
class AudioListener3D : public Node3D {
    GDCLASS(AudioListener3D, Node3D)

    bool wants_current = false; // takes the place on entering the tree

protected:
    static void _bind_methods();
    void _notification(int what);

public:
    void make_current();
    void clear_current();
    bool is_current() const;

    static AudioListener3D *_get_current();
};

} // namespace godot
