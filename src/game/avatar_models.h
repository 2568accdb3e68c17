#pragma once

#include "src/game/paint.h"

#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// Busts for the players' pictures. Other players' games rely on the order of the presets: only append.
// Source: models/avatars.cpp.
class AvatarModels : public RefCounted {
    GDCLASS(AvatarModels, RefCounted)

public:
    static const Vector2i &ICON(); // pixels
    static const Vector3 &VIEW();  // from the bust towards the camera
    static const Array &SKIN();
    static const Array &PRESETS();
    static Dictionary preset(const String &id); // shared, read only; empty when there is none
    static Node3D *bust(const Dictionary &look);
    static void _face(Node3D *head, const Paint &skin, const Paint &hair, bool girl, const Dictionary &look);
    static void _hair_cap(Node3D *head, const Paint &hair, bool fringe);
    static void _curls(Node3D *parent, const Paint &color, int count, float radius, float size, bool full);
    static void _hijab(Node3D *head, Node3D *root, const Paint &scarf);
    static MeshInstance3D *_ring(float inner, float outer, const Paint &color, const Vector3 &pos, Node3D *parent);

protected:
    static void _bind_methods() {}
};
