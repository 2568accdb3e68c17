#pragma once

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/shader_material.hpp>

namespace godot {
class MultiMeshInstance3D;
} // namespace godot
class FarmSky;

using namespace godot;

// The stars in front of the camera and the fireflies round the player; a child of the sky. It takes two draw calls, and
// all movement happens in the shaders. Source: sky/night_fx.cpp.
class NightFx : public Node3D {
    GDCLASS(NightFx, Node3D)

public:
    FarmSky *sky = nullptr; // the parent; null if that isn't a sky, and then nothing is shown
    MultiMeshInstance3D *stars = nullptr, *flies = nullptr;
    Ref<ShaderMaterial> star_mat, fly_mat;
    float star_amount = -1, fly_amount = -1; // as last sent to the shaders

    void _ready() override;
    void _process(double delta) override;

protected:
    static void _bind_methods() {}
};
