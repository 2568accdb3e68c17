#include "src/game/addon_models.h"

#include "src/game/models/kit/parts.h"
#include "src/game/service_models.h"

#include <godot_cpp/classes/surface_tool.hpp>

using namespace parts;

Node3D *AddonModels::_node(Node3D *parent, const Vector3 &pos, float yaw) {
    return frame(parent, pos, Vector3(0, yaw, 0));
}

MeshInstance3D *AddonModels::_tri(const Vector3 &a, const Vector3 &b, const Vector3 &c, const Paint &color,
                                  Node3D *parent) {
    const Vector3 normal = (b - a).cross(c - a).normalized();
    Ref<SurfaceTool> tool;
    tool.instantiate();
    tool->begin(Mesh::PRIMITIVE_TRIANGLES);
    ServiceModels::_tri(tool, a, b, c, normal);
    ServiceModels::_tri(tool, a, b, c, -normal);
    return Models::mi(tool->commit(), color, Vector3(), parent);
}

// A yard's fence, open at the front. Its sides are as long as a yard is deep.
void AddonModels::_fence(Node3D *parent, float back_z, float back_length, float side_x) {
    const auto put = [&](float length, bool along_x, const Vector3 &at) {
        Node3D *run = Models::fence_segment(length, along_x);
        run->set_position(at);
        parent->add_child(run);
    };
    put(back_length, true, Vector3(0, 0, back_z));
    for (float s : SIDES) put(4.8f, false, Vector3(s * side_x, 0, -.9f));
}
