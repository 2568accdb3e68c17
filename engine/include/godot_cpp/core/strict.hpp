#pragma once

#include <godot_cpp/core/defs.hpp>

// Mistakes that pass unnoticed here and do harm with the official binding. They are error lines, on which every test
// fails. Since asking takes time, the release doesn't ask.

namespace godot::internal {

#ifdef ENGINE_IS_STRICT
extern bool library_is_loading; // from dlopen until the library's initializer runs
void report_early_value();
void report_self_assignment();

// The content of a new, empty value. The binding can't make one before it is initialised.
inline std::nullptr_t no_content() {
    if (unlikely(library_is_loading)) report_early_value();
    return nullptr;
}
// With the binding, a value that is assigned to itself ends up empty.
inline void check_assignment(const void *to, const void *from, bool has_content) {
    if (unlikely(to == from && has_content)) report_self_assignment();
}
#else
constexpr std::nullptr_t no_content() { return nullptr; }
inline void check_assignment(const void *, const void *, bool) {}
#endif

} // namespace godot::internal
