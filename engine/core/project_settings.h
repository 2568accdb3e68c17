#pragma once

#include <string>

namespace engine {

// Sets the folders of res:// and user:// and forgets all settings. If `user_data` is empty, user:// is the game's
// folder among the user's application data.
void set_project_folders(const std::string &folder, const std::string &user_data);
// Returns false if there is no project.godot, or if it is damaged, which also prints an error. Settings before the
// damage still count.
bool read_project_settings();

} // namespace engine
