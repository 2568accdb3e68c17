#pragma once

#include <godot_cpp/core/defs.hpp>

#include <type_traits>

namespace godot {

class Object;

namespace internal {
// Takes an object out of its tree, notifies it and its subtree, then destroys them. See Object::_free.
void free_object(Object *object);
} // namespace internal

#define memnew(m_class) (new m_class)

template <typename T> void memdelete(T *object) {
    if (!object) return;
    if constexpr (std::is_base_of_v<Object, T>)
        internal::free_object(const_cast<std::remove_cv_t<T> *>(object));
    else
        delete object;
}

} // namespace godot
