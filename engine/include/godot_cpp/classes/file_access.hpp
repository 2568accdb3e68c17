#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

#include <cstdio>

namespace godot {

// A missing file is a normal result, not an error: nothing here prints.
class FileAccess : public RefCounted {
    GDCLASS(FileAccess, RefCounted)

    std::FILE *file = nullptr;
    String path;
    mutable Error error = OK;
    mutable char last = 0; // last operation, 'r' or 'w': C requires a seek between reading and writing

    bool turn(char direction) const;
    bool write(const void *bytes, size_t count);

protected:
    static void _bind_methods();

public:
    enum ModeFlags { READ = 1, WRITE = 2, READ_WRITE = 3, WRITE_READ = 7 };

    ~FileAccess() override;

    static Ref<FileAccess> open(const String &path, ModeFlags flags); // WRITE truncates; null on failure
    static Error get_open_error();                                    // of the last open()
    static bool file_exists(const String &path);
    static PackedByteArray get_file_as_bytes(const String &path); // empty if the file is missing
    static String get_file_as_string(const String &path);
    static uint64_t get_modified_time(const String &path);

    bool is_open() const { return file != nullptr; }
    String get_path() const { return path; }
    uint64_t get_length() const;
    uint64_t get_position() const;
    void seek(uint64_t position);
    String get_as_text(bool skip_cr = false) const; // the whole file
    PackedByteArray get_buffer(int64_t length) const;

    // A failed write returns false or, if the system notices it later, shows in get_error() after flush() or close().
    bool store_string(const String &text);
    bool store_line(const String &line);
    bool store_buffer(const PackedByteArray &buffer);
    void flush();
    Error get_error() const { return error; }
    void close();
};

} // namespace godot
