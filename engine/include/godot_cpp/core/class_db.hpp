#pragma once

#include <gdextension_interface.h>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/core/property_info.hpp>

#include <vector>

namespace godot {

struct MethodDefinition {
    StringName name;
    std::vector<StringName> arguments;

    MethodDefinition() = default;
    template <typename... A>
    MethodDefinition(const char *name, const A &...arguments) : name(name), arguments{StringName(arguments)...} {}
};

#define D_METHOD(...) ::godot::MethodDefinition(__VA_ARGS__)
#define DEFVAL(m_value) (m_value)

// A method as the class database stores it.
class MethodBind {
    friend class ClassDB;
    StringName name;
    StringName class_name;
    internal::MethodPointer method;
    std::vector<Variant> defaults; // default values of the last arguments

public:
    static constexpr int MAX_ARGUMENTS = 24;

    const StringName &get_name() const { return name; }
    int get_argument_count() const { return method.argument_count; }
    int get_default_count() const { return int(defaults.size()); }
    bool is_static() const { return method.is_static; }
    Variant::Type get_argument_type(int i) const { return method.argument_types[i]; }
    bool accepts(int count) const {
        return count <= method.argument_count && count >= method.argument_count - int(defaults.size());
    }
    // Missing arguments get their default values, the others are converted. With too many or too few arguments, the
    // method isn't called and an error is logged.
    Variant call(Object *object, const Variant *const *arguments, int count, GDExtensionCallError &error) const;
};

class ClassDB {
public:
    enum APIType { API_CORE, API_EDITOR, API_EXTENSION, API_EDITOR_EXTENSION, API_NONE };

    template <typename T> static void register_class(bool is_virtual = false) {
        ClassInfo *info = T::get_class_info_static();
        Object *(*create)() = nullptr;
        if constexpr (std::is_default_constructible_v<T> && !std::is_abstract_v<T>)
            create = []() -> Object * { return memnew(T); };
        bool own_bindings = true;
        if constexpr (!std::is_same_v<T, Object>)
            own_bindings = T::_get_bind_methods() != T::parent_type::_get_bind_methods();
        begin_class(info, is_virtual ? nullptr : create);
        if (own_bindings) T::_get_bind_methods()();
        end_class(info);
    }
    template <typename T> static void register_abstract_class() { register_class<T>(true); }

    // Binds the method to the class that is being registered.
    template <typename M, typename... D>
    static MethodBind *bind_method(const MethodDefinition &definition, M method, const D &...defaults) {
        return add_method(definition, internal::method_pointer(method), {Variant(defaults)...});
    }
    template <typename M, typename... D>
    static MethodBind *bind_static_method(const StringName & /* class_name */, const MethodDefinition &definition,
                                          M function, const D &...defaults) {
        return add_method(definition, internal::method_pointer(function), {Variant(defaults)...});
    }
    // With an empty class name, these three add to the class that is being registered.
    static void add_property(const StringName &class_name, const PropertyInfo &info, const StringName &setter,
                             const StringName &getter, int index = -1);
    static void add_signal(const StringName &class_name, const MethodInfo &signal);
    static void bind_integer_constant(const StringName &class_name, const StringName &enum_name, const StringName &name,
                                      int64_t value, bool is_bitfield = false);

    static bool class_exists(const StringName &name);
    static bool is_parent_class(const StringName &name, const StringName &ancestor);
    static StringName get_parent_class(const StringName &name);
    static APIType class_get_api_type(const StringName &name);
    static PackedStringArray get_class_list();
    static int64_t class_get_integer_constant(const StringName &class_name, const StringName &name);
    static Object *instantiate(const StringName &name); // null for an unknown or abstract class
    static Variant call_static(const StringName &class_name, const StringName &method,
                               const Array &arguments = Array());

    // Finds a method by name. If several classes in the chain have one, that of the most derived class is returned.
    static const MethodBind *get_method(const ClassInfo *info, const StringName &name);

    // Switched on while the game library registers its classes, so that they count as extension classes.
    static void set_registering_extension(bool on);

private:
    static void begin_class(ClassInfo *info, Object *(*create)());
    static void end_class(ClassInfo *info);
    static MethodBind *add_method(const MethodDefinition &definition, const internal::MethodPointer &method,
                                  std::vector<Variant> defaults);
};

#define GDREGISTER_CLASS(m_class) ::godot::ClassDB::register_class<m_class>()
#define GDREGISTER_VIRTUAL_CLASS(m_class) ::godot::ClassDB::register_class<m_class>(true)
#define GDREGISTER_ABSTRACT_CLASS(m_class) ::godot::ClassDB::register_abstract_class<m_class>()

#define ADD_PROPERTY(m_property, m_setter, m_getter)                                                                   \
    ::godot::ClassDB::add_property(get_class_static(), m_property, m_setter, m_getter)
#define ADD_SIGNAL(m_signal) ::godot::ClassDB::add_signal(get_class_static(), m_signal)
#define BIND_CONSTANT(m_constant)                                                                                      \
    ::godot::ClassDB::bind_integer_constant(get_class_static(), "", #m_constant, m_constant)
#define BIND_ENUM_CONSTANT(m_constant) BIND_CONSTANT(m_constant)

namespace internal {
// Binds a property and its accessors in one line, as the engine's own classes do.
template <typename S, typename G>
void bind_property(const char *name, S setter, const char *setter_name, G getter, const char *getter_name,
                   uint32_t usage = PROPERTY_USAGE_DEFAULT) {
    MethodPointer get = method_pointer(getter);
    ClassDB::bind_method(MethodDefinition(setter_name, "value"), setter);
    ClassDB::bind_method(MethodDefinition(getter_name), getter);
    ClassDB::add_property(StringName(), PropertyInfo(get.result_type, name, PROPERTY_HINT_NONE, "", usage), setter_name,
                          getter_name);
}
} // namespace internal

// BIND_PROPERTY(Node3D, position) binds set_position and get_position and the property "position".
#define BIND_PROPERTY(m_class, m_name)                                                                                 \
    ::godot::internal::bind_property(#m_name, &m_class::set_##m_name, "set_" #m_name, &m_class::get_##m_name,          \
                                     "get_" #m_name)
// The same for a bool, whose getter begins with "is_".
#define BIND_BOOL_PROPERTY(m_class, m_name)                                                                            \
    ::godot::internal::bind_property(#m_name, &m_class::set_##m_name, "set_" #m_name, &m_class::is_##m_name,           \
                                     "is_" #m_name)
// For accessors that aren't named after the property.
#define BIND_PROPERTY_AS(m_class, m_name, m_setter, m_getter)                                                          \
    ::godot::internal::bind_property(m_name, &m_class::m_setter, #m_setter, &m_class::m_getter, #m_getter)

} // namespace godot
