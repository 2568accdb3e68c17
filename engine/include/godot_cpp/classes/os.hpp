#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

class OS : public Object {
    GDCLASS(OS, Object)

protected:
    static void _bind_methods();

public:
    enum SystemDir {
        SYSTEM_DIR_DESKTOP,
        SYSTEM_DIR_DCIM,
        SYSTEM_DIR_DOCUMENTS,
        SYSTEM_DIR_DOWNLOADS,
        SYSTEM_DIR_MOVIES,
        SYSTEM_DIR_MUSIC,
        SYSTEM_DIR_PICTURES,
        SYSTEM_DIR_RINGTONES,
    };

    static OS *get_singleton();

    PackedStringArray get_cmdline_args() const;      // the arguments before "--"
    PackedStringArray get_cmdline_user_args() const; // the arguments after "--"
    bool has_feature(const String &feature) const;   // "pc", "mobile", "template" …
    bool is_debug_build() const;
    String get_name() const; // "Windows", "macOS", "Linux", "Android"
    String get_version() const;
    String get_version_alias() const;   // the same on Linux
    String get_locale() const;          // "en_US"
    String get_locale_language() const; // "en"
    String get_model_name() const;
    String get_processor_name() const;
    int64_t get_processor_count() const;
    Dictionary get_memory_info() const; // "physical", "free", "available" in bytes
    int64_t get_static_memory_usage() const;
    PackedStringArray get_video_adapter_driver_info() const; // name and version
    String get_executable_path() const;
    String get_user_data_dir() const;
    String get_system_dir(SystemDir dir, bool shared_storage = true) const;
    Error shell_open(const String &uri);
    PackedStringArray get_granted_permissions() const;
    bool request_permission(const String &name); // true: the permission is already granted
    void delay_msec(int64_t msec) const;
};

} // namespace godot
