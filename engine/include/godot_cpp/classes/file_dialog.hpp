#pragma once

#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>

#include <memory>

namespace godot {

// Lets the player pick a file. Ends with one signal: "file_selected" or "canceled".
class FileDialog : public Window {
    GDCLASS(FileDialog, Window)

public:
    enum FileMode { FILE_MODE_OPEN_FILE = 0 };
    enum Access { ACCESS_FILESYSTEM = 2 };

private:
    struct Browser;
    std::unique_ptr<Browser> browser; // what the dialog consists of while it is shown; otherwise null
    FileMode file_mode = FILE_MODE_OPEN_FILE;
    Access access = ACCESS_FILESYSTEM;
    PackedStringArray filters;
    String current_dir;
    bool use_native_dialog = false;

    void _shown_or_hidden();
    void _open();
    void _build();
    void _open_pressed();
    void _show_folder(const String &folder);
    void _choose(const String &path);
    void _answer(const String &path); // "": no file was picked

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
    // Each filter lists its patterns, then its label: "*.png, *.jpg ; PICTURES".
    void set_filters(const PackedStringArray &new_filters) { filters = new_filters; }
    PackedStringArray get_filters() const { return filters; }
    void set_current_dir(const String &folder);
    String get_current_dir() const { return current_dir; }
    void set_use_native_dialog(bool on) { use_native_dialog = on; }
    bool get_use_native_dialog() const { return use_native_dialog; }
};

} // namespace godot
