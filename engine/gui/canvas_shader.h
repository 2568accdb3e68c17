#pragma once

#include <cstdint>

namespace godot {
class ShaderMaterial;
}

namespace engine {

// A program that draws canvas items, with the locations of its uniforms.
struct CanvasProgram {
    uint32_t program = 0; // 0: can't be used
    int pixels = -1;      // size of the target in pixels
    int time = -1;
    int texture_pixel = -1; // size of one texel in UV
};

constexpr int RECORD_UNIT = 0, TEXTURE_UNIT = 1, MATERIAL_UNIT = 2; // texture units; materials use 2 and up

const CanvasProgram &get_plain_program(bool premultiplied);           // true: for textures with premultiplied colours
const CanvasProgram &get_program_of(godot::ShaderMaterial *material); // plain, if the material has no canvas shader

} // namespace engine
