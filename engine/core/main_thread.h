#pragma once

#include <cstddef>
#include <functional>

#include <godot_cpp/variant/callable.hpp>

// What runs later on the main thread: deferred calls, and what worker threads hand over.

namespace engine {

// Runs in order at the next flush of the same frame; what is deferred during a flush still belongs to it.
void defer(const godot::Callable &callable, const godot::Variant *const *arguments, int count);
void defer(std::function<void()> job);
// Runs everything that is waiting. Called by the frame at its settling points, and by tests.
void flush_deferred();
bool has_deferred();

// The only call here that other threads may make: the job joins the deferred queue of the main thread.
void post_to_main_thread(std::function<void()> job);

// At the end of the program: nothing that still waits is run.
void drop_deferred();

} // namespace engine
