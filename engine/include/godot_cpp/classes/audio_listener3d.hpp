#pragma once

#include <godot_cpp/classes/node3d.hpp>

namespace godot {

// 3D sounds are heard from where the current listener is or, without one, from where the current camera is.
class AudioListener3D : public Node3D {
    GDCLASS(AudioListener3D, Node3D)

    bool wants_current = false; // becomes current on entering the tree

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
