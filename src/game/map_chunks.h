#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/node3d.hpp>

#include <map>
#include <vector>

namespace godot {
class MeshInstance3D;
}

using namespace godot;

// A baked model at its place on the shared map.
struct MapPart {
    enum Kind { RIGID, ELASTIC }; // roads and paths are elastic: they may be shortened or narrowed along x

    Ref<Mesh> mesh;
    Transform3D place;
    Kind kind = RIGID;

    Rect2 footprint() const; // x and z
    bool operator==(const MapPart &) const = default;
};
using MapParts = std::vector<MapPart>;

// The place of a model: turned about y, then scaled along the map's axes.
Transform3D map_place(const Vector3 &pos, float yaw = 0, const Vector3 &scale = Vector3(1, 1, 1));
// Moves and scales a model along x, so that what filled the stretch `from` (west, east) fills `into` instead.
Transform3D squeezed(const Transform3D &place, const Vector2 &from, const Vector2 &into);
// The parts outside the clearing; elastic parts that reach into it are shortened.
MapParts parts_outside(const MapParts &parts, const Rect2 &clearing);

// Shows many parts in few draw calls: those in one cell of a grid are merged into one mesh. At most one cell a frame is
// merged, the nearest to the camera first; the others keep their old look until then. Source: map/chunks.cpp.
class MapChunks : public Node3D {
    GDCLASS(MapChunks, Node3D)

public:
    struct Look {
        Ref<Material> material;
        float far_m; // not drawn farther than this from the camera
        bool shadows = false;
        Rect2 cell = Rect2(0, 0, 60, 60); // one cell of the grid: sets its size and position
    };

    static MapChunks *add_to(Node3D *parent, const Look &look);
    void show_parts(const MapParts &parts); // replaces all parts; only cells that differ are merged again
    MapParts parts() const;                 // the parts last given to show_parts(), cell by cell
    int waiting() const;                    // cells still to be merged
    void _process(double delta) override;

protected:
    static void _bind_methods() {}

private:
    struct Chunk {
        MapParts parts;
        MeshInstance3D *shown = nullptr;
        bool stale = false;
    };

    Look look;
    std::map<Vector2i, Chunk> chunks;

    Chunk *_nearest_stale();
    void _merge(Chunk &chunk);
};
