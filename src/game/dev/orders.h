#pragma once

#include <godot_cpp/variant/string.hpp>

class Net;

// --orders=FILE lets a test, or somebody at a terminal, control the running game. Whenever the file appears, its lines
// are carried out and it is deleted. A line is an order with its arguments, like "kick BOB"; "help" lists them. The log
// gets the result of each as "ANSWER " and JSON, and the session's news for the player after "NOTE ".
void obey_orders(Net *net, const godot::String &path);
