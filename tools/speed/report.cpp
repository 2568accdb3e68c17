/*
 * Writes the table of measurements to a stream of its own. open must come first: it duplicates
 * standard output for the table and then points stdout at /dev/null, so the game's prints vanish
 * while the rows stay visible. Both forms of figure share begin_line, and detail goes through
 * figure too.
 */
#include "tools/speed/report.h"

#include <unistd.h>

#include <cstdio>

using godot::String;

namespace report {

static FILE *table = nullptr;
static bool tells_details = false;

void open(bool with_details) {
    tells_details = with_details;
    table = fdopen(dup(STDOUT_FILENO), "w");
    // Each row leaves the buffer at its line end. The measuring processes end with _exit, which
    // would drop rows still waiting there.
    setvbuf(table, nullptr, _IOLBF, 0);
    if (!std::freopen("/dev/null", "w", stdout)) std::perror("/dev/null");
}

void heading(const char *text) { std::fprintf(table, "%s\n", text); }

static void begin_line(const String &what, double value, const char *unit) {
    // Two decimals below 100, none from there on: 12.34, but 123.
    std::fprintf(table, "  %-66s %8.*f %-5s", what.utf8().get_data(), value < 100 ? 2 : 0, value, unit);
}

void figure(const String &what, double value, const char *unit) {
    begin_line(what, value, unit);
    std::fputc('\n', table);
}

void figure(const String &what, double value, const char *unit, double aim) {
    begin_line(what, value, unit);
    std::fprintf(table, " under %-5g %s\n", aim, value < aim ? "met" : "MISSED");
}

void detail(const String &what, double value, const char *unit) {
    if (tells_details) figure("  " + what, value, unit);
}

} // namespace report
