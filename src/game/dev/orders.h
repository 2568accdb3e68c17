#pragma once

#include <godot_cpp/variant/string.hpp>

class Net;

// --orders=FILE: a test, or somebody at a terminal, plays this copy of the game. Whenever the file appears, its lines
// are obeyed and it is deleted. A line is an order and its words ("kick BOB"; "help" lists them); each is answered in
// the log with "ANSWER " and JSON. The session's news for the player go there too, after "NOTE ".
void obey_orders(Net *net, const godot::String &path);
