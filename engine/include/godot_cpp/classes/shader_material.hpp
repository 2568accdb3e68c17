#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/shader.hpp>

#include <unordered_map>

namespace engine {
class MaterialBlock;
}

namespace godot {

// Parameters are stored by name. They survive a change of shader, even if the new shader doesn't have them.
class ShaderMaterial : public Material {
    GDCLASS(ShaderMaterial, Material)

    Ref<Shader> shader;
    std::unordered_map<StringName, Variant, internal::NameHash> parameters;
    std::unique_ptr<engine::MaterialBlock> canvas_block; // the parameters' values for a canvas_item shader

protected:
    static void _bind_methods();

public:
    ShaderMaterial();
    ~ShaderMaterial() override;

    void set_shader(const Ref<Shader> &new_shader) { shader = new_shader; }
    Ref<Shader> get_shader() const { return shader; }
    void set_shader_parameter(const StringName &name, const Variant &value);
    Variant get_shader_parameter(const StringName &name) const; // nil: never set
    Ref<Resource> duplicate(bool deep = false) const override;

    engine::MaterialState *_get_state() override;
    // For 2D drawing: the parameters' values, ready to be bound. Null: the shader isn't a canvas_item shader.
    engine::MaterialBlock *_get_canvas_block();
};

} // namespace godot
