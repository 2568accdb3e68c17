#pragma once

#include <godot_cpp/classes/window.hpp>

namespace godot {

// Lets the player pick a file. Answers once: with "file_selected" or with "canceled".
class FileDialog : public Window {
    GDCLASS(FileDialog, Window)

public:
    enum FileMode {
        FILE_MODE_OPEN_FILE,
        FILE_MODE_OPEN_FILES,
        FILE_MODE_OPEN_DIR,
        FILE_MODE_OPEN_ANY,
        FILE_MODE_SAVE_FILE,
    };
    enum Access { ACCESS_RESOURCES, ACCESS_USERDATA, ACCESS_FILESYSTEM };

private:
    struct Browser; // the dialog of our own
    Browser *browser = nullptr;
    FileMode file_mode = FILE_MODE_SAVE_FILE;
    Access access = ACCESS_RESOURCES;
    PackedStringArray filters;
    String current_dir;
    bool use_native_dialog = false;
    bool answered = false;

    void _open();
    void _close();
    void _select(const String &path);
    void _cancel();

protected:
    static void _bind_methods();
    void _notification(int what);

public:
    FileDialog();
    ~FileDialog() override;
    void set_file_mode(FileMode mode) { file_mode = mode; }
    FileMode get_file_mode() const { return file_mode; }
    void set_access(Access new_access) { access = new_access; }
    Access get_access() const { return access; }
    void set_filters(const PackedStringArray &new_filters) { filters = new_filters; }
    PackedStringArray get_filters() const { return filters; }
    void set_current_dir(const String &folder) { current_dir = folder; }
    String get_current_dir() const { return current_dir; }
    void set_use_native_dialog(bool on) { use_native_dialog = on; }
    bool get_use_native_dialog() const { return use_native_dialog; }
};

} // namespace godot
