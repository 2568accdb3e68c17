#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/strict.hpp>

#ifdef ENGINE_IS_STRICT

namespace godot::internal {

constinit bool library_is_loading = false;

void report_early_value() {
    library_is_loading = false; // one line is enough, and it takes engine values
    ERR_PRINT("The library makes an engine value while it is being loaded.");
}

void report_self_assignment() { ERR_PRINT("A value is assigned to itself."); }

} // namespace godot::internal

#endif
