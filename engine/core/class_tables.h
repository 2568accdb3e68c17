#pragma once

#include "engine/core/name_table.h"

#include <godot_cpp/core/class_db.hpp>

#include <memory>

namespace godot {

struct PropertyEntry {
    PropertyInfo info;
    StringName setter, getter;
    int index = -1; // the first argument for accessors that several properties share; -1: none
    const MethodBind *set = nullptr, *get = nullptr;
};

struct ClassTables {
    // The class's own members, in the order of binding.
    std::vector<std::unique_ptr<MethodBind>> methods;
    std::vector<PropertyEntry> properties;
    std::vector<MethodInfo> signals;
    std::vector<std::pair<StringName, int64_t>> constants;

    // Own and inherited members: built when first needed, dropped when the class or an ancestor changes.
    struct Flat {
        engine::NameTable<const MethodBind> methods;
        std::vector<PropertyEntry> property_list; // base class first
        engine::NameTable<const PropertyEntry> properties;
        engine::NameTable<const MethodInfo> signals;
    };
    std::unique_ptr<Flat> flat;
};

namespace internal {

[[gnu::cold]] const ClassTables::Flat &make_flat(const ClassInfo *info);
inline const ClassTables::Flat &flat_tables(const ClassInfo *info) {
    return likely(info->tables->flat != nullptr) ? *info->tables->flat : make_flat(info);
}

// Runs a valid custom callable. The caller must keep it alive during the call.
Variant call_custom(const Callable &held, const Variant *const *arguments, int count);

} // namespace internal

} // namespace godot
