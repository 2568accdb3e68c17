#pragma once

#include <string>
#include <vector>

namespace engine {

void set_command_line(const std::vector<std::string> &arguments, const std::vector<std::string> &user_arguments,
                      bool exported);

// The user's home folder, even if HOME isn't set; empty if there is none.
std::string home_folder();

} // namespace engine
