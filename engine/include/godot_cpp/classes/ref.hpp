#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

template <typename T> class Ref {
    T *object = nullptr;

    void hold(T *other) {
        if (other == object) return;
        T *old = object;
        object = other;
        if (object) object->reference();
        if (old && old->unreference()) memdelete(old);
    }

public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T *pointer) { hold(pointer); }
    Ref(const Ref &other) { hold(other.object); }
    Ref(Ref &&other) noexcept : object(other.object) { other.object = nullptr; }
    // From a reference to another class: null when the object isn't a T.
    template <typename O> Ref(const Ref<O> &other) {
        if constexpr (std::is_base_of_v<T, O>)
            hold(other.ptr());
        else
            hold(Object::cast_to<T>(other.ptr()));
    }
    Ref(const Variant &value) { hold(Object::cast_to<T>(value.get_validated_object())); }
    ~Ref() { hold(nullptr); }

    void operator=(const Ref &other) { hold(other.object); }
    void operator=(Ref &&other) noexcept {
        if (this == &other) return;
        T *old = object;
        object = other.object;
        other.object = nullptr;
        if (old && old->unreference()) memdelete(old); // the old object is freed now, not when `other` is destroyed
    }
    template <typename O> void operator=(const Ref<O> &other) { *this = Ref(other); }
    void operator=(const Variant &value) { *this = Ref(value); }
    void operator=(T *pointer) { hold(pointer); }
    void operator=(std::nullptr_t) { hold(nullptr); }

    void instantiate() { hold(memnew(T)); }
    void unref() { hold(nullptr); }
    bool is_valid() const { return object; }
    bool is_null() const { return !object; }
    T *ptr() const { return object; }
    T *operator->() const { return object; }
    T *operator*() const { return object; }
    operator Variant() const { return Variant(static_cast<const Object *>(object)); }

    bool operator==(const Ref &other) const { return object == other.object; }
    bool operator!=(const Ref &other) const { return object != other.object; }
    bool operator==(const T *other) const { return object == other; }
    bool operator!=(const T *other) const { return object != other; }
    bool operator<(const Ref &other) const { return object < other.object; }
};

} // namespace godot
