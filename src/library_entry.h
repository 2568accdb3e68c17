#pragma once

#include <gdextension_interface.h>
#include <godot_cpp/godot.hpp>

// What the engine runs at each initialisation level; tests run the scene level by hand.
void init(godot::ModuleInitializationLevel level);
void uninit(godot::ModuleInitializationLevel level);

extern "C" __attribute__((visibility("default"))) GDExtensionBool
mowstead_init(GDExtensionInterfaceGetProcAddress get_proc_address, GDExtensionClassLibraryPtr library,
              GDExtensionInitialization *initialization);
