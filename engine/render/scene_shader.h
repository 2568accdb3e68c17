#pragma once

#include <engine/render/shader_compiler.h>

#include <memory>

namespace engine {

constexpr int MOST_LIGHTS = 16;

// What all materials of one picture share, in the layout of the shaders' block "Scene".
struct SceneLight {
    float place[4]; // in view space: direction to a sun (w 0) or position of a lamp (w 1)
    float color[4]; // linear colour × energy × pi; w: a lamp's falloff exponent
    float more[4];  // 1 / the light's range; opacity of its shadows, 0: it casts none
};
struct SceneBlock {
    float view[16], inv_view[16], projection[16], inv_projection[16];
    float shadow[16];       // matrix from view space into the shadow map, whose coordinates run from 0 to 1
    float ambient[4];       // linear colour × energy
    float fog[4];           // linear colour; density per metre
    float shadow_values[4]; // normal offset, start and end of the fade-out (metres); blur radius (share of the map)
    float viewport_size[2];
    float time;
    int32_t orthogonal;
    int32_t light_count;
    int32_t soft_shadows;
    int32_t padding[2];
    SceneLight lights[MOST_LIGHTS];
};

// The attributes of the vertex arrays.
enum VertexAttribute {
    VERTEX_PLACE,
    VERTEX_NORMAL,
    VERTEX_COLOR,
    VERTEX_UV,
    VERTEX_UV2,
    INSTANCE_ROWS,
    INSTANCE_COLOR = 8,
    INSTANCE_CUSTOM
};

constexpr int SHADOW_UNIT = 0;         // texture unit of the shadow map
constexpr int FIRST_MATERIAL_UNIT = 1; // units of the materials' own textures

struct SceneProgram {
    uint32_t program = 0;
    int node_location = -1, lights_location = -1;
    // The values last sent to the program, so that nothing is sent twice
    bool node_is_identity = false;
    uint32_t lights = ~0u;
    bool tried = false;

    void bind(const float *node, uint32_t light_mask); // `node`: column-major matrix; null: identity
};

// Each pass has a program of its own: a software renderer pays for a shadow lookup even where it branches around it.
enum class ScenePass { DEPTH, WITH_SHADOWS, WITHOUT_SHADOWS };
// The usual cases, one sun and no fog, also have their own programs, in which the loop over the lights skips the sun.
enum class SceneLighting { SUN_ALONE, SUN_AND_LAMPS, ANY };

// A spatial shader with its programs and the pipeline state it needs.
class SceneShader {
public:
    enum Cull : uint8_t { CULL_BACK, CULL_FRONT, CULL_NONE };

    // Returns the same object for the same text.
    static std::shared_ptr<SceneShader> of(const std::shared_ptr<const TranslatedShader> &text);
    explicit SceneShader(const TranslatedShader &text);
    ~SceneShader();

    uint32_t id; // for sorting draw calls
    bool transparent, unshaded, add, depth_test, depth_write;
    bool moves_vertices; // false: in the shadow map, opaque surfaces use a plain shader that they share
    Cull cull;

    // Compiled on first use. Null: the shader is faulty, which is reported once.
    SceneProgram *get_program(ScenePass pass, SceneLighting lighting = SceneLighting::ANY);

private:
    const TranslatedShader &text; // the translated shader, which owns this object
    SceneProgram programs[3][3];  // by pass and lighting

    std::string vertex_text() const;
    std::string fragment_text(ScenePass pass, SceneLighting lighting) const;
};

} // namespace engine
