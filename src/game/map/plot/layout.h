#pragma once

#include "src/game/farm_measures.h"
#include "src/game/map_chunks.h"

// Where everything on a miniature farm stands, in the farm's coordinates. It creates no nodes. Source: layout.cpp.
struct PlotLayout {
    struct Lamp {
        Vector3 at;
        measures::BulbSize size;
    };
    struct Label {
        Vector3 building, from_there;
        String text;
    };
    struct Works {
        String product;
        Vector3 at;
    };
    struct Herd {
        Ref<Mesh> animal;
        Vector3 yard;
        int count;
    };

    bool farmed = false; // false: only trees grow here
    MapParts parts, trees;
    std::vector<Vector2> paths; // x of each path's west and east end
    std::vector<Works> machines;
    Array solids; // of Rect2
    std::vector<Lamp> lamps;
    std::vector<Label> labels;
    std::vector<Herd> herds;       // nearest to the gate first
    Ref<Mesh> hand;                // null if no farm hands walk here
    Vector2 hands_walk;            // x of the west and the east end of their path
    std::vector<Callable> to_bake; // each call bakes a model; until then, the plot is shown without it

    // The summary comes from a peer: entries that make no sense are left out. So are models that reach beyond `land`.
    static PlotLayout of(const Dictionary &summary, const Rect2 &land);
};
