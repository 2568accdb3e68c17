/*
 * Binds the properties and the signal common to all resources, and duplicates a resource by
 * creating a new object and setting each stored property on it. A property without the storage
 * flag is skipped, so a class that needs such a value in its copies has to see to it separately.
 */
#include "engine/core/class_tables.h"
#include "engine/core/names.h"

#include <godot_cpp/classes/resource.hpp>

namespace godot {

void Resource::_bind_methods() {
    // Name and path aren't stored properties, since the game recognises equal meshes by their stored properties.
    internal::bind_property("resource_name", &Resource::set_name, "set_name", &Resource::get_name, "get_name",
                            PROPERTY_USAGE_EDITOR);
    internal::bind_property("resource_path", &Resource::set_path, "set_path", &Resource::get_path, "get_path",
                            PROPERTY_USAGE_EDITOR);
    ClassDB::bind_method(D_METHOD("emit_changed"), &Resource::emit_changed);
    ADD_SIGNAL(MethodInfo("changed"));
}

Ref<Resource> Resource::duplicate(bool deep) const {
    const ClassInfo *info = get_class_info();
    ERR_FAIL_COND_V_MSG(!info->create, Ref<Resource>(),
                        String("Resources of class \"") + info->name + "\" can't be duplicated.");
    Ref<Resource> copy(cast_to<Resource>(info->create()));
    // The name isn't a stored property, so the loop below would miss it. The path isn't copied
    // either.
    copy->name = name;
    for (const PropertyEntry &property : internal::flat_tables(info).property_list) {
        if (!(property.info.usage & PROPERTY_USAGE_STORAGE)) continue;
        Variant value = get(property.info.name);
        if (value.get_type() == Variant::ARRAY || value.get_type() == Variant::DICTIONARY) {
            // Arrays and dictionaries are shared by reference, so even a shallow copy needs its
            // own, or changing one resource would change the other.
            value = value.duplicate(deep);
        } else if (deep && value.get_type() == Variant::OBJECT) {
            // Only resources are duplicated in turn; other objects, and all objects in a shallow
            // copy, stay shared with the original.
            if (auto *part = cast_to<Resource>(value.get_validated_object())) value = part->duplicate(true);
        }
        copy->set(property.info.name, value);
    }
    copy->_copy_meta_from(this);
    return copy;
}

void Resource::emit_changed() { emit_signal(ENGINE_NAME("changed")); }

} // namespace godot
