#pragma once

// Where the game's web service is. Source: web/web_service.cpp.

#include <godot_cpp/variant/string.hpp>

// Address of a page of the game's web service, such as "/latest.json"; "" in a build without a service.
godot::String web_address(const godot::String &page);
