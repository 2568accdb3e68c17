#pragma once

#include "src/game/paint.h"

#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace godot {
class Label3D;
class SurfaceTool;
} // namespace godot

using namespace godot;

// Models of the service trades' shops and workers: "carpenter", "electric" and "vet". HomeModels has the other trades.
class ServiceModels : public RefCounted {
    GDCLASS(ServiceModels, RefCounted)

public:
    // models/service/kit.cpp
    static const Color &GLOW();  // colour of whatever is lit at night
    static const Color &GLASS(); // colour of windows
    static const Array &BOLT();  // outline of a lightning bolt
    static MeshInstance3D *_rod(Node3D *parent, const Vector3 &a, const Vector3 &b, float radius, const Paint &color,
                                int sides);
    static Node3D *_pivot(Node3D *parent, const Vector3 &pos, const Vector3 &rotation);
    static Label3D *_sign(const String &text, float size, const Paint &color, const Vector3 &pos, Node3D *parent);
    static Node3D *_glow_root(Node3D *parent); // the "NightGlow", which is hidden by day
    static MeshInstance3D *_lit(Node3D *glow, const Vector3 &size, const Vector3 &pos);
    static MeshInstance3D *_lit_ball(Node3D *glow, float radius, const Vector3 &pos);
    static void _tri(const Ref<SurfaceTool> &tool, const Vector3 &a, const Vector3 &b, const Vector3 &c,
                     const Vector3 &normal);
    static MeshInstance3D *_shape(const Array &outline, float depth, const Paint &color, const Vector3 &pos,
                                  Node3D *parent, float scale); // a solid plate with this outline in x and y
    static void _wire(Node3D *parent, const Vector3 &a, const Vector3 &b, float sag, const Paint &color, float radius);
    static void _paw(Node3D *parent, const Vector3 &pos, float radius, const Paint &color, float thickness);
    static void _cross(Node3D *parent, const Vector3 &pos, float size, const Paint &color, float thickness);
    static void _window(Node3D *parent, Node3D *glow, const Paint &frame, const Vector3 &pos, float width,
                        float height);
    // Returns a node on the board's face, for further decorations.
    static Node3D *_roof_board(Node3D *parent, const Vector3 &pos, float width, const Paint &board, const Paint &posts,
                               const String &text, const Paint &text_color, float text_size);
    static Array _pin_outline(float radius, float centre_y, float tip_y);

    // models/service/shops.cpp, and carpenter.cpp, electrician.cpp and vet.cpp beside it
    static Node3D *building(const String &trade); // its first child, "NightGlow", is hidden by day
    static Node3D *_carpenter();
    static Node3D *_electric();
    static Node3D *_vet();
    static void _drum(Node3D *parent, const Vector3 &pos, float radius, const Paint &color);

    // models/service/workers.cpp
    static Dictionary look(const String &trade);
    static Node3D *tool(const String &trade);
    static Node3D *back_load(const String &trade); // lies on a person's back at (0, 0.98, 0.27)
    static Node3D *alert(const String &trade);
    static Node3D *damage(const String &trade);

protected:
    static void _bind_methods() {}
};
