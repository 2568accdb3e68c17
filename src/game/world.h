#pragma once

#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/shader_material.hpp>
#include <godot_cpp/classes/texture2d.hpp>

using namespace godot;

// The farm: the player's own, or a friend's during a visit.
// Signals "go_menu", "go_reload" (build it anew) and "go_home" (from a visit) ask the shell for another screen;
// "built".
class World : public Node3D {
    GDCLASS(World, Node3D)

public:
    bool visiting = visit_peer != 0;
    Vector3 cam_target; // the point that the camera looks at

    // world/life.cpp
    static World *building; // what the loading screen waits for; null: nothing
    static int visit_peer;  // whose farm is shown; 0: the own
    ~World() override;

    // main/farm_to_come.cpp
    void _ready() override;
    bool build_step(); // the next stage, once a frame; true: the farm stands
    float build_frac() const;
    void save_now();
    int unopened_gifts() const;

    // world/ground.cpp: one material a colour, kept for the whole run
    static Ref<ShaderMaterial> ground_mat(const Color &color, bool path); // path: trodden, without grass
    static Ref<Texture2D> _noise_tex();
    static Ref<Mesh> _tuft_mesh(const Color &color);

protected:
    static void _bind_methods();
};

void statics_world();
