#pragma once

#include <gdextension_interface.h>
#include <godot_cpp/core/class_db.hpp>

namespace godot {

enum ModuleInitializationLevel {
    MODULE_INITIALIZATION_LEVEL_CORE = GDEXTENSION_INITIALIZATION_CORE,
    MODULE_INITIALIZATION_LEVEL_SERVERS = GDEXTENSION_INITIALIZATION_SERVERS,
    MODULE_INITIALIZATION_LEVEL_SCENE = GDEXTENSION_INITIALIZATION_SCENE,
    MODULE_INITIALIZATION_LEVEL_EDITOR = GDEXTENSION_INITIALIZATION_EDITOR,
};

class GDExtensionBinding {
public:
    using Callback = void (*)(ModuleInitializationLevel level);

    class InitObject {
        GDExtensionInterfaceGetProcAddress get_proc_address;
        GDExtensionClassLibraryPtr library;
        GDExtensionInitialization *initialization;
        Callback initializer = nullptr;
        Callback terminator = nullptr;
        ModuleInitializationLevel minimum_level = MODULE_INITIALIZATION_LEVEL_CORE;

    public:
        InitObject(GDExtensionInterfaceGetProcAddress get_proc_address, GDExtensionClassLibraryPtr library,
                   GDExtensionInitialization *initialization)
            : get_proc_address(get_proc_address), library(library), initialization(initialization) {}
        void register_initializer(Callback callback) { initializer = callback; }
        void register_terminator(Callback callback) { terminator = callback; }
        void set_minimum_library_initialization_level(ModuleInitializationLevel level) { minimum_level = level; }
        GDExtensionBool init() const;
    };
};

namespace internal {
// Called by the binding for each engine class that the game uses. Here it only checks that the class exists.
void register_engine_class(const StringName &name, const GDExtensionInstanceBindingCallbacks *callbacks);
} // namespace internal

} // namespace godot
