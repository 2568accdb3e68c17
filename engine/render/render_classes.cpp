#include <engine/core/registration.h>
#include <engine/render/meshes.h>
#include <engine/render/pictures.h>
#include <engine/render/shader_compiler.h>

#include <engine/core/resource_formats.h>

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/directional_light3d.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/omni_light3d.hpp>
#include <godot_cpp/classes/procedural_sky_material.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/shader_material.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>
#include <godot_cpp/classes/world_environment.hpp>

using namespace godot;

namespace engine {

void install_renderer(); // viewport_render.cpp

static Ref<Resource> read_shader(const String &path) {
    Ref<Shader> shader;
    shader.instantiate();
    shader->set_path(path);
    shader->set_code(FileAccess::get_file_as_string(path));
    return shader;
}

void register_render_classes() {
    register_picture_classes();
    GDREGISTER_VIRTUAL_CLASS(RenderingServer);
    GDREGISTER_CLASS(ViewportTexture);
    GDREGISTER_ABSTRACT_CLASS(Material);
    GDREGISTER_ABSTRACT_CLASS(BaseMaterial3D);
    GDREGISTER_CLASS(StandardMaterial3D);
    GDREGISTER_CLASS(Shader);
    GDREGISTER_CLASS(ShaderMaterial);
    GDREGISTER_CLASS(ProceduralSkyMaterial);
    GDREGISTER_CLASS(Sky);
    GDREGISTER_CLASS(Environment);
    GDREGISTER_CLASS(WorldEnvironment);
    GDREGISTER_CLASS(Camera3D);
    GDREGISTER_CLASS(VisualInstance3D);
    GDREGISTER_ABSTRACT_CLASS(Light3D);
    GDREGISTER_CLASS(DirectionalLight3D);
    GDREGISTER_CLASS(OmniLight3D);
    register_mesh_classes();
    register_resource_format("gdshader", read_shader);
    reset_global_parameters();
    install_renderer();
}

} // namespace engine
