#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class AudioStreamPlayback;

class AudioStream : public Resource {
    GDCLASS(AudioStream, Resource)

protected:
    static void _bind_methods();

public:
    virtual double get_length() const { return 0; } // seconds at pitch 1; 0: endless

    // Creates a playback that starts `from` seconds in and isn't handed to the mixer yet. Null if there is nothing to
    // hear.
    virtual Ref<AudioStreamPlayback> _begin(double from) const = 0;
};

} // namespace godot
