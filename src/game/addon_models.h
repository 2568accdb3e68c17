#pragma once

#include "src/game/paint.h"

#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// Models for bees, orchards, sheep, crops, shops, the pharmacy and the diner. Their front is at +z.
class AddonModels : public RefCounted {
    GDCLASS(AddonModels, RefCounted)

public:
    inline static bool _lite = false; // draws fruit with less detail; set only while a model is built

    // models/addon/kit.cpp
    static Node3D *_node(Node3D *parent, const Vector3 &pos, float yaw);
    static MeshInstance3D *_tri(const Vector3 &a, const Vector3 &b, const Vector3 &c, const Paint &color,
                                Node3D *parent); // a triangle, visible from both sides
    static void _fence(Node3D *parent, float back_z, float back_length, float side_x);

    // models/addon/fruit.cpp
    static const Array &APPLE_REDS();
    static const Array &ORANGES();
    static const Color &WOOL();
    static const Color &WOOL2();
    static const Color &WOOL3();
    static void _fruit(const String &kind, Node3D *parent, const Vector3 &at, float radius, int seed, bool leaf,
                       int segments);
    static void _apple(Node3D *parent, const Vector3 &at, float radius, const Paint &color, bool leaf, int segments);
    static void _orange(Node3D *parent, const Vector3 &at, float radius, const Paint &color, bool leaf, int segments);
    static void _fluff(Node3D *parent, const Vector3 &at, const Vector3 &half, int puffs, int seed);
    static void _cob(Node3D *parent, const Vector3 &pos, const Vector3 &rotation, float scale);

    // models/addon/goods.cpp
    static bool item(const String &kind, Node3D *parent); // false: unknown kind

    // models/addon/goods_parts.cpp
    static void _jar(Node3D *parent, const Vector3 &base, float radius, float height);
    static void _egg(Node3D *parent, const Vector3 &pos, float size, float yaw);
    static void _toast(Node3D *parent, const Vector3 &pos, const Vector3 &rotation, float size);
    static void _blanket(Node3D *parent, const Vector3 &pos, float yaw, float width, float height, float depth,
                         const Paint &main, const Paint &stripe);
    static void _twine(Node3D *parent, const Vector3 &at, const Vector2 &radii, const Array &offsets);
    static void _grain_sack(Node3D *parent);
    static void _mini_bale(Node3D *parent);
    static void _medicine(Node3D *parent);

    // models/addon/apiary.cpp
    static const Array &HIVES();
    static const Array &HIVE_COLORS();
    static Node3D *apiary();
    static Array apiary_spots(); // where the beekeeper works, in front of the hives
    static void _hive(Node3D *parent, const Vector3 &pos, const Paint &color, int supers, float yaw);
    static void _lavender(Node3D *parent, const Vector3 &pos, float size);
    static void _wildflowers(Node3D *parent, const Vector3 &pos, int seed);
    static void _skep(Node3D *parent, const Vector3 &pos);

    // models/addon/bees.cpp
    static Node3D *bee(); // with the wings "WingL" and "WingR"
    static void _bee_parts(Node3D *parent);
    static Node3D *honey_frame(); // goes on the farm hand's back at (0, 0.95, 0.27), like everything they carry
    static Node3D *smoker();
    static Node3D *veil_hat();
    static Dictionary beekeeper_look();

    // models/addon/orchard.cpp
    static const Array &TREES();
    static Node3D *orchard(const String &kind);
    static Array orchard_spots(); // where the picker works, in front of the trees
    static Node3D *fruit_basket(const String &kind);
    static Dictionary picker_look();
    static void _fruit_tree(Node3D *parent, const Vector3 &pos, const String &kind, int seed, float height);
    static void _ladder(Node3D *parent, const Vector3 &foot, const Vector3 &top);
    static void _fruit_crate(Node3D *parent, const Vector3 &pos, float yaw, const String &kind, float scale);
    static void _basket_body(Node3D *parent, const Vector3 &pos, float top, float bottom, float height,
                             const String &kind);

    // models/addon/sheep.cpp
    static Node3D *sheep(bool shorn); // has the same joints whether shorn or not
    static Node3D *wool_sack();
    static Node3D *shears();
    static Dictionary shearer_look();

    // models/addon/sheep_shed.cpp
    static Node3D *sheep_shed();
    static void _wool_bag(Node3D *parent, const Vector3 &pos);

    // models/addon/crops.cpp
    static Node3D *trough(const String &kind); // anything but "corn" gets a hay rack
    static bool crop_plant(const String &kind, Node3D *parent);
    static void _corn_plant(Node3D *parent);
    static void _alfalfa(Node3D *parent);

    // models/addon/shops.cpp
    static Array look(const String &kind); // as in Buildings::LOOK(); empty: unknown kind
    static bool extras(Node3D *node, const String &kind);
    static void _press(Node3D *parent, const Vector3 &pos);
    static void _spinning_wheel(Node3D *parent, const Vector3 &pos);
    static void _menu_board(Node3D *parent, const Vector3 &pos);

    // models/addon/pharmacy.cpp
    static Node3D *pharmacy(); // its first child, "NightGlow", is hidden by day
    // Without "NightGlow", which would be lit all day once baked into a mesh: use this builder for the key "pharmacy",
    // with Models::flatten(). Models::baked() would lose the label with the name on its sign.
    static Node3D *pharmacy_unlit();
    static Dictionary pharmacist_look();
    static Node3D *sick_badge();

    // models/addon/diner.cpp
    static Node3D *table_set(); // seats at x ±0.62, the table top at height 0.74
    static Node3D *tip_bills();

protected:
    static void _bind_methods() {}
};
