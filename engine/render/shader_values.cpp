#include <engine/core/monitors.h>
#include <engine/render/gl_context.h>
#include <engine/render/shader_compiler.h>
#include <engine/render/shader_numbers.h>

#include <epoxy/gl.h>

#include <godot_cpp/classes/project_settings.hpp>

#include <cstring>

using namespace godot;

namespace engine {

// --- programs

static uint32_t compile(GLenum stage, const std::string &text, std::string &log) {
    std::string whole = "#version 140\n#extension GL_ARB_explicit_attrib_location : require\n" + text;
    const char *source = whole.c_str();
    uint32_t shader = glCreateShader(stage);
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    GLint good = 0, length = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &good);
    if (good) return shader;
    glGetShaderiv(shader, GL_INFO_LOG_LENGTH, &length);
    log.resize(size_t(length) + 1);
    glGetShaderInfoLog(shader, length, nullptr, log.data());
    log.resize(std::strlen(log.c_str()));
    glDeleteShader(shader);
    return 0;
}

// Returns the driver's first message that has a line number, as "file:line: message". Drivers write "0:14(9): error: …"
// or "0(14) : error …".
static std::string readable(const TranslatedShader &shader, const std::string &log) {
    size_t place = log.find_first_of("0123456789");
    if (place == std::string::npos) return log.substr(0, log.find('\n'));
    char *end = nullptr;
    std::strtoul(log.c_str() + place, &end, 10);
    if (*end != ':' && *end != '(') return log.substr(0, log.find('\n'));
    size_t line = std::strtoul(end + 1, &end, 10);
    end += std::strspn(end, "(): 0123456789");
    std::string message(end, std::strcspn(end, "\n"));
    size_t file = line / FILE_STEP;
    if (file < 1 || file > shader.files.size()) return message;
    String name = shader.files[file - 1];
    return std::string(name.is_empty() ? "shader" : name.utf8().get_data()) + ":" + std::to_string(line % FILE_STEP) +
           ": " + message;
}

uint32_t link_program(const TranslatedShader &shader, const std::string &vertex, const std::string &fragment,
                      std::string &error, int first_unit) {
    monitors().shader_programs++;
    std::string log;
    uint32_t stages[2] = {compile(GL_VERTEX_SHADER, vertex, log), 0};
    if (stages[0]) stages[1] = compile(GL_FRAGMENT_SHADER, fragment, log);
    if (!stages[0] || !stages[1]) {
        if (stages[0]) glDeleteShader(stages[0]);
        error = readable(shader, log);
        return 0;
    }
    uint32_t program = glCreateProgram();
    for (uint32_t stage : stages) {
        glAttachShader(program, stage);
        glDeleteShader(stage); // stays alive until the program is deleted
    }
    glLinkProgram(program);
    GLint good = 0;
    glGetProgramiv(program, GL_LINK_STATUS, &good);
    if (!good) {
        char text[1024] = "";
        glGetProgramInfoLog(program, sizeof(text), nullptr, text);
        error = readable(shader, text);
        glDeleteProgram(program);
        return 0;
    }
    const char *blocks[] = {"Scene", "Material", "Canvas", "Globals"};
    for (uint32_t i = 0; i < 4; i++) {
        uint32_t index = glGetUniformBlockIndex(program, blocks[i]);
        if (index != GL_INVALID_INDEX) glUniformBlockBinding(program, index, i);
    }
    glUseProgram(program);
    for (const ShaderUniform &uniform : shader.uniforms) {
        if (uniform.type != ShaderUniform::SAMPLER) continue;
        int location = glGetUniformLocation(program, String(uniform.name).utf8().get_data());
        if (location >= 0) glUniform1i(location, first_unit + uniform.offset);
    }
    glUseProgram(0);
    return program;
}

// --- values

static float decode(float c) { return c <= 0.04045f ? c / 12.92f : std::pow((c + 0.055f) / 1.055f, 2.4f); }

// Writes the numbers in a value to `out` and returns how many there are.
static int numbers_of(const Variant &value, float (&out)[16]) {
    auto vector = [&](std::initializer_list<float> values) {
        int count = 0;
        for (float number : values) out[count++] = number;
        return count;
    };
    switch (value.get_type()) {
    case Variant::BOOL:
    case Variant::INT:
    case Variant::FLOAT: out[0] = float(value); return 1;
    case Variant::VECTOR2: {
        Vector2 v = value;
        return vector({v.x, v.y});
    }
    case Variant::VECTOR2I: {
        Vector2i v = value;
        return vector({float(v.x), float(v.y)});
    }
    case Variant::VECTOR3: {
        Vector3 v = value;
        return vector({v.x, v.y, v.z, 0});
    }
    case Variant::COLOR: {
        Color c = value;
        return vector({c.r, c.g, c.b, c.a});
    }
    case Variant::RECT2: {
        Rect2 r = value;
        return vector({r.position.x, r.position.y, r.size.x, r.size.y});
    }
    case Variant::PLANE: {
        Plane p = value;
        return vector({p.normal.x, p.normal.y, p.normal.z, p.d});
    }
    case Variant::QUATERNION: {
        Quaternion q = value;
        return vector({q.x, q.y, q.z, q.w});
    }
    case Variant::TRANSFORM3D: write_matrix(out, value); return 16;
    default: return 0;
    }
}

static constexpr int COMPONENTS[] = {1, 1, 1, 2, 3, 4, 16, 0};

// Returns false when the value hasn't changed.
static bool write_element(uint8_t *to, const ShaderUniform &uniform, const float *numbers) {
    size_t size = size_t(COMPONENTS[uniform.type]) * 4;
    float values[16];
    if (uniform.type == ShaderUniform::BOOL || uniform.type == ShaderUniform::INT) {
        int32_t whole = uniform.type == ShaderUniform::BOOL ? numbers[0] != 0 : int32_t(numbers[0]);
        std::memcpy(values, &whole, 4);
    } else {
        std::memcpy(values, numbers, size);
        if (uniform.source_color && size >= 12)
            for (int i = 0; i < 3; i++) values[i] = decode(values[i]);
    }
    if (!std::memcmp(to, values, size)) return false;
    std::memcpy(to, values, size);
    return true;
}

void MaterialBlock::pack(const ShaderUniform &uniform, const Variant &value) {
    if (uniform.type == ShaderUniform::SAMPLER) {
        textures[size_t(uniform.offset)] = Ref<Texture2D>(value);
        return;
    }
    int components = COMPONENTS[uniform.type];
    uint8_t *to = bytes.data() + uniform.offset;
    if (!uniform.array_size) {
        float numbers[16] = {};
        if (!numbers_of(value, numbers))
            for (size_t i = 0; i < uniform.default_value.size(); i++) numbers[i] = uniform.default_value[i];
        unsent |= write_element(to, uniform, numbers);
        return;
    }
    int stride = (components * 4 + 15) / 16 * 16;
    auto write_array = [&](int64_t count, auto &&element) {
        for (int i = 0; i < uniform.array_size; i++) {
            float numbers[16] = {};
            if (i < count) numbers_of(element(i), numbers);
            unsent |= write_element(to + i * stride, uniform, numbers);
        }
    };
    switch (value.get_type()) {
    case Variant::ARRAY: {
        Array list = value;
        return write_array(list.size(), [&](int i) { return list[i]; });
    }
    case Variant::PACKED_VECTOR3_ARRAY: {
        PackedVector3Array list = value;
        return write_array(list.size(), [&](int i) { return Variant(list.ptr()[i]); });
    }
    case Variant::PACKED_VECTOR2_ARRAY: {
        PackedVector2Array list = value;
        return write_array(list.size(), [&](int i) { return Variant(list.ptr()[i]); });
    }
    case Variant::PACKED_COLOR_ARRAY: {
        PackedColorArray list = value;
        return write_array(list.size(), [&](int i) { return Variant(list.ptr()[i]); });
    }
    case Variant::PACKED_FLOAT32_ARRAY: {
        PackedFloat32Array list = value;
        return write_array(list.size(), [&](int i) { return Variant(list.ptr()[i]); });
    }
    default: return write_array(0, [](int) { return Variant(); });
    }
}

MaterialBlock::~MaterialBlock() {
    if (buffer && has_context()) glDeleteBuffers(1, &buffer);
}

void MaterialBlock::set_shader(std::shared_ptr<const TranslatedShader> new_shader,
                               const std::unordered_map<StringName, Variant, internal::NameHash> &values) {
    shader = std::move(new_shader);
    bytes.assign(shader ? size_t(shader->block_size) : 0, 0);
    textures.assign(shader ? size_t(shader->sampler_count) : 0, nullptr);
    unsent = true;
    if (!shader) return;
    for (const ShaderUniform &uniform : shader->uniforms) {
        auto found = values.find(uniform.name);
        pack(uniform, found == values.end() ? Variant() : found->second);
    }
}

void MaterialBlock::set_value(const StringName &name, const Variant &value) {
    const ShaderUniform *uniform = shader ? shader->find(name) : nullptr;
    if (uniform) pack(*uniform, value);
}

static uint32_t default_textures[3], samplers[4];

// One white, black or transparent pixel for textures that were never set.
static uint32_t default_texture(ShaderUniform::DefaultTexture kind) {
    if (default_textures[kind]) return default_textures[kind];
    const uint8_t pixels[3][4] = {{255, 255, 255, 255}, {0, 0, 0, 255}, {0, 0, 0, 0}};
    glGenTextures(1, &default_textures[kind]);
    glBindTexture(GL_TEXTURE_2D, default_textures[kind]);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 1, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, pixels[kind]);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
    return default_textures[kind];
}

static uint32_t sampler_for(const ShaderUniform &uniform) {
    uint32_t &sampler = samplers[uniform.repeat * 2 + uniform.nearest];
    if (sampler) return sampler;
    glGenSamplers(1, &sampler);
    int wrap = uniform.repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE;
    glSamplerParameteri(sampler, GL_TEXTURE_WRAP_S, wrap);
    glSamplerParameteri(sampler, GL_TEXTURE_WRAP_T, wrap);
    glSamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER,
                        uniform.nearest ? GL_NEAREST_MIPMAP_LINEAR : GL_LINEAR_MIPMAP_LINEAR);
    glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, uniform.nearest ? GL_NEAREST : GL_LINEAR);
    if (get_context_features().anisotropic_filter && !uniform.nearest)
        glSamplerParameterf(sampler, GL_TEXTURE_MAX_ANISOTROPY_EXT, 4);
    return sampler;
}

void MaterialBlock::bind(int first_unit) {
    if (!shader) return;
    if (!bytes.empty()) {
        if (!buffer) glGenBuffers(1, &buffer);
        if (unsent) {
            glBindBuffer(GL_UNIFORM_BUFFER, buffer);
            glBufferData(GL_UNIFORM_BUFFER, GLsizeiptr(bytes.size()), bytes.data(), GL_DYNAMIC_DRAW);
            unsent = false;
        }
        glBindBufferBase(GL_UNIFORM_BUFFER, 1, buffer);
    }
    if (textures.empty()) return;
    for (const ShaderUniform &uniform : shader->uniforms) {
        if (uniform.type != ShaderUniform::SAMPLER) continue;
        uint32_t unit = uint32_t(first_unit + uniform.offset);
        glActiveTexture(GL_TEXTURE0 + unit); // first: creating or uploading the texture below uses this unit
        Texture2D *texture = textures[size_t(uniform.offset)].ptr();
        uint32_t name = texture ? texture->_get_gl_texture() : 0;
        if (!name) name = default_texture(uniform.default_texture);
        glBindTexture(GL_TEXTURE_2D, name);
        glBindSampler(unit, sampler_for(uniform));
    }
}

// --- global parameters

namespace {

constexpr int MOST_GLOBALS = 64;

struct Globals {
    std::vector<std::pair<StringName, Variant>> parameters; // by slot
    uint32_t buffer = 0;
    bool unsent = true;

    int find(const StringName &name) const {
        for (size_t i = 0; i < parameters.size(); i++)
            if (parameters[i].first == name) return int(i);
        return -1;
    }
};
Globals &globals() {
    static Globals &globals = *new Globals;
    return globals;
}

Variant declared_value(const StringName &name) {
    ProjectSettings *settings = ProjectSettings::get_singleton();
    if (!settings) return Variant();
    Dictionary declared = settings->get_setting("shader_globals/" + String(name));
    return declared.get("value", Variant());
}

} // namespace

int global_parameter_slot(const StringName &name) {
    Globals &g = globals();
    int slot = g.find(name);
    if (slot >= 0) return slot;
    if (int(g.parameters.size()) == MOST_GLOBALS) return -1;
    g.parameters.emplace_back(name, declared_value(name));
    g.unsent = true;
    return int(g.parameters.size()) - 1;
}

void set_global_parameter(const StringName &name, const Variant &value) {
    Globals &g = globals();
    int slot = global_parameter_slot(name);
    if (slot < 0 || g.parameters[size_t(slot)].second == value) return;
    g.parameters[size_t(slot)].second = value;
    g.unsent = true;
}

Variant get_global_parameter(const StringName &name) {
    int slot = globals().find(name);
    return slot < 0 ? declared_value(name) : globals().parameters[size_t(slot)].second;
}

void reset_global_parameters() {
    Globals &g = globals();
    for (auto &[name, value] : g.parameters) value = declared_value(name);
    g.unsent = true;
}

void bind_global_parameters() {
    Globals &g = globals();
    if (!g.buffer) {
        glGenBuffers(1, &g.buffer);
        g.unsent = true;
    }
    if (g.unsent) {
        float values[MOST_GLOBALS][4] = {};
        for (size_t i = 0; i < g.parameters.size(); i++) {
            float numbers[16] = {};
            numbers_of(g.parameters[i].second, numbers);
            std::memcpy(values[i], numbers, 16);
        }
        glBindBuffer(GL_UNIFORM_BUFFER, g.buffer);
        glBufferData(GL_UNIFORM_BUFFER, sizeof(values), values, GL_DYNAMIC_DRAW);
        g.unsent = false;
    }
    glBindBufferBase(GL_UNIFORM_BUFFER, 3, g.buffer);
}

// Called before the context is destroyed.
void release_shader_values() {
    glDeleteTextures(3, default_textures);
    glDeleteSamplers(4, samplers);
    glDeleteBuffers(1, &globals().buffer);
    std::fill_n(default_textures, 3, 0);
    std::fill_n(samplers, 4, 0);
    globals().buffer = 0;
}

} // namespace engine
