#pragma once

#include <godot_cpp/variant/color.hpp>
#include <godot_cpp/variant/transform3d.hpp>
#include <godot_cpp/variant/vector2.hpp>

// Converts the engine's values for shaders: matrices column-major, colours in linear light.

namespace engine {

void write_matrix(float (&out)[16], const godot::Transform3D &t);
void multiply(float (&out)[16], const float (&a)[16], const float (&b)[16]);
// Writes a projection matrix that draws upside down, so that the first row of the picture is the top one. Depth runs
// from 1 (near) to 0 (far) if the driver supports that.
void write_projection(float (&out)[16], float (&inverse)[16], godot::Vector2 half, float near, float far, bool flat);
void write_color(float *out, const godot::Color &color, float factor); // red, green and blue

} // namespace engine
