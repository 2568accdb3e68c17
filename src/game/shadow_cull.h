#pragma once

#include "src/mowstead.h"

#include <unordered_set>

class World;

// Finds the farm's geometry, measures each piece once and hands it to ShadowCullCore, which keeps meshes and
// shadows only where the camera sees them. Source: quality/shadow_cull.cpp.
class ShadowCull : public ShadowCullCore {
    GDCLASS(ShadowCull, ShadowCullCore)

public:
    World *world = nullptr;

    void _ready() override;
    void _process(double delta) override;

protected:
    static void _bind_methods() {}

private:
    std::vector<uint64_t> pending;       // instance ids; measured one frame later, once their builder has placed them
    std::unordered_set<uint64_t> listed; // ids of all casters, and of some deleted ones not yet cleared out

    void _on_added(Node *node);
    void _list(GeometryInstance3D *node);
    void _unlist(uint64_t id);
};
