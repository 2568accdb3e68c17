#pragma once

#include <godot_cpp/core/defs.hpp>

namespace godot {

class String;

enum Error {
    OK,
    FAILED,
    ERR_UNAVAILABLE,
    ERR_UNCONFIGURED,
    ERR_UNAUTHORIZED,
    ERR_PARAMETER_RANGE_ERROR,
    ERR_OUT_OF_MEMORY,
    ERR_FILE_NOT_FOUND,
    ERR_FILE_BAD_DRIVE,
    ERR_FILE_BAD_PATH,
    ERR_FILE_NO_PERMISSION,
    ERR_FILE_ALREADY_IN_USE,
    ERR_FILE_CANT_OPEN,
    ERR_FILE_CANT_WRITE,
    ERR_FILE_CANT_READ,
    ERR_FILE_UNRECOGNIZED,
    ERR_FILE_CORRUPT,
    ERR_FILE_MISSING_DEPENDENCIES,
    ERR_FILE_EOF,
    ERR_CANT_OPEN,
    ERR_CANT_CREATE,
    ERR_QUERY_FAILED,
    ERR_ALREADY_IN_USE,
    ERR_LOCKED,
    ERR_TIMEOUT,
    ERR_CANT_CONNECT,
    ERR_CANT_RESOLVE,
    ERR_CONNECTION_ERROR,
    ERR_CANT_ACQUIRE_RESOURCE,
    ERR_CANT_FORK,
    ERR_INVALID_DATA,
    ERR_INVALID_PARAMETER,
    ERR_ALREADY_EXISTS,
    ERR_DOES_NOT_EXIST,
    ERR_DATABASE_CANT_READ,
    ERR_DATABASE_CANT_WRITE,
    ERR_COMPILATION_FAILED,
    ERR_METHOD_NOT_FOUND,
    ERR_LINK_FAILED,
    ERR_SCRIPT_FAILED,
    ERR_CYCLIC_LINK,
    ERR_INVALID_DECLARATION,
    ERR_DUPLICATE_SYMBOL,
    ERR_PARSE_ERROR,
    ERR_BUSY,
    ERR_SKIP,
    ERR_HELP,
    ERR_BUG,
};

// Writes "ERROR: message" (or "WARNING: …") and "   at: function (file:line)" to the error output and the log.
void _err_print_error(const char *function, const char *file, int line, const String &message, bool is_warning = false);
void _err_print_error(const char *function, const char *file, int line, const char *message, bool is_warning = false);
void _err_print_index_error(const char *function, const char *file, int line, int64_t index, int64_t size);

#define ERR_PRINT(m_msg) ::godot::_err_print_error(__func__, __FILE__, __LINE__, m_msg)
#define WARN_PRINT(m_msg) ::godot::_err_print_error(__func__, __FILE__, __LINE__, m_msg, true)

#define ERR_FAIL_INDEX(m_index, m_size)                                                                                \
    if (unlikely((m_index) < 0 || (m_index) >= (m_size))) {                                                            \
        ::godot::_err_print_index_error(__func__, __FILE__, __LINE__, m_index, m_size);                                \
        return;                                                                                                        \
    } else                                                                                                             \
        ((void)0)
#define ERR_FAIL_INDEX_V(m_index, m_size, m_result)                                                                    \
    if (unlikely((m_index) < 0 || (m_index) >= (m_size))) {                                                            \
        ::godot::_err_print_index_error(__func__, __FILE__, __LINE__, m_index, m_size);                                \
        return m_result;                                                                                               \
    } else                                                                                                             \
        ((void)0)
#define ERR_FAIL_COND_MSG(m_cond, m_msg)                                                                               \
    if (unlikely(m_cond)) {                                                                                            \
        ERR_PRINT(m_msg);                                                                                              \
        return;                                                                                                        \
    } else                                                                                                             \
        ((void)0)
#define ERR_FAIL_COND_V_MSG(m_cond, m_result, m_msg)                                                                   \
    if (unlikely(m_cond)) {                                                                                            \
        ERR_PRINT(m_msg);                                                                                              \
        return m_result;                                                                                               \
    } else                                                                                                             \
        ((void)0)
#define ERR_FAIL_COND(m_cond) ERR_FAIL_COND_MSG(m_cond, "Condition \"" #m_cond "\" is true.")
#define ERR_FAIL_COND_V(m_cond, m_result) ERR_FAIL_COND_V_MSG(m_cond, m_result, "Condition \"" #m_cond "\" is true.")
#define ERR_FAIL_NULL(m_pointer) ERR_FAIL_COND_MSG(!(m_pointer), "Parameter \"" #m_pointer "\" is null.")
#define ERR_FAIL_NULL_V(m_pointer, m_result)                                                                           \
    ERR_FAIL_COND_V_MSG(!(m_pointer), m_result, "Parameter \"" #m_pointer "\" is null.")

} // namespace godot
