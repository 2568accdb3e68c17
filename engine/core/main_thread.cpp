#include "engine/core/main_thread.h"

#include <godot_cpp/variant/variant.hpp>

#include <atomic>
#include <mutex>
#include <vector>

namespace engine {

using godot::Callable;
using godot::Variant;

namespace {

struct Job {
    Callable callable;
    uint32_t first = 0, count = 0; // which of Queue::arguments are passed to `callable`
    std::function<void()> job;
};

struct Queue {
    std::vector<Job> jobs;
    std::vector<Variant> arguments; // the arguments of all jobs, one job after the other
    bool flushing = false;

    std::mutex mutex;
    std::vector<std::function<void()>> posted; // jobs from other threads
    std::atomic<bool> has_posted = false;
};
Queue &queue() {
    static Queue &instance = *new Queue;
    return instance;
}

void take_posted(Queue &q) {
    if (!q.has_posted.load(std::memory_order_acquire)) return;
    std::vector<std::function<void()>> posted;
    {
        std::lock_guard lock(q.mutex);
        posted.swap(q.posted);
        q.has_posted.store(false, std::memory_order_relaxed);
    }
    for (auto &job : posted) defer(std::move(job));
}

} // namespace

void defer(const Callable &callable, const Variant *const *arguments, int count) {
    Queue &q = queue();
    Job &job = q.jobs.emplace_back();
    job.callable = callable;
    job.first = uint32_t(q.arguments.size());
    job.count = uint32_t(count);
    for (int i = 0; i < count; i++) q.arguments.push_back(*arguments[i]);
}

void defer(std::function<void()> job) { queue().jobs.emplace_back().job = std::move(job); }

void flush_deferred() {
    Queue &q = queue();
    if (q.flushing) return; // the running flush also runs jobs added meanwhile
    take_posted(q);
    if (q.jobs.empty()) return;
    q.flushing = true;
    std::vector<Variant> arguments;
    std::vector<const Variant *> pointers;
    for (size_t i = 0; i < q.jobs.size(); i++) {
        Job job = std::move(q.jobs[i]); // moved out, because the call may add jobs
        if (job.job) {
            job.job();
            continue;
        }
        arguments.clear();
        pointers.clear();
        for (uint32_t k = 0; k < job.count; k++) arguments.push_back(std::move(q.arguments[job.first + k]));
        for (const Variant &argument : arguments) pointers.push_back(&argument);
        if (job.callable.is_valid()) job.callable.callp(pointers.data(), int(job.count));
    }
    q.jobs.clear();
    q.arguments.clear();
    q.flushing = false;
}

bool has_deferred() {
    Queue &q = queue();
    return !q.jobs.empty() || q.has_posted.load(std::memory_order_acquire);
}

void post_to_main_thread(std::function<void()> job) {
    Queue &q = queue();
    std::lock_guard lock(q.mutex);
    q.posted.push_back(std::move(job));
    q.has_posted.store(true, std::memory_order_release);
}

void drop_deferred() {
    Queue &q = queue();
    take_posted(q);
    while (!q.jobs.empty()) { // destroying the jobs may defer more
        std::vector<Job> jobs = std::move(q.jobs);
        std::vector<Variant> arguments = std::move(q.arguments);
        q.jobs.clear();
        q.arguments.clear();
    }
}

} // namespace engine
