#pragma once

#include <godot_cpp/classes/tween.hpp>
