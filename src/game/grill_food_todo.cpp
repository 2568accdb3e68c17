#include "src/game/grill_food.h"

// Not written yet.

Node3D *GrillFood::raw_piece(const String &dish) { return memnew(Node3D); }
Node3D *GrillFood::done_piece(const String &dish) { return memnew(Node3D); }
Node3D *GrillFood::plated(const String &dish) { return memnew(Node3D); }
void GrillFood::_fish(Node3D *parent, const Color &color, bool grilled) {}
void GrillFood::_drumstick(Node3D *parent, const Vector3 &at, const Color &color, bool grilled, bool mirrored) {}
void GrillFood::_steak(Node3D *parent, const Color &meat, const Color &fat, bool grilled) {}
void GrillFood::_patty(Node3D *parent, const Color &color, bool grilled) {}

void GrillFood::_bind_methods() {
    ClassDB::bind_static_method("GrillFood", D_METHOD("raw_piece", "d"), &GrillFood::raw_piece);
    ClassDB::bind_static_method("GrillFood", D_METHOD("done_piece", "d"), &GrillFood::done_piece);
    ClassDB::bind_static_method("GrillFood", D_METHOD("plated", "d"), &GrillFood::plated);
}
