#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

// A missing file or folder gives an Error or an empty list, but never prints an error line.
class DirAccess : public RefCounted {
    GDCLASS(DirAccess, RefCounted)

protected:
    static void _bind_methods();

public:
    static Error make_dir_recursive_absolute(const String &path);
    static bool dir_exists_absolute(const String &path);
    static PackedStringArray get_files_at(const String &path); // names, sorted
    static PackedStringArray get_directories_at(const String &path);
    static Error remove_absolute(const String &path);
    static Error rename_absolute(const String &from, const String &to); // replaces the target
};

} // namespace godot
