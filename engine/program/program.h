#pragma once

#include "engine/program/options.h"

namespace engine {

// Opens the project and runs it until it ends. Returns the program's exit code.
int run_program(const ProgramOptions &options);

enum class Build { DEBUG, RELEASE };
int run_program(int argument_count, const char *const *arguments, Build build = Build::DEBUG);

} // namespace engine
