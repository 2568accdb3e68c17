#pragma once

#include <godot_cpp/classes/node.hpp>

#include <unordered_set>

using namespace godot;

// Coarsens the primitive meshes of everything that joins the scene, and pauses particle effects out of view.
// Source: quality/fx_lod.cpp.
class FxLod : public Node {
    GDCLASS(FxLod, Node)

public:
    void _ready() override;
    void _process(double delta) override; // called from Mowstead's slow list, not in every frame

protected:
    static void _bind_methods();

private:
    std::unordered_set<uint64_t> particles; // instance ids
    float timer = 0;                        // seconds until the particle effects are checked again

    void _on_added(Node *node);
    void _late(int64_t id);
};
