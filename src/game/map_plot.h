#pragma once

#include "src/game/held.h"

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <vector>

namespace godot {
class MeshInstance3D;
}
class FarmServices;
class MapChunks;
class World;
struct PlotLayout;

using namespace godot;

// Another player's farm on the shared map, or an empty slot. The farm is shown at full size and in its own coordinates,
// but it is only scenery, drawn from a summary (SharedMap::summary_of): nothing is produced or sold there. It ends at
// the plot's edge, even where the real farm goes on. Sources: map/plot/.
// Signal "solids_changed", after every new layout.
class MapPlot : public Node3D {
    GDCLASS(MapPlot, Node3D)

public:
    World *world = nullptr; // the viewer's farm; set `world` and `peer` before the plot enters the tree
    int peer = 0;           // 0: an empty slot

    // --- plot.cpp: ground and sign, and what is drawn when.
    Array solids; // of Rect2
    MapChunks *buildings = nullptr, *trees = nullptr;

    static Node3D *name_sign(Node3D *parent, const Vector3 &at, const String &text, const Color &color);
    void _ready() override;
    void _process(double delta) override;
    void _exit_tree() override;
    // Models that haven't been baked since the game started are baked one per frame, and appear once all are ready. The
    // rest of the farm appears at once.
    void show_summary(const Dictionary &summary);
    void begin_at(float x);   // nothing shows west of x, where the viewer's own land is
    Vector3 entrance() const; // on the plot's road: at the gate, or further east if the viewer's land covers the gate

    // --- tokens.cpp: animals and farm hands, who move while the camera is near.
    struct Animal {
        Node3D *node;
        Vector3 home;
        float phase;
    };
    std::vector<Animal> animals;
    std::vector<Node3D *> hands;

protected:
    static void _bind_methods();

private:
    Dictionary shown_summary;
    String shown_key; // shown_summary as text
    float west = -INFINITY;
    std::vector<Callable> to_bake;
    MeshInstance3D *ground = nullptr;
    Node3D *sign = nullptr;
    Node3D *extras = nullptr; // holds the lanes, sails, labels, tokens and bulbs of one layout

    void _fit_ground();
    void _lay_out();
    void _bake_next();

    Vector2 hands_walk; // west and east end of the farm hands' path, x
    float clock_s = 0;

    void _build_tokens(const PlotLayout &layout);
    bool _tokens_in_sight() const;
    void _move_tokens();

    // --- lights.cpp: bulbs and halos, and the spots of light that the viewer's lamp manager paints.
    Held<FarmServices> lamp_manager;
    Node3D *halos = nullptr;

    void _build_lights(const PlotLayout &layout);
    void _switch_halos();
    void _spots_out();
};
