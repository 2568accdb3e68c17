/*
 * Registers the mesh classes, their tools and the nodes that draw them with Godot's ClassDB, which
 * makes them known to scripts and scenes by name.
 */
#include <engine/render/meshes.h>

#include <godot_cpp/classes/box_mesh.hpp>
#include <godot_cpp/classes/capsule_mesh.hpp>
#include <godot_cpp/classes/cpu_particles3d.hpp>
#include <godot_cpp/classes/cylinder_mesh.hpp>
#include <godot_cpp/classes/gpu_particles3d.hpp>
#include <godot_cpp/classes/gradient_texture2d.hpp>
#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/prism_mesh.hpp>
#include <godot_cpp/classes/quad_mesh.hpp>
#include <godot_cpp/classes/sphere_mesh.hpp>
#include <godot_cpp/classes/surface_tool.hpp>
#include <godot_cpp/classes/torus_mesh.hpp>

using namespace godot;

// A base class has to be registered before the classes derived from it, so Mesh comes before
// ArrayMesh and GeometryInstance3D before MeshInstance3D. Keep to this order when adding a class.
void engine::register_mesh_classes() {
    // Abstract classes can be used as types in scripts, but not created there.
    GDREGISTER_ABSTRACT_CLASS(Mesh);
    GDREGISTER_CLASS(ArrayMesh);
    GDREGISTER_ABSTRACT_CLASS(PrimitiveMesh);
    GDREGISTER_CLASS(BoxMesh);
    GDREGISTER_CLASS(SphereMesh);
    GDREGISTER_CLASS(CylinderMesh);
    GDREGISTER_CLASS(CapsuleMesh);
    GDREGISTER_CLASS(TorusMesh);
    GDREGISTER_CLASS(PrismMesh);
    GDREGISTER_CLASS(PlaneMesh);
    GDREGISTER_CLASS(QuadMesh);
    GDREGISTER_CLASS(SurfaceTool);
    GDREGISTER_CLASS(MultiMesh);
    GDREGISTER_CLASS(Curve);
    GDREGISTER_CLASS(Gradient);
    GDREGISTER_CLASS(GradientTexture2D);

    GDREGISTER_ABSTRACT_CLASS(GeometryInstance3D);
    GDREGISTER_CLASS(MeshInstance3D);
    GDREGISTER_CLASS(MultiMeshInstance3D);
    GDREGISTER_CLASS(Label3D);
    GDREGISTER_CLASS(CPUParticles3D);
    GDREGISTER_CLASS(GPUParticles3D);
}
