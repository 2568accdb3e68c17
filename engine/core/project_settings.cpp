/*
 * Holds the project's folders and settings in one record for the whole process and answers path
 * and setting queries from it. The ProjectSettings methods work on that same record, so a value
 * set by a script and one read from project.godot are the same entry. set_project_folders()
 * empties the settings and must therefore run before read_project_settings(), or the values just
 * read are lost.
 */
#include "engine/core/project_settings.h"
#include "engine/core/inside.h"

#include "engine/core/service.h"
#include "engine/core/startup.h"
#include "engine/core/system.h"
#include "engine/core/text_format.h"

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/project_settings.hpp>

#include <cstdlib>

namespace engine {

using godot::Dictionary;
using godot::String;
using godot::Variant;

namespace {

struct Project {
    std::string folder, user_data; // without a slash at the end
    Dictionary settings;           // by "section/name", in the file's order
};
// Deliberately not destroyed, so paths and settings can still be asked for while the program
// exits.
Project &project() {
    static Project &instance = *new Project;
    return instance;
}

std::string usual_user_data() {
    // Only an absolute path counts. An unset, empty or relative value falls back to .local/share
    // in the home folder.
    const char *data = std::getenv("XDG_DATA_HOME");
    return (data && *data == '/' ? data : home_folder() + "/.local/share") + "/Sowbrook";
}

// Turns "/game//" into "/game", but leaves "/" alone, since an empty name would no longer mean the
// root.
std::string without_slash(std::string folder) {
    while (folder.size() > 1 && folder.back() == '/') folder.pop_back();
    return folder;
}

} // namespace

void set_project_folders(const std::string &folder, const std::string &user_data) {
    project().folder = without_slash(folder);
    project().user_data = without_slash(user_data.empty() ? usual_user_data() : user_data);
    project().settings = Dictionary();
}

bool read_project_settings() {
    if (!godot::FileAccess::file_exists("res://project.godot")) return false;
    TextFile file;
    bool whole = parse_text(godot::FileAccess::get_file_as_string("res://project.godot"), file);
    if (!whole) ERR_PRINT(godot::vformat("res://project.godot:%d: %s", file.error_line, file.error));
    for (const TextSection &section : file.sections) {
        // Keys above the first section get no prefix. "config/name" in section "application"
        // becomes "application/config/name".
        String prefix = section.tag.is_empty() ? String() : section.tag + "/";
        for (const auto &entry : entries(section.properties))
            project().settings[prefix + String(entry.key)] = entry.value;
    }
    return whole;
}

std::string system_path(const String &path) {
    std::string text = engine::utf8(path);
    Project &p = project();
    if (text.starts_with("user://")) {
        // Without an earlier set_project_folders(), the usual folder is worked out here once and
        // kept.
        if (p.user_data.empty()) p.user_data = usual_user_data();
        return p.user_data + "/" + text.substr(7);
    }
    // An empty folder means the current working directory.
    if (text.starts_with("res://")) return (p.folder.empty() ? "." : p.folder) + "/" + text.substr(6);
    return text;
}

// Returns the names without the prefix: for "input/", the setting "input/jump" is listed as
// "jump". An empty prefix lists everything.
std::vector<std::pair<String, Variant>> settings_below(const String &prefix) {
    std::vector<std::pair<String, Variant>> found;
    for (const auto &entry : entries(project().settings)) {
        String name = entry.key;
        if (name.begins_with(prefix)) found.emplace_back(name.substr(prefix.length()), entry.value);
    }
    return found;
}

} // namespace engine

namespace godot {

ProjectSettings *ProjectSettings::get_singleton() { return engine::Service<ProjectSettings>::get(); }

void ProjectSettings::_bind_methods() {
    ClassDB::bind_method(D_METHOD("get_setting", "name", "default_value"), &ProjectSettings::get_setting,
                         DEFVAL(Variant()));
    ClassDB::bind_method(D_METHOD("set_setting", "name", "value"), &ProjectSettings::set_setting);
}

// The default is returned only if the name is absent.
Variant ProjectSettings::get_setting(const String &name, const Variant &default_value) const {
    return engine::project().settings.get(name, default_value);
}
void ProjectSettings::set_setting(const String &name, const Variant &value) {
    // Setting null removes the entry, so get_setting() returns its caller's default again.
    if (value.get_type() == Variant::NIL)
        engine::project().settings.erase(name);
    else
        engine::project().settings[name] = value;
}

String ProjectSettings::globalize_path(const String &path) const {
    std::string text = engine::system_path(path);
    if (text.size() > 1 && text.back() == '/' && !path.ends_with("/")) text.pop_back();
    return String::utf8(text.data(), int64_t(text.size()));
}

} // namespace godot
