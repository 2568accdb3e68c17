#pragma once

// Plain accessors for a field, used by the engine, the project and tests. The setter only stores the value: a class
// that has to do more there writes its own setter.
#define CORE_FIELD(m_type, m_name)                                                                                     \
    void set_##m_name(const m_type &v) { m_name = v; }                                                                 \
    m_type get_##m_name() const { return m_name; }

// Binds such a field as the property of the same name, or of another one.
#define BIND_FIELD(m_class, m_type, m_name) BIND_FIELD_AS(m_class, m_type, m_name, #m_name)
#define BIND_FIELD_AS(m_class, m_type, m_name, m_property)                                                             \
    ClassDB::bind_method(D_METHOD("set_" #m_name, "v"), &m_class::set_##m_name);                                       \
    ClassDB::bind_method(D_METHOD("get_" #m_name), &m_class::get_##m_name);                                            \
    ADD_PROPERTY(PropertyInfo(m_type, m_property), "set_" #m_name, "get_" #m_name)
