#pragma once

#include <godot_cpp/core/error_macros.hpp>

#include <cerrno>

namespace engine {

// Translates the system's file errors into the engine's.
inline godot::Error error_of(int system_error) {
    switch (system_error) {
    case 0: return godot::OK;
    case ENOENT:
    case ENOTDIR: return godot::ERR_FILE_NOT_FOUND;
    case EACCES:
    case EPERM:
    case EROFS: return godot::ERR_FILE_NO_PERMISSION;
    case EEXIST:
    case ENOTEMPTY: return godot::ERR_ALREADY_EXISTS;
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
    case EIO: return godot::ERR_FILE_CANT_WRITE;
    case ENAMETOOLONG:
    case EINVAL: return godot::ERR_FILE_BAD_PATH;
    default: return godot::FAILED;
    }
}

} // namespace engine
