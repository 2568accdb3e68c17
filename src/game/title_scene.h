#pragma once

#include <godot_cpp/classes/shader_material.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/variant/array.hpp>

namespace godot {
class Camera3D;
class Node3D;
class TextureRect;
} // namespace godot

using namespace godot;

// The small living farm behind the menu and the loading screen. There is one at a time, shared by all that show it.
// Source: shell/title_scene.cpp.
class TitleScene : public SubViewport {
    GDCLASS(TitleScene, SubViewport)

public:
    static TitleScene *current;

    Node3D *root = nullptr;
    Camera3D *cam = nullptr;
    Ref<ShaderMaterial> meadow; // the ground's material; far away it fades into the horizon's colour
    float t = 0;                // seconds
    Array steps;                // callables that build the parts still missing
    Array cows;                 // [rig, its head, phase]
    Array hens;                 // [node, home, phase]
    Array clouds;

    ~TitleScene() override;
    static TitleScene *ensure(Node *host);
    static TextureRect *backdrop(Node *host); // shows the scene; new on each call, the caller adds it to the tree
    static void freeze();                     // keeps the last picture, since the shaders now have the farm's light
    static bool is_drawn();
    static void release();

    void _ready() override;
    void _process(double delta) override;

    bool is_wide() const { return get_size().x > get_size().y; }
    void _place_cam();
    void _walk_hens(float delta);
    Node3D *_pop(Node3D *piece, const Vector3 &pos, float yaw);
    void _env();
    void _path();
    void _tufts(const Color &color);
    void _barn();
    void _mill();
    void _coop();
    void _pond();
    void _cow(int i);
    void _hen(int i);
    void _props();
    void _trees();
    void _sky_props();

protected:
    static void _bind_methods() {}
};
