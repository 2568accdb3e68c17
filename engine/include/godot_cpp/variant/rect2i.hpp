#pragma once

#include <godot_cpp/variant/rect2.hpp>
