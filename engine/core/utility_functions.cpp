#include "engine/core/inside.h"

#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

namespace godot {

// The other functions are elsewhere: printing in log.cpp, random numbers in random.cpp, bytes in variant_bytes.cpp.

int64_t UtilityFunctions::hash(const Variant &value) { return value.hash(); }

bool UtilityFunctions::is_instance_valid(const Variant &value) { return value.get_validated_object(); }
bool UtilityFunctions::is_instance_valid(const Object *address) { return address && ObjectDB::is_alive(address); }
bool UtilityFunctions::is_instance_id_valid(int64_t id) { return ObjectDB::get_instance(uint64_t(id)); }
Object *UtilityFunctions::instance_from_id(int64_t id) { return ObjectDB::get_instance(uint64_t(id)); }

bool UtilityFunctions::is_same(const Variant &a, const Variant &b) { return engine::Inside::same(a, b); }

} // namespace godot
