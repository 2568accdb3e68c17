#pragma once

#include "src/game/models.h"

#include <vector>

namespace godot {
class MultiMeshInstance3D;
}

// A part of a model, to be merged with others into one mesh.
struct MergedPart {
    Ref<Mesh> mesh;
    Transform3D transform; // from the part's space to the root's
    Color color = Color(1, 1, 1);
    int joint = 0; // number of the joint that turns the part in the shader; 0: none
    Vector2 pivot; // the pivot of that joint
};

std::vector<MeshInstance3D *> mesh_parts(Node *root); // at all depths, in the tree's order
Transform3D transform_below(const Node3D *part, const Node3D *root);
Color part_color(const MeshInstance3D *part); // white unless it has a plain material of its own
Ref<ArrayMesh> new_mesh(const Array &arrays); // without a surface when there are no vertices
Ref<ArrayMesh> bake_plant(Node3D *root);      // simplified, because the farm's camera sees thousands of plants

// Faces of different colours that overlap in one plane would flicker, so this lifts the smaller one out of it.
void lift_flush_faces(std::vector<MergedPart> &parts);

// Mesh arrays of positions, normals, colours and indices. A part keeps the colours that it already has in its vertices.
// A tagged mesh also carries each vertex's pivot and joint.
Array merge_parts(const std::vector<MergedPart> &parts, bool tagged);

// A node "Mesh" that shows a tagged mesh as one instance, whose custom data are the angles of joints 1 to 4.
MultiMeshInstance3D *new_posed_figure(const Ref<Mesh> &mesh, const Transform3D &transform);
