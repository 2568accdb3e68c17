/*
 * Keeps track of what is to be drawn in a 3D world and finds what lies within a set of planes.
 * World3D has three lists: its inhabitants, the members among them that are to be drawn, and the
 * moved members whose boxes are out of date. Each instance stores its position in these lists, and
 * removal fills the gap with the last entry, so both sides must change together. Setters only mark
 * an instance as moved; World3D::update then measures it, and has to run before a cull that should
 * see the change.
 */
#include <engine/render/world_3d.h>

#include <engine/core/prefetch.h>

#include <godot_cpp/classes/base_material3d.hpp>

#include <algorithm>
#include <cmath>
#include <utility>

using namespace godot;

namespace engine {

// --- Instance

void Instance::set_world(World3D *new_world) {
    if (world == new_world) return;
    if (world) {
        if (slot >= 0) world->remove(this);
        if (moved_slot >= 0) world->remove_moved(this);
        // The last inhabitant takes over the freed place, which saves moving the others. If the
        // instance is the last one itself, it is only written onto itself and then dropped.
        world->inhabitants[size_t(home_slot)] = world->inhabitants.back();
        world->inhabitants[size_t(home_slot)]->home_slot = home_slot;
        world->inhabitants.pop_back();
    }
    world = new_world;
    if (!world) return;
    home_slot = int32_t(world->inhabitants.size());
    world->inhabitants.push_back(this);
    update_membership();
}

// Brings `slot` into line with the world, the visibility and the shape, and does nothing if they
// already agree. A slot of -1 means that the instance is not a member.
void Instance::update_membership() {
    // A geometry that is still unmade counts as drawn, as its surfaces aren't known yet. A made
    // one without surfaces is left out.
    bool drawn = world && visible &&
                 (geometry ? geometry->is_unmade() || !geometry->get_surfaces().empty() : instances != nullptr);
    if (drawn == (slot >= 0)) return;
    if (drawn) {
        world->add(this);
        // A new member has no box of its own until update() measures it. This has to follow add(),
        // because mark_moved ignores an instance without a slot.
        mark_moved();
    } else {
        world->remove(this);
        // update() writes boxes by slot, so the moved list may hold members only.
        if (moved_slot >= 0) world->remove_moved(this);
    }
}

void Instance::set_visible(bool on) {
    if (visible == on) return;
    visible = on;
    update_membership();
}

void Instance::mark_moved() {
    // However often an instance changes between two updates, it is listed once.
    if (slot >= 0 && moved_slot < 0) world->add_moved(this);
}

// Lasts only for an instance without a node and not in world space; otherwise update() replaces
// the transform.
void Instance::set_transform(const Transform3D &new_transform) {
    transform = new_transform;
    mark_moved();
}

void Instance::set_in_world_space(bool on) {
    if (in_world_space == on) return;
    in_world_space = on;
    mark_moved();
}

void Instance::draw(Geometry *shape) {
    geometry = shape;
    instances = nullptr;
    use_shape(shape);
    shape_changed();
}

void Instance::draw(InstanceBuffer *shape) {
    geometry = nullptr;
    instances = shape;
    use_shape(shape);
    shape_changed();
}

void Instance::shape_changed() {
    // When no shape is in use any more, both plain pointers are dropped before the calls below can
    // read through them.
    if (!used_shape()) {
        geometry = nullptr;
        instances = nullptr;
    }
    update_membership();
    mark_moved();
}

void Instance::set_material_override(const Ref<Material> &material) {
    material_override = material;
    mark_moved(); // the box may have changed: it is larger for a material that faces the camera
}

AABB Instance::get_box() const { return geometry ? geometry->get_box() : instances ? instances->get_box() : AABB(); }

void Instance::set_custom_box(const AABB &box) {
    custom_box = box;
    mark_moved();
}

void Instance::set_margin(float metres) {
    margin = metres;
    mark_moved();
}

// The range is not part of the box, so nothing has to be measured again.
void Instance::set_range(float end, float hysteresis) {
    range_end = end;
    range_margin = hysteresis;
}

static bool faces_camera(const Ref<Material> &material) {
    BaseMaterial3D *base = Object::cast_to<BaseMaterial3D>(material.ptr());
    return base && base->get_billboard_mode() != BaseMaterial3D::BILLBOARD_DISABLED;
}

bool Instance::faces_camera() const {
    const Geometry *shape = geometry ? geometry : instances ? instances->get_geometry() : nullptr;
    // An override stands in for the materials of all surfaces, so it alone decides. If there is
    // neither shape nor override, the answer is false.
    if (!shape || material_override.is_valid()) return engine::faces_camera(material_override);
    const std::vector<Geometry::Surface> &surfaces = shape->get_surfaces();
    return std::any_of(surfaces.begin(), surfaces.end(),
                       [](const Geometry::Surface &surface) { return engine::faces_camera(surface.material); });
}

AABB Instance::world_box() const {
    // A custom box replaces the measured one, and a size of zero means that none is set.
    if (custom_box.size != Vector3()) return transform.xform(custom_box).grow(margin);
    AABB box = get_box();
    if (faces_camera()) { // the shape turns about its origin, so the box has to hold it at every angle
        // The distance to the farthest point the box can have: from (-1, 0, 0) to (2, 3, 6), the
        // largest values per axis are 2, 3 and 6, so the reach is 7 and the new box runs from -7
        // to 7.
        float reach = box.position.abs().max(box.get_end().abs()).length();
        box = AABB(Vector3(-reach, -reach, -reach), Vector3(reach, reach, reach) * 2);
    }
    return transform.xform(box).grow(margin);
}

// Normals point out of the visible space. The dot product is how far the box extends along the
// normal: with the normal (0, 1, 0) and half a height of 2, a centre 3 in front of the plane is
// outside, one at 1.5 is not.
static bool is_outside(const Plane &plane, const Vector3 &center, const Vector3 &half) {
    return plane.distance_to(center) > plane.normal.abs().dot(half);
}

std::pair<int, int> Instance::find_seen_copies(const std::vector<Plane> &planes) const {
    // With a custom box or a material that faces the camera, the boxes of the copies don't tell
    // where they are drawn, so no copies are ruled out.
    const bool measured = custom_box.size == Vector3() && !faces_camera();
    return instances->find_seen([&](const AABB &copies) {
        const AABB box = transform.xform(copies).grow(margin);
        const Vector3 half = box.size * 0.5f, center = box.position + half;
        return !measured || std::none_of(planes.begin(), planes.end(),
                                         [&](const Plane &plane) { return is_outside(plane, center, half); });
    });
}

// --- World3D

World3D::~World3D() {
    while (!inhabitants.empty()) inhabitants.back()->set_world(nullptr);
}

void World3D::add(Instance *instance) {
    instance->slot = int32_t(members.size());
    members.push_back(instance);
    // Blocks stay when members leave, and are filled again before a new one is made.
    if (members.size() > blocks.size() * BLOCK) blocks.push_back(std::make_unique<Block>());
}

void World3D::remove(Instance *instance) {
    int slot = instance->slot, last = int(members.size()) - 1;
    instance->slot = -1;
    Block &from = *blocks[size_t(last / BLOCK)], &to = *blocks[size_t(slot / BLOCK)];
    // The last member's box moves along with it, so it needn't be measured again.
    for (int axis = 0; axis < 3; axis++) {
        to.center[axis][slot % BLOCK] = from.center[axis][last % BLOCK];
        to.half[axis][slot % BLOCK] = from.half[axis][last % BLOCK];
    }
    // One block has a different box now and the other has one fewer, so update() has to recompute
    // the bounds of both.
    to.measured = from.measured = false;
    // Without this test, removing the last member would overwrite its slot of -1.
    if (slot != last) {
        members[size_t(slot)] = members.back();
        members[size_t(slot)]->slot = slot;
    }
    members.pop_back();
}

void World3D::add_moved(Instance *instance) {
    instance->moved_slot = int32_t(moved.size());
    moved.push_back(instance);
}

void World3D::remove_moved(Instance *instance) {
    moved[size_t(instance->moved_slot)] = moved.back();
    moved[size_t(instance->moved_slot)]->moved_slot = instance->moved_slot;
    moved.pop_back();
    // Comes last, because for the last entry of the list the lines above write its own old
    // position back.
    instance->moved_slot = -1;
}

void World3D::write_box(int slot, const AABB &box) {
    Block &block = *blocks[size_t(slot / BLOCK)];
    Vector3 half = box.size * 0.5f, center = box.position + half;
    for (int axis = 0; axis < 3; axis++) {
        block.center[axis][slot % BLOCK] = center[axis];
        block.half[axis][slot % BLOCK] = half[axis];
    }
    block.measured = false;
}

void World3D::update() {
    for (size_t i = 0; i < moved.size(); i++) { // measuring a shape may append more
        // The instance is fetched a few turns before its node, because finding the node means
        // reading the instance.
        if (i + 2 * TURNS_AHEAD < moved.size()) {
            prefetch(moved[i + 2 * TURNS_AHEAD]);
            prefetch(moved[i + TURNS_AHEAD]->node);
        }
        Instance *instance = moved[i];
        // Cleared before the measuring, so that a change made meanwhile can list the instance
        // again.
        instance->moved_slot = -1;
        if (instance->in_world_space)
            instance->transform = Transform3D();
        else if (instance->node)
            instance->transform = instance->node->get_global_transform();
        // A negative determinant means that the transform mirrors the shape, which reverses the
        // winding of its triangles.
        instance->mirrored = instance->transform.basis.determinant() < 0;
        // A geometry that promises a reach gets a cube of that extent for now. Measuring the real
        // box is put off until cull() finds the cube in view.
        const float reach = instance->geometry ? instance->geometry->get_promised_reach() : 0;
        instance->is_guessed = reach > 0;
        write_box(instance->slot, reach > 0 ? instance->transform.xform(AABB().grow(reach)) : instance->world_box());
    }
    moved.clear();
    for (size_t b = 0; b < blocks.size(); b++) {
        Block &block = *blocks[b];
        if (block.measured) continue;
        block.measured = true;
        // The last block in use may be partly filled. Blocks beyond the members get a count of 0
        // or less, and cull_boxes doesn't visit them.
        int count = std::min(BLOCK, int(members.size()) - int(b) * BLOCK);
        for (int axis = 0; axis < 3; axis++) {
            float low = INFINITY, high = -INFINITY;
            for (int i = 0; i < count; i++) {
                low = std::min(low, block.center[axis][i] - block.half[axis][i]);
                high = std::max(high, block.center[axis][i] + block.half[axis][i]);
            }
            block.low[axis] = low;
            block.high[axis] = high;
        }
    }
}

// Appends to `found` and leaves earlier entries alone. Instances with a guessed box that pass the
// first test are measured and tested again.
void World3D::cull(const Plane *planes, int plane_count, std::vector<Instance *> &found) {
    const auto known = int64_t(found.size());
    cull_boxes(planes, plane_count, found);
    const auto turns_out_unseen = [&](Instance *instance) {
        // Resets the mark while reading it, so the real box is measured once and serves later
        // culls too.
        if (!std::exchange(instance->is_guessed, false)) return false;
        write_box(instance->slot, instance->world_box());
        const Vector3 center = get_center(instance->slot), half = get_half(instance->slot);
        return std::any_of(planes, planes + plane_count,
                           [&](const Plane &plane) { return is_outside(plane, center, half); });
    };
    found.erase(std::remove_if(found.begin() + known, found.end(), turns_out_unseen), found.end());
}

void World3D::cull_boxes(const Plane *planes, int plane_count, std::vector<Instance *> &found) const {
    typedef float Four __attribute__((vector_size(16)));
    typedef int32_t FourInts __attribute__((vector_size(16)));

    for (size_t b = 0; b * BLOCK < members.size(); b++) {
        const Block &block = *blocks[b];
        int count = std::min(BLOCK, int(members.size()) - int(b) * BLOCK);
        Vector3 low(block.low[0], block.low[1], block.low[2]), high(block.high[0], block.high[1], block.high[2]);
        Vector3 half = (high - low) * 0.5f, center = low + half;
        bool outside = false;
        // Has room for MOST_PLANES, which plane_count must not exceed.
        const Plane *crossed[MOST_PLANES];
        int crossed_count = 0;
        for (int p = 0; p < plane_count && !outside; p++) {
            float distance = planes[p].distance_to(center), reach = planes[p].normal.abs().dot(half);
            outside = distance > reach;
            // Planes with the whole block behind them need no test per instance. With a reach of
            // 5, a distance of -8 is such a case, 2 is a crossing, and 8 puts the block outside.
            if (distance > -reach) crossed[crossed_count++] = &planes[p];
        }
        if (outside) continue;
        Instance *const *first = members.data() + b * BLOCK;
        // The block is behind all planes, so its members are taken without a test of their own.
        if (!crossed_count) {
            found.insert(found.end(), first, first + count);
            continue;
        }
        // Tests four boxes at once. The casts need arrays aligned to 16 bytes and a BLOCK
        // divisible by 4, since the last group may read beyond `count`.
        for (int i = 0; i < count; i += 4) {
            Four x = *reinterpret_cast<const Four *>(block.center[0] + i),
                 y = *reinterpret_cast<const Four *>(block.center[1] + i),
                 z = *reinterpret_cast<const Four *>(block.center[2] + i),
                 w = *reinterpret_cast<const Four *>(block.half[0] + i),
                 h = *reinterpret_cast<const Four *>(block.half[1] + i),
                 d = *reinterpret_cast<const Four *>(block.half[2] + i);
            FourInts out = {};
            for (int p = 0; p < crossed_count; p++) {
                const Vector3 &n = crossed[p]->normal;
                Vector3 a = n.abs();
                // The same test as is_outside. A lane that is outside any plane gets all its bits
                // set, and the |= keeps them.
                out |= (x * n.x + y * n.y + z * n.z - crossed[p]->d) > (w * a.x + h * a.y + d * a.z);
            }
            // Leaves out the lanes past `count`, which hold no member.
            for (int lane = 0; lane < 4 && i + lane < count; lane++)
                if (!out[lane]) found.push_back(first[i + lane]);
        }
    }
}

} // namespace engine
