#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/variant/transform2d.hpp>

namespace godot {

// Positions are in the viewport's units; in _gui_input, in the control's coordinates.
class InputEvent : public RefCounted {
    GDCLASS(InputEvent, RefCounted)

    int device = 0;

protected:
    static void _bind_methods();
    // A copy with transformed positions; null if the event has none.
    virtual Ref<InputEvent> _transformed(const Transform2D & /* transform */) const { return {}; }

public:
    static constexpr int DEVICE_ID_EMULATION = -1; // a touch made from a mouse event, or the reverse

    void set_device(int id) { device = id; }
    int get_device() const { return device; }
    // False for a release, but also for all motion and drag events: check the event's class, too.
    virtual bool is_pressed() const { return false; }
    virtual bool is_echo() const { return false; }
    // Returns the event itself when it has no position.
    Ref<InputEvent> xformed_by(const Transform2D &transform, const Vector2 &local_offset = Vector2()) const;
};

} // namespace godot
