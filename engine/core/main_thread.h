#pragma once

#include <cstddef>
#include <functional>

#include <godot_cpp/variant/callable.hpp>

// Work that the main thread does later: deferred calls, and jobs from worker threads.

namespace engine {

// The calls run in order at the next flush, usually in the same frame. Those deferred during a flush still run in it.
void defer(const godot::Callable &callable, const godot::Variant *const *arguments, int count);
void defer(std::function<void()> job);
// Runs everything that is waiting. Called several times a frame, and by tests.
void flush_deferred();
bool has_deferred();

// The only call here that other threads may make: the job joins the deferred queue of the main thread.
void post_to_main_thread(std::function<void()> job);

// For the end of the program: drops all waiting jobs without running them.
void drop_deferred();

} // namespace engine
