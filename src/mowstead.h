#pragma once

// The basis of the whole simulation: the view, the slow list, posed people, walkers and the culling of shadows.
// Sources: mowstead.cpp, mowstead_meshes.cpp, mowstead_poses.cpp, walker_core.cpp, shadow_cull_core.cpp.

#include "src/core_field.h"
#include "src/core_math.h"

#include <godot_cpp/classes/multi_mesh.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <unordered_map>
#include <vector>

namespace godot {
class GeometryInstance3D;
}
class StackCore;
class WalkerCore;

using namespace godot;

constexpr float NEAR_VIEW_M = 8;     // this far outside the view a station or a load still counts as watched
constexpr float AWAY_TURN_S = 0.25f; // seconds between the turns of an unwatched station

// An unwatched station saves up its frames and takes one turn for all of them. Adds the saved time to `dt` and returns
// whether the turn is due; if not, saves all of it for later.
inline bool turn_is_due(float &dt, float &saved_s, bool watched, float every_s = AWAY_TURN_S) {
    dt += saved_s;
    const bool due = watched || dt >= every_s;
    saved_s = due ? 0 : dt;
    return due;
}

// Poses the body and the four limbs (left leg, right leg, left arm, right arm) of a walking person.
void pose_limbs(Node3D *const parts[5], float phase, float moving, bool carrying);

// Services for the whole farm, without instances: the slow list (nodes that are processed only every few frames), the
// view test, posed rigs, mesh and ground helpers.
class Mowstead : public Object {
    GDCLASS(Mowstead, Object)

public:
    using SlowTick = void (*)(Node *node, double elapsed);

    struct Slow {
        uint64_t id;
        Node *node;
        double last; // slow clock at the previous turn
        SlowTick tick;
    };
    struct Pose {
        uint64_t root_id;
        Node3D *body;
        Node3D *limbs[4];
        Ref<MultiMesh> mm;
        Color sent_custom = Color(0, 0, 0, 1);
        Transform3D sent_transform;
        bool marked = false;
    };

    static Rect2 view; // the ground that the camera sees: x and z
    static std::vector<Slow> slow;
    static uint32_t slow_i;
    static double slow_clock;
    static std::vector<Pose *> poses;
    static std::vector<Pose *> dirty;
    static std::unordered_map<uint64_t, Pose *> by_body;
    static uint32_t pose_frame;

    static void slow_add(Node *n);
    static void slow_add_native(Node *node, SlowTick tick);
    static void slow_tick(float dt);
    static void set_view(const Rect2 &r) { view = r; }
    static bool seen(const Vector3 &pos, float margin) {
        return view.position.x - margin <= pos.x && pos.x < view.position.x + view.size.x + margin &&
               view.position.y - margin <= pos.z && pos.z < view.position.y + view.size.y + margin;
    }

    static void pose_add(Node3D *root, Node3D *body, const Array &limbs, const Ref<MultiMesh> &mm);
    static void pose_mark(uint64_t body_id);
    static void sync_poses();
    static void release_poses();
    static void animate_parts(const Array &parts, float phase, float moving, bool carrying);
    static void push_moving(const Ref<MultiMesh> &mm, const Array &owners);

    static void simplify(Array arrays, int cells);
    static Array ground_tables(const PackedByteArray &noise);
    static int square_at(const PackedVector3Array &squares, const Vector3 &p);

protected:
    static void _bind_methods();
};

// Makes a walker's decisions. The walker owns its brain, which points back to it.
class WalkerBrain : public RefCounted {
    GDCLASS(WalkerBrain, RefCounted)

public:
    WalkerCore *owner = nullptr;
    virtual void step(float /* dt */) {}

protected:
    static void _bind_methods() {}
};

// The base class of every person who walks on the farm.
class WalkerCore : public Node3D {
    GDCLASS(WalkerCore, Node3D)

public:
    struct FarRef {
        uint64_t id;
        WalkerCore *walker;
    };

    float speed = 3.4f; // units per second, before the factors below
    float rest_mult = 1.0f;
    float cover_speed = 1.0f;
    float phase = 0;
    float far_acc = 0;
    Vector3 velocity;
    TypedArray<Vector3> path; // shared with the caller that set it
    bool idle = false;
    int idle_count = -1;
    float rest_acc = 0;
    float rest_wait = 0;
    Node3D *model = nullptr; // turned in the direction of the walk; forward is its -z
    Object *stack = nullptr;
    StackCore *stack_core = nullptr;
    Node3D *parts[5] = {}; // Body, LegL, LegR, ArmL, ArmR
    uint64_t body_id = 0;
    bool far = false;
    bool far_listed = false;
    bool in_far_step = false;
    bool far_skip = false;
    double far_time = 0;
    Ref<WalkerBrain> brain;

    static float boost;
    static std::vector<FarRef> far_list;
    static uint32_t far_i;
    static double far_clock;

    void core_bind(Node3D *model, Object *stack, const Array &parts);
    void set_far_skip(bool v) { far_skip = v; }
    void set_brain(const Ref<WalkerBrain> &b);
    Ref<WalkerBrain> get_brain() const { return brain; }
    void walk_to(const Array &points);
    bool arrived() const { return path.is_empty(); }
    void face(const Vector3 &dir, float dt);
    bool core_step(float dt); // true: the caller has to animate the walker
    float lod(float dt);
    bool rest_step(float dt); // true: resting, no work and no movement now
    void core_animate(float dt, bool carrying);
    static void tick_far(float dt);
    static void set_boost(float v) { boost = v; }

    void far_step(double dt);
    void walk_far(float t);
    float full_speed() const { return speed * rest_mult * cover_speed * boost; }

    CORE_FIELD(float, speed)
    CORE_FIELD(float, rest_mult)
    CORE_FIELD(float, cover_speed)
    CORE_FIELD(float, phase)
    CORE_FIELD(Vector3, velocity)
    CORE_FIELD(TypedArray<Vector3>, path)
    CORE_FIELD(bool, idle)
    CORE_FIELD(int, idle_count)
    CORE_FIELD(float, rest_wait)

    void _process(double delta) override;
    // Called every `rest_wait` seconds with the time since the last call.
    virtual bool rest_due(float /* t */) { return false; }

protected:
    static void _bind_methods();
    void _notification(int what);
};

// Hides geometry outside the view, and switches off shadows that are too far away to be seen. Usually it checks only a
// part of its list in each frame. It undoes only its own changes.
class ShadowCullCore : public Node {
    GDCLASS(ShadowCullCore, Node)

public:
    struct Caster {
        uint64_t id;
        GeometryInstance3D *g;
        float reach; // how far outside the view its shadow still matters
        float half;  // half of its width on the ground
        Vector3 mid; // the middle of its bounds, relative to its position
        bool casts;  // false: leave its shadow alone
        bool shadow_off = false;
        bool hidden = false;
    };

    std::vector<Caster> casters;
    float max_dist = 30; // distance from the camera up to which the sun casts shadows

    void add_caster(GeometryInstance3D *g, float reach, const Vector3 &mid, float half, bool casts);
    void tick(float dt, const Vector3 &cam, bool has_cam);
    CORE_FIELD(float, max_dist)

protected:
    static void _bind_methods();

private:
    Rect2 last_view;
    size_t cursor = 0; // index of the next caster to visit
};
