/*
 * Each of these model functions returns a new, empty Node3D and ignores its arguments, so there is
 * a node to place but nothing to see. It has no parent yet; the caller must add or free it.
 */
#include "src/game/models.h"

// Not written yet.

// models/vehicles.cpp

Node3D *Models::tractor(const Color &body) { return memnew(Node3D); }
Node3D *Models::truck(const Color &body) { return memnew(Node3D); }

// models/props.cpp

Node3D *Models::counter(const Color &accent) { return memnew(Node3D); }
Node3D *Models::depot() { return memnew(Node3D); }
Node3D *Models::pallet() { return memnew(Node3D); }
Node3D *Models::barrel() { return memnew(Node3D); }
Node3D *Models::cafe_table(const Color &canopy) { return memnew(Node3D); }
Node3D *Models::gate_arch(const Color &board) { return memnew(Node3D); }
Node3D *Models::machine(const Color &body, const String &title, const String &product) { return memnew(Node3D); }
