#pragma once

#include <godot_cpp/core/object.hpp>

namespace engine {

void on_stop(void (*destroy)()); // stop_services() will call `destroy`
void stop_services();            // destroys all services, the newest first

// The one object behind a get_singleton(): made on first use, destroyed by stop_services().
template <typename T> class Service {
    static inline T *instance = nullptr;

    static T *make() {
        instance = memnew(T);
        on_stop([] {
            T *old = instance;
            instance = nullptr;
            memdelete(old);
        });
        return instance;
    }

public:
    static T *get() { return likely(instance != nullptr) ? instance : make(); }
};

} // namespace engine
