#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>

#include <span>

using namespace godot;

// A huge bounding box, so that a mesh is never culled: for meshes that a shader moves, or that grow in number.
inline const AABB ANYWHERE(Vector3(-10000, -10, -10000), Vector3(20000, 30, 20000));

// Shows one mesh at many places in a single draw call, without shadows, as a new child of `parent`. `data` is empty or
// has four numbers per place for the shader. Source: models/kit/scatter.cpp.
MultiMeshInstance3D *scatter(Node *parent, const Ref<Mesh> &mesh, const Ref<Material> &material,
                             std::span<const Transform3D> places, std::span<const Color> data = {});
// Shows only the places west of `x`. The places must have been given in order from west to east.
void show_west_of(MultiMeshInstance3D *scattered, float x);
