#pragma once

#include <godot_cpp/classes/resource.hpp>

#include <memory>

namespace engine {
struct TranslatedShader;
}

namespace godot {

class Shader : public Resource {
    GDCLASS(Shader, Resource)

    String code;
    mutable std::shared_ptr<const engine::TranslatedShader> translated;
    mutable bool failed = false;

protected:
    static void _bind_methods();

public:
    enum Mode { MODE_SPATIAL, MODE_CANVAS_ITEM };

    void set_code(const String &text);
    String get_code() const { return code; }
    Mode get_mode() const;

    // Null if the code is empty or has errors, which are reported once. Each change of the code gives a new object.
    const std::shared_ptr<const engine::TranslatedShader> &_get_translated() const;
};

} // namespace godot
