#include "engine/program/program.h"

int main(int argument_count, char **arguments) { return engine::run_program(argument_count, arguments); }
