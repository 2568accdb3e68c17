#pragma once

#include <string>
#include <vector>

namespace engine {

void set_command_line(const std::vector<std::string> &arguments, const std::vector<std::string> &user_arguments,
                      bool exported);

// The user's, also where nothing tells the program of it; empty when he has none.
std::string home_folder();

} // namespace engine
