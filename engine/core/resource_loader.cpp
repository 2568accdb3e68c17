/*
 * Loads resources by path: the file extension picks a reader from one table, and the result is
 * kept by path in another. A format must be registered before the first load() of such a file.
 * Saving is refused.
 */
#include "engine/core/inside.h"
#include "engine/core/resource_formats.h"
#include "engine/core/service.h"

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>

#include <unordered_map>

namespace engine {

namespace {

std::unordered_map<std::string, ResourceReader> &formats() {
    static auto &all = *new std::unordered_map<std::string, ResourceReader>;
    return all;
}

ResourceReader reader_of(const godot::String &path) {
    // Lookups use lower case, so "A.SVG" finds the reader for "svg". Extensions must therefore be
    // registered in lower case and without the dot.
    auto found = formats().find(engine::utf8(path.get_extension().to_lower()));
    return found == formats().end() ? nullptr : found->second;
}

// Every resource stays until the program ends, so loading it again returns the same object.
godot::Dictionary &cache() {
    static godot::Dictionary &all = *new godot::Dictionary;
    return all;
}

} // namespace

// Registering an extension again replaces its reader.
void register_resource_format(const char *extension, ResourceReader reader) { formats()[extension] = reader; }

void drop_resources() {
    // Holds the resources until the cache is already empty. A destructor that looks into the cache
    // then finds a valid, empty dictionary instead of one that is being taken apart.
    godot::Dictionary old = cache();
    cache() = godot::Dictionary();
}

} // namespace engine

namespace godot {

ResourceLoader *ResourceLoader::get_singleton() { return engine::Service<ResourceLoader>::get(); }

void ResourceLoader::_bind_methods() {
    ClassDB::bind_method(D_METHOD("load", "path", "type_hint", "cache_mode"), &ResourceLoader::load, DEFVAL(""),
                         DEFVAL(int64_t(CACHE_MODE_REUSE)));
    ClassDB::bind_method(D_METHOD("exists", "path", "type_hint"), &ResourceLoader::exists, DEFVAL(""));
}

Ref<Resource> ResourceLoader::load(const String &path, const String & /* type_hint */, CacheMode cache_mode) {
    // A cached resource is returned without looking at the file, which may be gone by now. The
    // other modes read the file again.
    if (cache_mode == CACHE_MODE_REUSE)
        if (engine::cache().has(path)) return engine::cache()[path];
    ERR_FAIL_COND_V_MSG(!FileAccess::file_exists(path), Ref<Resource>(), String("There is no file \"") + path + "\".");
    engine::ResourceReader reader = engine::reader_of(path);
    ERR_FAIL_COND_V_MSG(!reader, Ref<Resource>(), String("Files like \"") + path + "\" can't be loaded.");
    Ref<Resource> resource = reader(path);
    ERR_FAIL_COND_V_MSG(resource.is_null(), Ref<Resource>(), String("File \"") + path + "\" is damaged.");
    // CACHE_MODE_IGNORE leaves both the cache and the resource's path alone. Otherwise the new
    // object replaces a cached one, while holders of the old object keep it.
    if (cache_mode != CACHE_MODE_IGNORE) {
        resource->set_path(path);
        // The key is the path as written, so two spellings of one file give two objects.
        engine::cache()[path] = resource;
    }
    return resource;
}

bool ResourceLoader::exists(const String &path, const String & /* type_hint */) {
    // Doesn't read the file, so load() can still fail on a damaged one.
    return has_cached(path) || (engine::reader_of(path) && FileAccess::file_exists(path));
}
bool ResourceLoader::has_cached(const String &path) { return engine::cache().has(path); }

ResourceSaver *ResourceSaver::get_singleton() { return engine::Service<ResourceSaver>::get(); }
void ResourceSaver::_bind_methods() {}
// Writes nothing; callers must expect the error every time.
Error ResourceSaver::save(const Ref<Resource> & /* resource */, const String & /* path */, uint32_t /* flags */) {
    return ERR_UNAVAILABLE;
}

} // namespace godot
