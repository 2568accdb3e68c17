/*
 * Keeps a material's translated shader, its block of values and the SceneShader obtained from it
 * in step through set_text().
 */
#pragma once

#include <engine/render/scene_shader.h>

namespace engine {

// What the renderer keeps for a material.
struct MaterialState {
    std::shared_ptr<SceneShader> shader;
    std::shared_ptr<const TranslatedShader> text;
    MaterialBlock block;
    int priority = 0;
    uint32_t id; // for sorting draw calls

    MaterialState() {
        // One counter serves all materials, so the first gets id 1 and 0 is left over.
        static uint32_t last = 0;
        id = ++last;
    }
    void set_text(const std::shared_ptr<const TranslatedShader> &new_text,
                  const std::unordered_map<godot::StringName, godot::Variant, godot::internal::NameHash> &values) {
        block.set_shader(new_text, values);
        text = new_text;
        shader = text ? SceneShader::of(text) : nullptr;
    }
};

void release_standard_shaders();

} // namespace engine
