#pragma once

#include <string>
#include <vector>

namespace engine {

void set_command_line(const std::vector<std::string> &arguments, const std::vector<std::string> &user_arguments,
                      bool exported);

} // namespace engine
