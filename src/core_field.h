#pragma once

// Plain accessors for a field, used by the engine, the project and tests. The setter only stores the value. If setting
// a field has to do more, its class has a setter of its own instead.
#define CORE_FIELD(m_type, m_name)                                                                                     \
    void set_##m_name(const m_type &v) { m_name = v; }                                                                 \
    m_type get_##m_name() const { return m_name; }

// BIND_FIELD makes such a field a property of the same name, BIND_FIELD_AS a property of another name.
#define BIND_FIELD(m_class, m_type, m_name) BIND_FIELD_AS(m_class, m_type, m_name, #m_name)
#define BIND_FIELD_AS(m_class, m_type, m_name, m_property)                                                             \
    ClassDB::bind_method(D_METHOD("set_" #m_name, "v"), &m_class::set_##m_name);                                       \
    ClassDB::bind_method(D_METHOD("get_" #m_name), &m_class::get_##m_name);                                            \
    ADD_PROPERTY(PropertyInfo(m_type, m_property), "set_" #m_name, "get_" #m_name)
