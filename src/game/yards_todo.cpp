#include "src/game/models.h"

// Not written yet.

// models/yards.cpp

Node3D *Models::fence_segment(float length, bool along_x) { return memnew(Node3D); }
void Models::_yard_edge(Node3D *parent, const Vector2 &size, const Vector3 &centre, const Color &ground) {}
Node3D *Models::barn(const Color &wall, const Color &ground, const Color &roof) { return memnew(Node3D); }
Node3D *Models::calf_barn() { return memnew(Node3D); }
Node3D *Models::bale_feeder() { return memnew(Node3D); }
Node3D *Models::coop(const Color &roof) { return memnew(Node3D); }
