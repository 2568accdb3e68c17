#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>

#include <span>

using namespace godot;

// The box of what is moved by its shader, or becomes more: it is never taken for out of view.
inline const AABB ANYWHERE(Vector3(-10000, -10, -10000), Vector3(20000, 30, 20000));

// Shows one mesh at many places in a single draw, without shadows, as a new child of `parent`. `data` is none, or four
// numbers a place for the shader. Source: models/kit/scatter.cpp.
MultiMeshInstance3D *scatter(Node *parent, const Ref<Mesh> &mesh, const Ref<Material> &material,
                             std::span<const Transform3D> places, std::span<const Color> data = {});
// Of places that were given from west to east, shows only those before that x.
void show_west_of(MultiMeshInstance3D *scattered, float x);
