#include "engine/core/extension.h"

#include "engine/core/inside.h"
#include "engine/core/startup.h"
#include "engine/core/text_format.h"

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/godot.hpp>

#include <dlfcn.h>
#include <vector>

namespace engine {

using namespace godot;

namespace {

std::vector<GDExtensionInitialization> &running() {
    static auto &all = *new std::vector<GDExtensionInitialization>;
    return all;
}

// The game library is linked directly to the engine and never asks for a function by name.
GDExtensionInterfaceFunctionPtr no_function(const char *) { return nullptr; }

// With the official binding, the library can't make any engine value while it is being loaded.
void set_library_loading([[maybe_unused]] bool loading) {
#ifdef ENGINE_IS_STRICT
    internal::library_is_loading = loading;
#endif
}

// Keys are feature names joined by dots, as in "linux.x86_64"; the system must have all of them.
String fitting_library(const Dictionary &libraries) {
    for (const auto &entry : entries(libraries)) {
        bool fits = true;
        for (const String &feature : String(entry.key).split("."))
            fits = fits && OS::get_singleton()->has_feature(feature);
        if (fits) return entry.value;
    }
    return String();
}

// A library beside the program comes from the same build, so it is preferred to the project's.
std::string library_path(const String &library) {
    const String beside = OS::get_singleton()->get_executable_path().get_base_dir().path_join(library.get_file());
    return system_path(FileAccess::file_exists(beside) ? beside : library);
}

} // namespace

Error load_extension(const String &configuration) {
    ERR_FAIL_COND_V_MSG(!FileAccess::file_exists(configuration), ERR_FILE_NOT_FOUND,
                        String("There is no file \"") + configuration + "\".");
    TextFile file;
    if (!parse_text(FileAccess::get_file_as_string(configuration), file)) {
        ERR_PRINT(vformat("%s:%d: %s", configuration, file.error_line, file.error));
        return ERR_PARSE_ERROR;
    }
    String symbol, library;
    for (const TextSection &section : file.sections) {
        if (section.tag == "configuration") symbol = section.properties.get("entry_symbol", "");
        if (section.tag == "libraries") library = fitting_library(section.properties);
    }
    ERR_FAIL_COND_V_MSG(symbol.is_empty() || library.is_empty(), ERR_INVALID_DATA,
                        configuration + " names no entry, or no library for this system.");
    const std::string path = library_path(library);
    set_library_loading(true);
    void *handle = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    set_library_loading(false);
    ERR_FAIL_COND_V_MSG(!handle, ERR_CANT_OPEN, String("The game library can't be loaded: ") + dlerror());
    auto entry = reinterpret_cast<GDExtensionInitializationFunction>(dlsym(handle, symbol.utf8().get_data()));
    ERR_FAIL_COND_V_MSG(!entry, ERR_CANT_RESOLVE, library + " has no entry \"" + symbol + "\".");
    return start_extension(entry);
}

Error start_extension(GDExtensionInitializationFunction entry) {
    GDExtensionInitialization library{};
    ERR_FAIL_COND_V_MSG(!entry(&no_function, nullptr, &library) || !library.initialize, ERR_CANT_CREATE,
                        "The game library refused to start.");
    running().push_back(library);
    ClassDB::set_registering_extension(true);
    for (int level = library.minimum_initialization_level; level < GDEXTENSION_MAX_INITIALIZATION_LEVEL; level++)
        library.initialize(library.userdata, GDExtensionInitializationLevel(level));
    ClassDB::set_registering_extension(false);
    return OK;
}

void stop_extensions() {
    while (!running().empty()) {
        GDExtensionInitialization library = running().back();
        running().pop_back();
        for (int level = GDEXTENSION_MAX_INITIALIZATION_LEVEL - 1; level >= library.minimum_initialization_level;
             level--)
            library.deinitialize(library.userdata, GDExtensionInitializationLevel(level));
    }
}

} // namespace engine

namespace godot {

namespace {

struct LibraryCallbacks {
    GDExtensionBinding::Callback initializer, terminator;
};

} // namespace

GDExtensionBool GDExtensionBinding::InitObject::init() const {
    if (!initialization || !initializer) return false;
    static auto &all = *new std::vector<LibraryCallbacks *>; // never freed: the library's `userdata` points to them
    all.push_back(new LibraryCallbacks{initializer, terminator});
    initialization->minimum_initialization_level = GDExtensionInitializationLevel(minimum_level);
    initialization->userdata = all.back();
    initialization->initialize = [](void *callbacks, GDExtensionInitializationLevel level) {
        static_cast<LibraryCallbacks *>(callbacks)->initializer(ModuleInitializationLevel(level));
    };
    initialization->deinitialize = [](void *callbacks, GDExtensionInitializationLevel level) {
        auto *own = static_cast<LibraryCallbacks *>(callbacks);
        if (own->terminator) own->terminator(ModuleInitializationLevel(level));
    };
    return true;
}

} // namespace godot
