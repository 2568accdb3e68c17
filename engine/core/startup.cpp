#include "engine/core/startup.h"

#include "engine/core/log.h"
#include "engine/core/main_thread.h"
#include "engine/core/monitors.h"
#include "engine/core/project_settings.h"
#include "engine/core/registration.h"
#include "engine/core/resource_formats.h"
#include "engine/core/service.h"
#include "engine/core/system.h"
#include "engine/core/values.h"

#include <godot_cpp/classes/crypto.hpp>
#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/hashing_context.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/performance.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/classes/translation_server.hpp>

#include <sys/stat.h>

#include <vector>

namespace engine {

using namespace godot;

void register_core_classes() {
    GDREGISTER_CLASS(Object);
    GDREGISTER_CLASS(RefCounted);
    GDREGISTER_CLASS(Resource);
    GDREGISTER_VIRTUAL_CLASS(Script);
    GDREGISTER_CLASS(Translation);

    register_value_classes();

    GDREGISTER_CLASS(FileAccess);
    GDREGISTER_CLASS(DirAccess);
    GDREGISTER_CLASS(Crypto);
    GDREGISTER_CLASS(HashingContext);

    GDREGISTER_VIRTUAL_CLASS(Engine);
    GDREGISTER_VIRTUAL_CLASS(OS);
    GDREGISTER_VIRTUAL_CLASS(Time);
    GDREGISTER_VIRTUAL_CLASS(Performance);
    GDREGISTER_VIRTUAL_CLASS(ProjectSettings);
    GDREGISTER_VIRTUAL_CLASS(ResourceLoader);
    GDREGISTER_VIRTUAL_CLASS(ResourceSaver);
    GDREGISTER_VIRTUAL_CLASS(TranslationServer);
}

namespace {

std::vector<void (*)()> &services() {
    static auto &all = *new std::vector<void (*)()>;
    return all;
}

} // namespace

void on_stop(void (*destroy)()) { services().push_back(destroy); }

void stop_services() {
    while (!services().empty()) {
        auto destroy = services().back();
        services().pop_back();
        destroy();
    }
}

Error start_core(const CoreOptions &options) {
    if (!ClassDB::class_exists("Object")) register_core_classes();
    set_command_line(options.arguments, options.user_arguments, options.exported);
    set_project_folders(options.project, options.user_data);
    if (options.crash_handler) install_crash_handler();
    const mode_t usual = umask(077); // other users of this computer may not read the player's files
    DirAccess::make_dir_recursive_absolute("user://");
    umask(usual);

    // The settings come first: they say where the log file is.
    const bool found = FileAccess::file_exists("res://project.godot");
    const bool whole = found && read_project_settings();
    auto setting = [](const char *name, const Variant &usual) {
        return ProjectSettings::get_singleton()->get_setting(name, usual);
    };
    if (options.log_file && bool(setting("debug/file_logging/enable_file_logging", true))) {
        String path = setting("debug/file_logging/log_path", "user://logs/godot.log");
        open_log(system_path(path), int(setting("debug/file_logging/max_log_files", 5)));
    }
    return options.project.empty() || whole ? OK : found ? ERR_PARSE_ERROR : ERR_FILE_NOT_FOUND;
}

void stop_core() {
    drop_deferred();
    drop_resources();
    stop_services();
    drop_deferred(); // calls that the services deferred while stopping
    monitors() = Monitors();
    close_log();
}

} // namespace engine
