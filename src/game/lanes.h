#pragma once

#include <godot_cpp/classes/node3d.hpp>

using namespace godot;

// The paths and the road along a farm or its miniature, from one x to another. Source: world/lanes.cpp.
void lay_paths(Node3D *farm, float west, float east); // both paths, of trodden earth
void lay_road(Node3D *farm, float west, float east);
