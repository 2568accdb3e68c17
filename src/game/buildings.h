#pragma once

#include "src/game/paint.h"

#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// Factories and what stands around them. A factory's origin is the middle of its footprint, its door faces +z.
class Buildings : public RefCounted {
    GDCLASS(Buildings, RefCounted)

public:
    // buildings/factory.cpp
    static const Dictionary &LOOK(); // product: [material, wall colour, trim colour]
    static const Vector3 &LEFT();    // this and RIGHT(): the two work spots in front
    static const Vector3 &RIGHT();
    static const Vector3 &BLOCK_AT(); // chopping block
    static const Vector3 &PTABLE();   // plucking table
    static const Vector3 &GRILL();
    static const Array &GANTRY_X();
    static Node3D *factory(const Paint &body, const String &title, const String &product);
    static void _foundation(Node3D *node);
    static void _walls(Node3D *node, const String &material, const Paint &wall);
    static void _chimney(Node3D *node, bool stone);
    static void _front(Node3D *node, const Paint &trim, const Paint &body, const String &title,
                       const Vector3 &sign_moved = Vector3());
    static void _belts(Node3D *node);

    // buildings/extras.cpp
    static void _extras(Node3D *node, const String &product, const Paint &trim);

    // buildings/roofs.cpp
    static MeshInstance3D *prism(float w, float d, float h, const Paint &color, const Vector3 &pos, Node3D *parent);
    static void _roof(Node3D *node, const Paint &body, const Paint &wall);
    // The ridge of a gable runs along x, that of a gambrel along z.
    static void gable(Node3D *parent, const Vector3 &pos, float w, float d, float pitch, const Paint &roof,
                      const Paint &wall, int courses, float overhang);
    // Returns the ridge's height above pos.
    static float gambrel(Node3D *parent, const Vector3 &pos, float length, float span, const Paint &roof,
                         const Paint &wall, const Paint &trim, float overhang);
    static float _gambrel_h(const Array &profile, float x);
    static void siding(Node3D *parent, const Vector3 &pos, const Vector2 &size, const Paint &color, int rows);
    static Node3D *_roof_prop(Node3D *parent);
    static void _awning(Node3D *parent, const Paint &color, float front_z); // `front_z`: z of the wall
    static Color _natural(const Paint &color);

    // buildings/stations.cpp
    static void _slaughter_yard(Node3D *node);
    static void _poultry_table(Node3D *node);
    static void _bbq(Node3D *node, const String &product);
    static void _grill(Node3D *node, const Vector3 &pos, const String &product);
    static void _table(Node3D *node, const Vector3 &pos, const Paint &color);
    static void _bottle_prop(Node3D *parent, const Paint &color);
    static void _plucked(Node3D *node, float size);
    static Node3D *anim(const String &product); // the moving part of a factory, or null

protected:
    static void _bind_methods() {}
};
