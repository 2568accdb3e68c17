#pragma once

#include <godot_cpp/variant/packed_byte_array.hpp>
#include <godot_cpp/variant/string.hpp>

#include <cstdint>

// Files that must be safe are left to the system itself, as Godot promises less. Source: shell/files.cpp.

// Only the player may read the new file. It takes the old one's name once the disk itself has all of it, so whole files
// are left after a power cut, too. The old one is then `backup`, if that isn't empty. False: the old file is in place.
bool replace_file(const godot::String &path, const godot::PackedByteArray &bytes, const godot::String &backup = "");

// A file that only one program at a time can hold. The system takes it back however that program ends.
class FileLock {
public:
    FileLock() = default;
    FileLock(const FileLock &) = delete;
    ~FileLock();

    // False: another program holds the file. True even if it can neither be opened nor made.
    bool take(const godot::String &path);

private:
    intptr_t file = -1; // the system's number or handle; -1: none
};
