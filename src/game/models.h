#pragma once

#include "src/game/paint.h"

#include <godot_cpp/classes/array_mesh.hpp>
#include <godot_cpp/classes/font_file.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/random_number_generator.hpp>
#include <godot_cpp/classes/shader_material.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>

#include <functional>
#include <unordered_map>

namespace godot {
class Label3D;
class MultiMesh;
class PrimitiveMesh;
} // namespace godot

using namespace godot;

// Everything the farm shows is built from simple parts, in metres, +y up, the origin on the floor. A builder is a
// static function that returns a new Node3D; its caller owns the tree. Anything shown more than once is baked into one
// mesh under a key: one key always has the same builder. Models are written as tables of parts, see parts.h.
class Models : public RefCounted {
    GDCLASS(Models, RefCounted)

public:
    // Caches for the whole run, made by statics2_models() and filled on first use.
    struct Store {
        std::unordered_map<uint64_t, Ref<Material>> mats; // by colour, roughness and unshaded
        Dictionary prims;                                 // shape of a primitive: its arrays
        bool prims_loaded = false;
        Dictionary baked;  // key: ArrayMesh
        Dictionary rigs;   // key: [body mesh, [[joint, transform, mesh] …]]
        Dictionary plants; // crop: mesh
        Ref<FontFile> font;
        Ref<ShaderMaterial> vc_mat, vc_snow, rig_mat, anim_mat, tree_mat, vc_plain;
        Ref<ArrayMesh> star_mesh;
    };
    static Store *store;
    static bool _lo; // a good's model is being built: its round shapes get fewer segments

    // models/kit/kit.cpp
    static Ref<Material> mat(const Paint &color, float roughness, bool unshaded);
    static MeshInstance3D *mi(const Ref<Mesh> &mesh, const Paint &color, const Vector3 &pos, Node3D *parent = nullptr,
                              bool shadows = true);
    static MeshInstance3D *box(const Vector3 &size, const Paint &color, const Vector3 &pos, Node3D *parent = nullptr,
                               bool shadows = true);
    static MeshInstance3D *sphere(float radius, const Paint &color, const Vector3 &pos, Node3D *parent = nullptr,
                                  const Vector3 &scale = Vector3(1, 1, 1), int segments = 12);
    static MeshInstance3D *cyl(float top, float bottom, float height, const Paint &color, const Vector3 &pos,
                               Node3D *parent = nullptr, int segments = 12);
    static MeshInstance3D *capsule(float radius, float height, const Paint &color, const Vector3 &pos,
                                   Node3D *parent = nullptr);
    // The text lies flat unless it is a billboard, which faces the camera and is drawn over everything.
    static Label3D *label(const String &text, int size, const Paint &color, const Vector3 &pos, Node3D *parent,
                          bool billboard, int outline);
    static Ref<FontFile> font();
    static Node3D *_pivot(const String &name, const Vector3 &pos, Node3D *parent);
    static Callable fn_node(Node3D *(*build)()) { return builder(build); }
    static Callable builder(std::function<Node3D *()> build);
    static Node3D *build(const Callable &builder); // the caller owns it; null when it is no Node3D
    static Array lamp_mats();                      // the materials that road lamps shine on

    // models/kit/primitives.cpp
    static const String &PRIMS_FILE();
    static Array _arrays(const Ref<Mesh> &mesh); // shared: read only
    static String _prim_key(PrimitiveMesh *mesh);
    static void dump_prims();

    // models/kit/baking.cpp
    static MeshInstance3D *baked(const String &key, const Callable &builder, bool shadows = true, bool plain = false);
    static Ref<ArrayMesh> baked_mesh(const String &key, const Callable &builder); // null without a model
    static Node3D *flatten(Node3D *node, const String &key, bool shadows = true, bool plain = false);
    static MeshInstance3D *bake_node(Node3D *node); // frees the node
    static Ref<ArrayMesh> bake_mesh(Node3D *node);  // leaves the node as it was
    static Ref<ArrayMesh> bake_list(Node3D *root, const Array &parts, float ao, int cells);
    static Ref<ShaderMaterial> vc_mat(bool snowy);
    static Ref<ShaderMaterial> vc_plain();
    static const Array &AO_KEYS();
    static float _ao(const String &key);
    static int _cells(const String &key);

    // models/kit/reducers.cpp
    static void thin(Node3D *root, float smallest);
    static void lowpoly(const Ref<Mesh> &mesh);
    static void _repeat_detail(Node3D *root);
    static void _field_detail(Node3D *root);
    static void show_nearest(const Array &nodes, const Vector3 &pos, float radius, int count, bool by_parent);

    // models/kit/rigs.cpp
    static Node3D *rig(const String &key, const Callable &builder);
    static Node3D *rig_single(const String &key, const Callable &builder);
    static Ref<Mesh> rig_mesh(const String &key, const Callable &builder);
    static Ref<ArrayMesh> _bake_animal(MeshInstance3D *body, const Array &joints);
    static void sync_poses(); // call it once a frame

    // models/people.cpp: a look is a Dictionary, every key has a default
    static Node3D *person(const Dictionary &look);
    static Node3D *person_baked(const Dictionary &look);
    static Node3D *person_rigged(const Dictionary &look);
    static void _accessory(const String &name, Node3D *head);
    static Ref<ArrayMesh> _bake_rig(Node3D *body, const Array &meshes, const Array &limbs);

    // models/people_animation.cpp: parts are Body, LegL, LegR, ArmL, ArmR
    static void animate_hd(const Array &parts, const Array &knees, const Array &elbows, float phase, float amount,
                           bool carrying, float dt);
    static void animate_parts(const Array &parts, float phase, float amount, bool carrying);
    // Call it after turning the limbs or body of a person_rigged() by hand, or the change may show ten frames late.
    static void mark_pose(Node3D *body);

    // models/animals.cpp
    static Node3D *chicken(bool brown);
    static Node3D *cow(const Paint &body, const Paint &patches);
    static Node3D *calf();
    static Node3D *fox();

    // models/fish.cpp
    static const Array &FISH_KINDS(); // the colours of the three kinds of fish
    static const Vector3 &POND_C();   // relative to the yard
    static void _fish_shape(Node3D *parent, const Vector3 &base, const Paint &color, float size);
    static Node3D *fish_animal(const Paint &color);
    static Node3D *pond();

    // models/goods.cpp
    static const Dictionary &ITEM_HEIGHT(); // good: its height in a stack, in metres
    static Node3D *item(const String &kind);
    static Node3D *_item(const String &kind); // for item(), which also reduces the segments
    static void _crate(Node3D *parent, const Paint &color, float height);
    static void _slat_crate(Node3D *parent, const Paint &color, float height);
    static void _plate(Node3D *parent);

    // models/produce.cpp
    static void _tomato(Node3D *parent, const Vector3 &at, float radius, const Paint &color, bool detail, int segments);
    static void _lettuce_head(Node3D *parent, float size, int detail);
    static void _potato(Node3D *parent, const Vector3 &at, float radius, const Paint &color, float turn, int segments);
    static void _fries(Node3D *parent, const Vector3 &base, float size);

    // models/money.cpp
    static const Dictionary &MONEY_HEIGHT();
    static Node3D *bill();
    static Node3D *money(const String &kind);
    static Node3D *golden_egg();
    static Node3D *crown();
    static Ref<ArrayMesh> star_mesh();
    static MeshInstance3D *star(const Paint &color);
    static Node3D *carcass();
    static Node3D *meat_chunk();

    // models/plants.cpp
    static MeshInstance3D *any_tree(float which); // `which`: from 0 to below 1
    static Node3D *tree(float scale);
    static Node3D *pine_tree();
    static Node3D *birch_tree();
    static Ref<ShaderMaterial> tree_mat();
    static Node3D *hay_bale();
    static Node3D *scarecrow();
    static Node3D *flower(const Paint &bloom);
    static Array field_mesh(const String &kind); // [mesh, tint, height, true when it has colours of its own]
    static Ref<Mesh> _crop_plant(const String &crop);
    static void _tomato_plant(Node3D *parent);
    static void _potato_plant(Node3D *parent);
    static void _leaf_blade(Node3D *parent, const Vector3 &pos, float yaw, float tilt, float length, float width,
                            const Paint &color);

    // models/yards.cpp
    static Node3D *fence_segment(float length, bool along_x);
    static void _yard_edge(Node3D *parent, const Vector2 &size, const Vector3 &centre, const Paint &ground);
    static Node3D *barn(const Paint &wall, const Paint &ground, const Paint &roof);
    static Node3D *calf_barn();
    static Node3D *bale_feeder();
    static Node3D *coop(const Paint &roof);

    // models/vehicles.cpp
    static Node3D *tractor(const Paint &body); // with "Rollers", the reel that spins about x
    static Node3D *truck(const Paint &body);

    // models/props.cpp
    static Node3D *counter(const Paint &accent);
    static Node3D *depot();
    static Node3D *pallet();
    static Node3D *barrel();
    static Node3D *cafe_table(const Paint &canopy);
    static Node3D *gate_arch(const Paint &board);
    static Node3D *machine(const Paint &body, const String &title, const String &product);

protected:
    static void _bind_methods() {}
};

void statics2_models();

// Primitive shapes as a resource. Nothing uses it: "--dumpprims" writes Models::PRIMS_FILE() instead.
class PrimStore : public Resource {
    GDCLASS(PrimStore, Resource)

    Dictionary shapes; // shape: arrays

public:
    void set_shapes(const Dictionary &to) { shapes = to; }
    Dictionary get_shapes() const { return shapes; }

protected:
    static void _bind_methods();
};

// These set the rotation about one axis and keep the other two: `mu` in radians, `mdl` in degrees.
namespace mu {
void rot_x(Node3D *node, float radians);
void rot_y(Node3D *node, float radians);
} // namespace mu

namespace mdl {
void rdx(Node3D *node, double degrees);
void rdy(Node3D *node, double degrees);
Ref<RandomNumberGenerator> make_rng(int64_t seed);
} // namespace mdl
