#pragma once

#include "src/game/paint.h"

#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>
#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// What the search for a free spot needs to know about the farm; the lists are the world's own.
struct Lawn {
    Dictionary open_regions; // their ids
    Array counters, depots, docks;
    Array placed; // decorations: {type, x, z}
    Node *world;  // its children with the meta "lawn" are furniture
};

// Decorations on the lawn: what they cost, how much charm they add, where there is room, and their models.
class Decor : public RefCounted {
    GDCLASS(Decor, RefCounted)

public:
    static constexpr int MOST_CHARM = 50;

    // economy/decor.cpp
    // id: {name, charm, price, r: radius of the ground it needs, coop: the team reward that unlocks it}
    static const Dictionary &TYPES();
    static const Array &ROWS(); // z of the lawn's rows
    static int price(const String &id, int owned);
    static int charm_of(const Array &placed);
    static String charm_text(const String &id, int charm); // the charm that one more `id` adds to a lawn with `charm`
    static Vector3 free_spot(const Lawn &lawn, float x, const String &id); // infinite when there is none
    // `blocked`: the x of each building that is in the way.
    static bool _clear(const Lawn &lawn, const Vector3 &at, const Array &blocked, float radius);

    // decor/build.cpp
    static Node3D *build(const String &id, const Ref<Material> &glow);
    static void animate(Node3D *root); // `root`: what build() returned
    static Ref<StandardMaterial3D> _water_mat();

    // decor/garden.cpp
    static Node3D *_flowers();
    static Node3D *_bench();
    static Node3D *_lamp_post();
    static Node3D *_pedestal();

    // decor/fountain.cpp
    static Node3D *_fountain();
    static Node3D *_fountain_water();
    static Node3D *_fountain_jet();

    // decor/shapes.cpp
    static MeshInstance3D *_bar(Node3D *parent, const Vector3 &a, const Vector3 &b, float width, float height,
                                const Paint &color);
    static MeshInstance3D *_rod(Node3D *parent, const Vector3 &a, const Vector3 &b, float radius, const Paint &color,
                                int sides);
    static MeshInstance3D *_oct(float top, float bottom, float height, const Paint &color, const Vector3 &pos,
                                Node3D *parent); // an eight-sided cylinder with a flat side facing +z
    static Vector3 _ov(float radius, int corner, float height);
    static void _scroll(Node3D *parent, float x, float cy, float cz, float from_radius, float to_radius, float from,
                        float turns, int segments, float width, const Paint &color);
    static void _mill_window(Node3D *parent, float yaw, float height, float distance, float tilt, float width,
                             const Paint &shutters);

    // decor/windmill.cpp
    static const Vector3 &WINDMILL_HUB(); // the sails turn about it
    static Node3D *_windmill();
    static Node3D *_blades();

    // decor/gazebo.cpp
    static Node3D *_gazebo();

protected:
    static void _bind_methods() {}
};

void statics_decor();
