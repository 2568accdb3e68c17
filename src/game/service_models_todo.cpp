#include "src/game/service_models.h"

// Not written yet.

// service_models/shops.cpp

Node3D *ServiceModels::building(const String &trade) { return memnew(Node3D); }
Node3D *ServiceModels::_carpenter() { return memnew(Node3D); }
Node3D *ServiceModels::_electric() { return memnew(Node3D); }
Node3D *ServiceModels::_vet() { return memnew(Node3D); }
void ServiceModels::_drum(Node3D *parent, const Vector3 &pos, float radius, const Color &color) {}

// service_models/workers.cpp

Dictionary ServiceModels::look(const String &trade) { return {}; }
Node3D *ServiceModels::tool(const String &trade) { return memnew(Node3D); }
Node3D *ServiceModels::back_load(const String &trade) { return memnew(Node3D); }
Node3D *ServiceModels::alert(const String &trade) { return memnew(Node3D); }
Node3D *ServiceModels::damage(const String &trade) { return memnew(Node3D); }
