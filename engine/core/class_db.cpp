#include "engine/core/class_tables.h"

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/godot.hpp>

#include <cstring>

namespace godot {

namespace {

// Never destroyed: the game's own statics look their classes up until the program ends.
struct Registry {
    engine::NameTable<ClassInfo> by_name;
    std::vector<ClassInfo *> all;
    std::vector<ClassInfo *> registering; // a stack: registering a class may register another
    bool extension = false;
};
Registry &registry() {
    static Registry &instance = *new Registry;
    return instance;
}

ClassInfo *find_class(const StringName &name) {
    ClassInfo *info = registry().by_name.find(name);
    return info && info->registered ? info : nullptr;
}

ClassInfo *target_class(const StringName &name) {
    Registry &r = registry();
    if (name.is_empty()) return r.registering.empty() ? nullptr : r.registering.back();
    return r.by_name.find(name);
}

void drop_flat(const ClassInfo *changed) {
    for (ClassInfo *info : registry().all)
        if (info->derives_from(changed)) info->tables->flat.reset();
}

} // namespace

ClassInfo *ClassInfo::of(const char *name, ClassInfo *parent) {
    if (const char *last = std::strrchr(name, ':')) name = last + 1; // "Hud::StarBadge" becomes "StarBadge"
    Registry &r = registry();
    StringName key(name);
    if (ClassInfo *known = r.by_name.find(key)) {
        if (known->parent != parent) ERR_PRINT(String("Two classes are named \"") + key + "\".");
        return known;
    }
    auto *info = new ClassInfo;
    info->name = key;
    info->parent = parent;
    if (parent) {
        info->depth = parent->depth + 1;
        if (info->depth >= MAX_DEPTH) {
            ERR_PRINT(String("Class \"") + key + "\" has too many ancestors.");
            std::abort();
        }
        std::memcpy(info->ancestors, parent->ancestors, sizeof info->ancestors);
    }
    info->ancestors[info->depth] = info;
    info->tables = new ClassTables;
    r.by_name.set(info->name, info);
    r.all.push_back(info);
    return info;
}

const ClassTables::Flat &internal::make_flat(const ClassInfo *info) {
    auto flat = std::make_unique<ClassTables::Flat>();
    for (int depth = 0; depth <= info->depth; depth++) {
        const ClassTables &own = *info->ancestors[depth]->tables;
        for (const auto &method : own.methods) flat->methods.set(method->get_name(), method.get());
        for (const MethodInfo &signal : own.signals) flat->signals.set(signal.name, &signal);
        for (const PropertyEntry &property : own.properties) {
            PropertyEntry *same = nullptr;
            for (PropertyEntry &known : flat->property_list)
                if (known.info.name == property.info.name) same = &known;
            if (same)
                *same = property;
            else
                flat->property_list.push_back(property);
        }
    }
    for (PropertyEntry &property : flat->property_list) {
        property.get = flat->methods.find(property.getter);
        property.set = flat->methods.find(property.setter);
        flat->properties.set(property.info.name, &property);
    }
    info->tables->flat = std::move(flat);
    return *info->tables->flat;
}

void ClassDB::begin_class(ClassInfo *info, Object *(*create)()) {
    Registry &r = registry();
    if (r.extension && info->parent && !info->parent->registered)
        ERR_PRINT(String("Class \"") + info->name + "\" is registered before its parent \"" + info->parent->name +
                  "\".");
    info->create = create;
    info->registered = true;
    info->extension = r.extension;
    r.registering.push_back(info);
}

void ClassDB::end_class(ClassInfo *info) {
    registry().registering.pop_back();
    drop_flat(info);
}

MethodBind *ClassDB::add_method(const MethodDefinition &definition, const internal::MethodPointer &method,
                                std::vector<Variant> defaults) {
    ClassInfo *info = target_class(StringName());
    ERR_FAIL_COND_V_MSG(!info, nullptr, String("Method \"") + definition.name + "\" is bound outside of a class.");
    ERR_FAIL_COND_V_MSG(method.argument_count > MethodBind::MAX_ARGUMENTS, nullptr,
                        String("Method \"") + definition.name + "\" has too many arguments.");
    if (int(defaults.size()) > method.argument_count) {
        ERR_PRINT(String("Method \"") + definition.name + "\" has more defaults than arguments.");
        defaults.resize(size_t(method.argument_count));
    }
    MethodBind *bind = nullptr;
    for (const auto &known : info->tables->methods)
        if (known->name == definition.name) bind = known.get(); // already bound: the new binding replaces the old one
    if (!bind) bind = info->tables->methods.emplace_back(std::make_unique<MethodBind>()).get();
    bind->name = definition.name;
    bind->class_name = info->name;
    bind->method = method;
    bind->defaults = std::move(defaults);
    return bind;
}

void ClassDB::add_property(const StringName &class_name, const PropertyInfo &property, const StringName &setter,
                           const StringName &getter, int index) {
    ClassInfo *info = target_class(class_name);
    ERR_FAIL_COND_MSG(!info, String("Property \"") + property.name + "\" belongs to no class.");
    PropertyEntry entry{property, setter, getter, index};
    for (PropertyEntry &known : info->tables->properties) {
        if (known.info.name != property.name) continue;
        known = entry;
        return;
    }
    info->tables->properties.push_back(entry);
}

void ClassDB::add_signal(const StringName &class_name, const MethodInfo &signal) {
    ClassInfo *info = target_class(class_name);
    ERR_FAIL_COND_MSG(!info, String("Signal \"") + signal.name + "\" belongs to no class.");
    for (MethodInfo &known : info->tables->signals) {
        if (known.name != signal.name) continue;
        known = signal;
        return;
    }
    info->tables->signals.push_back(signal);
}

void ClassDB::bind_integer_constant(const StringName &class_name, const StringName & /* enum_name */,
                                    const StringName &name, int64_t value, bool /* is_bitfield */) {
    ClassInfo *info = target_class(class_name);
    ERR_FAIL_COND_MSG(!info, String("Constant \"") + name + "\" belongs to no class.");
    for (auto &known : info->tables->constants) {
        if (known.first != name) continue;
        known.second = value;
        return;
    }
    info->tables->constants.emplace_back(name, value);
}

bool ClassDB::class_exists(const StringName &name) { return find_class(name) != nullptr; }

bool ClassDB::is_parent_class(const StringName &name, const StringName &ancestor) {
    ClassInfo *info = find_class(name), *other = find_class(ancestor);
    return info && other && info->derives_from(other);
}

StringName ClassDB::get_parent_class(const StringName &name) {
    ClassInfo *info = find_class(name);
    return info && info->parent ? info->parent->name : StringName();
}

ClassDB::APIType ClassDB::class_get_api_type(const StringName &name) {
    ClassInfo *info = find_class(name);
    return !info ? API_NONE : info->extension ? API_EXTENSION : API_CORE;
}

PackedStringArray ClassDB::get_class_list() {
    PackedStringArray names;
    for (const ClassInfo *info : registry().all)
        if (info->registered) names.push_back(info->name);
    return names;
}

int64_t ClassDB::class_get_integer_constant(const StringName &class_name, const StringName &name) {
    for (ClassInfo *info = find_class(class_name); info; info = info->parent)
        for (const auto &constant : info->tables->constants)
            if (constant.first == name) return constant.second;
    return 0;
}

Object *ClassDB::instantiate(const StringName &name) {
    ClassInfo *info = find_class(name);
    return info && info->create ? info->create() : nullptr;
}

const MethodBind *ClassDB::get_method(const ClassInfo *info, const StringName &name) {
    return internal::flat_tables(info).methods.find(name);
}

Variant ClassDB::call_static(const StringName &class_name, const StringName &method, const Array &arguments) {
    ClassInfo *info = find_class(class_name);
    const MethodBind *bind = info ? get_method(info, method) : nullptr;
    ERR_FAIL_COND_V_MSG(!bind || !bind->is_static(), Variant(),
                        String("No static method \"") + class_name + "." + method + "\".");
    std::vector<const Variant *> pointers;
    for (const Variant &argument : arguments) pointers.push_back(&argument);
    GDExtensionCallError error;
    return bind->call(nullptr, pointers.data(), int(pointers.size()), error);
}

void ClassDB::set_registering_extension(bool on) { registry().extension = on; }

namespace {

[[gnu::cold, gnu::noinline]] void refuse_call(const MethodBind &method, int count, GDExtensionCallError &error) {
    const int most = method.get_argument_count(), least = most - method.get_default_count();
    error.error = count > most ? GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS : GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS;
    error.argument = error.expected = count > most ? most : least;
    ERR_PRINT(vformat("\"%s\" takes %d arguments, not %d: not called.", method.get_name(), error.expected, count));
}

} // namespace

Variant MethodBind::call(Object *object, const Variant *const *arguments, int count,
                         GDExtensionCallError &error) const {
    Variant result;
    error.error = GDEXTENSION_CALL_OK;
    const int wanted = method.argument_count;
    if (count == wanted) {
        method.invoke(method, object, arguments, result);
        return result;
    }
    const int missing = wanted - count, first_default = wanted - int(defaults.size());
    if (unlikely(missing < 0 || count < first_default)) {
        refuse_call(*this, count, error);
        return result;
    }
    const Variant *all[MAX_ARGUMENTS];
    for (int i = 0; i < count; i++) all[i] = arguments[i];
    for (int i = count; i < wanted; i++) all[i] = &defaults[size_t(i - first_default)];
    method.invoke(method, object, all, result);
    return result;
}

void internal::register_engine_class(const StringName &name, const GDExtensionInstanceBindingCallbacks *) {
    if (!ClassDB::class_exists(name)) ERR_PRINT(String("The engine has no class \"") + name + "\".");
}

} // namespace godot
