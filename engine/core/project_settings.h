#pragma once

#include <string>

namespace engine {

// Folders of res:// and user:// (empty: the usual one). Forgets all settings.
void set_project_folders(const std::string &folder, const std::string &user_data);
// False when there is no project.godot, or with an error line when it is damaged; what was good in it counts.
bool read_project_settings();

} // namespace engine
