#pragma once

#include "src/game/models/kit/viewer_table.h"

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/variant/aabb.hpp>

#include <string>
#include <vector>

using namespace godot;

std::vector<const ViewerRow *> all_rows(); // by name
const ViewerRow *find_row(const std::string &name);

int part_count(Node *node);
AABB bounds(Node3D *model); // of all that is drawn, in the model's own space
std::string summary(Node3D *model);
int triangle_count(Node *node);
void print_children(Node3D *model);
void print_parts(Node3D *model); // shape, size, colour, place and turn of each
