#pragma once

#include "src/game/paint.h"

#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/variant/aabb.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace godot {
class Label3D;
}

using namespace godot;

// Things shown on buttons and cards, and the player's gear. They face -z, where the icon camera is.
class IconModels : public RefCounted {
    GDCLASS(IconModels, RefCounted)

public:
    // models/icon/icons.cpp
    static const Color &GOLD();
    static Node3D *sneaker(int side); // -1: left foot
    static Node3D *sneakers();
    static Node3D *money_bag();
    static Node3D *heart(const Paint &color, float size);
    static Node3D *happy();
    static Node3D *backpack();
    static Node3D *backpack_icon();
    static Node3D *crates();
    static Node3D *trophy();
    static Node3D *bank();
    static Label3D *_sign(const String &text, float size, const Paint &color, const Vector3 &pos, Node3D *parent);
    static void _coin(Node3D *parent, const Vector3 &pos, float tilt);
    static MeshInstance3D *_star_mesh(float outer, float inner, float depth, const Paint &color);

    // models/icon/gifts.cpp
    static const Dictionary &THEME_COLOR();
    static Node3D *gift_box(int tier, const String &kind);
    // Containers; each returns the height at which its contents stand.
    static float _crate(Node3D *parent, const Paint &color);
    static float _gift(Node3D *parent, const Paint &color);
    static float _chest(Node3D *parent, int tier, const Paint &color);
    static AABB _bounds(Node *node, const Transform3D &frame);

protected:
    static void _bind_methods() {}
};
