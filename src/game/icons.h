#pragma once

#include <godot_cpp/classes/image_texture.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/callable.hpp>

namespace godot {
class Camera3D;
class Node3D;
class SubViewport;
} // namespace godot

using namespace godot;

// Pictures of models, taken one after the other on a small stage of their own. A texture is returned at once, still
// transparent, and shows its model some frames later. Each key is drawn only once in a run.
// Source: ui/icons.cpp.
class Icons : public Node {
    GDCLASS(Icons, Node)

public:
    static const Vector2i &SIZE(); // pixels
    static const Vector3 &VIEW();  // from the model towards the camera

    static Ref<Texture2D> get_icon(const String &key, const Callable &builder, const Vector2i &size = SIZE(),
                                   const Vector3 &view = VIEW());

    static Icons *_inst;
    static ObjectID _inst_id;
    static Icons *_server();

    SubViewport *viewport = nullptr;
    Camera3D *camera = nullptr;
    Dictionary paints; // id of a model's material -> the same paint in the light of the pictures
    Array queue;       // of [builder, texture, size, view]
    bool busy = false;
    bool just_asked = false; // a picture has been queued since the last frame

    ~Icons() override;
    void _ready() override;
    void _process(double delta) override;

    void _render(const Array &job);
    void _light_parts();
    void _frame(Node3D *model, const Vector3 &view);
    void _wait(const Array &job, int64_t model_id, int frames_left);
    void _corners(Node *node, Array points);

protected:
    static void _bind_methods() {}
};

void statics2_icons();
