#include <engine/render/shader_numbers.h>

#include <engine/render/gl_context.h>

#include <cstring>

using namespace godot;

namespace engine {

void write_matrix(float (&out)[16], const Transform3D &t) {
    for (int column = 0; column < 4; column++) {
        Vector3 v = column < 3 ? t.basis.get_column(column) : t.origin;
        out[column * 4] = v.x;
        out[column * 4 + 1] = v.y;
        out[column * 4 + 2] = v.z;
        out[column * 4 + 3] = column == 3 ? 1.0f : 0.0f;
    }
}

void multiply(float (&out)[16], const float (&a)[16], const float (&b)[16]) {
    for (int column = 0; column < 4; column++)
        for (int row = 0; row < 4; row++) {
            float sum = 0;
            for (int i = 0; i < 4; i++) sum += a[i * 4 + row] * b[column * 4 + i];
            out[column * 4 + row] = sum;
        }
}

void write_projection(float (&out)[16], float (&inverse)[16], Vector2 half, float near, float far, bool flat) {
    bool reversed = get_context_features().reversed_depth;
    float depth = far - near, a, b; // clip z = a * z + b
    if (flat) {
        a = reversed ? 1 / depth : -2 / depth;
        b = reversed ? far / depth : -(far + near) / depth;
    } else {
        a = reversed ? near / depth : -(far + near) / depth;
        b = reversed ? near * far / depth : -2 * far * near / depth;
    }
    std::memset(out, 0, sizeof(out));
    std::memset(inverse, 0, sizeof(inverse));
    out[0] = 1 / half.x;
    out[5] = -1 / half.y;
    out[10] = a;
    out[14] = b;
    out[flat ? 15 : 11] = flat ? 1.0f : -1.0f;
    inverse[0] = half.x;
    inverse[5] = -half.y;
    if (flat) {
        inverse[10] = 1 / a;
        inverse[14] = -b / a;
        inverse[15] = 1;
    } else {
        inverse[14] = -1;
        inverse[11] = 1 / b;
        inverse[15] = a / b;
    }
}

void write_color(float *out, const Color &color, float factor) {
    Color linear = color.srgb_to_linear();
    for (int i = 0; i < 3; i++) out[i] = linear[i] * factor;
}

} // namespace engine
