#include "engine/program/program.h"

#ifdef __SANITIZE_ADDRESS__
// Not our leak: SDL never closes its connection to the desktop's message bus.
extern "C" const char *__lsan_default_suppressions() { return "leak:libdbus-1\n"; }
#endif

int main(int argument_count, char **arguments) {
    return engine::run_program(argument_count, arguments,
                               SOWBROOK_RELEASE ? engine::Build::RELEASE : engine::Build::DEBUG);
}
