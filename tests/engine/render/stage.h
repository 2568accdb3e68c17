#pragma once

#include <engine/core/monitors.h>
#include <engine/core/registration.h>
#include <engine/core/startup.h>
#include <engine/render/gl_context.h>
#include <engine/render/instances.h>

#include <gtest/gtest.h>

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/classes/world_environment.hpp>

// Small offscreen pictures, so that tests can look at their pixels.

namespace stage {

using namespace godot;

struct Pixel {
    int r = 0, g = 0, b = 0, a = 255;

    bool near(const Pixel &p, int tolerance = 1) const {
        return std::abs(r - p.r) <= tolerance && std::abs(g - p.g) <= tolerance && std::abs(b - p.b) <= tolerance &&
               std::abs(a - p.a) <= tolerance;
    }
    friend std::ostream &operator<<(std::ostream &out, const Pixel &p) {
        return out << "(" << p.r << ", " << p.g << ", " << p.b << ", " << p.a << ")";
    }
};

#define EXPECT_PIXEL(m_pixel, ...)                                                                                     \
    EXPECT_PRED_FORMAT2(                                                                                               \
        [](const char *what, const char *, const stage::Pixel &is, const stage::Pixel &wanted) {                       \
            return is.near(wanted) ? testing::AssertionSuccess()                                                       \
                                   : testing::AssertionFailure() << what << " is " << is << ", expected " << wanted;   \
        },                                                                                                             \
        (m_pixel), (stage::Pixel{__VA_ARGS__}))

inline engine::CoreOptions core_options{.log_file = false}; // an empty project, unless a test names one first

// The one tree of the program, with a context.
inline SceneTree &tree() {
    static SceneTree *tree = [] {
        engine::start_core(core_options);
        engine::register_scene_classes();
        engine::register_render_classes();
        setenv("force_gl_names_reuse", "true", 1);                           // as the drivers of most graphics cards do
        setenv("MESA_EXTENSION_OVERRIDE", "-GL_ARB_texture_multisample", 0); // OpenGL 3.1, as on a Raspberry Pi
        setenv("MESA_DEBUG", "silent", 0);
        if (!engine::make_offscreen_context()) std::abort();
        std::atexit(engine::destroy_context); // else the driver's own memory counts as a leak
        SceneTree *made = memnew(SceneTree);
        made->get_root()->set_size(Vector2i(32, 32));
        made->_start();
        return made;
    }();
    if (!engine::monitors().main_loop) engine::start_core(core_options); // another kind of test has stopped it
    engine::monitors().main_loop = tree;
    return *tree;
}

inline Array surface(const PackedVector3Array &vertices, const PackedInt32Array &indices, const Color &color,
                     const Vector3 &normal = Vector3(0, 0, 1)) {
    PackedVector3Array normals;
    PackedColorArray colors;
    PackedVector2Array uvs;
    for (int64_t i = 0; i < vertices.size(); i++) {
        normals.push_back(normal);
        colors.push_back(color);
        uvs.push_back(Vector2(vertices[i].x + 0.5f, 0.5f - vertices[i].y));
    }
    Array arrays;
    arrays.resize(13);
    arrays[0] = vertices;
    arrays[1] = normals;
    arrays[3] = colors;
    arrays[4] = uvs;
    arrays[12] = indices;
    return arrays;
}

// In x-y round the origin, seen from +z.
inline Array quad(float width = 1, float height = 1, const Color &color = Color(1, 1, 1)) {
    float x = width / 2, y = height / 2;
    return surface({Vector3(-x, y, 0), Vector3(x, y, 0), Vector3(x, -y, 0), Vector3(-x, -y, 0)}, {0, 1, 2, 0, 2, 3},
                   color);
}

// The smallest drawn node.
class Drawn : public GeometryInstance3D {
    GDCLASS(Drawn, GeometryInstance3D)

protected:
    static void _bind_methods() {}

public:
    engine::Geometry geometry;

    Drawn(const Array &arrays, const Ref<Material> &material, const Vector3 &at = Vector3()) {
        geometry.add_surface(arrays, material);
        _get_instance().draw(&geometry);
        set_position(at);
    }
    ~Drawn() override { _get_instance().draw(nullptr); }
};

inline Ref<StandardMaterial3D> paint(const Color &color, bool unshaded = true) {
    Ref<StandardMaterial3D> material;
    material.instantiate();
    material->set_albedo(color);
    if (unshaded) material->set_shading_mode(BaseMaterial3D::SHADING_MODE_UNSHADED);
    return material;
}

// A world of its own. The camera stands at z = 10, looks along -z and sees 2 x 2 m unless told otherwise.
class Stage {
public:
    SubViewport *viewport = memnew(SubViewport);
    Camera3D *camera = memnew(Camera3D);
    WorldEnvironment *world = memnew(WorldEnvironment);
    Ref<Environment> environment;

    explicit Stage(int size = 32, const char *background = "000000") {
        viewport->set_size(Vector2i(size, size));
        viewport->set_use_own_world_3d(true);
        viewport->set_update_mode(SubViewport::UPDATE_ALWAYS);
        environment.instantiate();
        environment->set_background(Environment::BG_COLOR);
        environment->set_bg_color(Color(background));
        environment->set_ambient_source(Environment::AMBIENT_SOURCE_DISABLED);
        world->set_environment(environment);
        viewport->add_child(world);
        camera->set_orthogonal(2, 0.5f, 100);
        camera->set_position(Vector3(0, 0, 10));
        viewport->add_child(camera);
        tree().get_root()->add_child(viewport);
    }
    ~Stage() { memdelete(viewport); }

    template <typename T> T *add(T *node) {
        viewport->add_child(node);
        return node;
    }
    Drawn *add(const Array &arrays, const Ref<Material> &material, const Vector3 &at = Vector3()) {
        return add(memnew(Drawn(arrays, material, at)));
    }

    Ref<Image> draw(double seconds = 1.0 / 60) {
        tree()._run_frame(seconds);
        image = viewport->get_texture()->get_image();
        return image;
    }
    // After draw()
    Pixel pixel(int x, int y) const {
        Color c = image->get_pixel(x, y);
        return {int(c.r * 255 + 0.5f), int(c.g * 255 + 0.5f), int(c.b * 255 + 0.5f), int(c.a * 255 + 0.5f)};
    }
    Pixel middle() {
        draw();
        return pixel(image->get_width() / 2, image->get_height() / 2);
    }
    // Anything at all but the black background
    bool sees_something() {
        draw();
        PackedByteArray bytes = image->get_data();
        for (int64_t i = 0; i < bytes.size(); i++)
            if (i % 4 != 3 && bytes.ptr()[i] > 8) return true;
        return false;
    }
    int lit_columns(int row) const { // of one row, how many pixels aren't black
        int count = 0;
        for (int x = 0; x < image->get_width(); x++) count += pixel(x, row).r > 127;
        return count;
    }

private:
    Ref<Image> image;
};

} // namespace stage
