#pragma once

#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/aabb.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/basis.hpp>
#include <godot_cpp/variant/callable.hpp>
#include <godot_cpp/variant/color.hpp>
#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/node_path.hpp>
#include <godot_cpp/variant/packed_byte_array.hpp>
#include <godot_cpp/variant/packed_color_array.hpp>
#include <godot_cpp/variant/packed_float32_array.hpp>
#include <godot_cpp/variant/packed_float64_array.hpp>
#include <godot_cpp/variant/packed_int32_array.hpp>
#include <godot_cpp/variant/packed_int64_array.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>
#include <godot_cpp/variant/packed_vector2_array.hpp>
#include <godot_cpp/variant/packed_vector3_array.hpp>
#include <godot_cpp/variant/plane.hpp>
#include <godot_cpp/variant/quaternion.hpp>
#include <godot_cpp/variant/rect2.hpp>
#include <godot_cpp/variant/rid.hpp>
#include <godot_cpp/variant/signal.hpp>
#include <godot_cpp/variant/string.hpp>
#include <godot_cpp/variant/transform2d.hpp>
#include <godot_cpp/variant/transform3d.hpp>

#include <type_traits>

namespace godot {

class Object;

// A value of any type. Reading it as another type never fails: an incompatible type gives the empty value, and a float
// read as an int loses its fraction. An object is held by its id and reads as null once it is gone; a RefCounted one is
// also kept alive.
class Variant {
public:
    enum Type {
        NIL,
        BOOL,
        INT,
        FLOAT,
        STRING,
        VECTOR2,
        VECTOR2I,
        RECT2,
        RECT2I,
        VECTOR3,
        VECTOR3I,
        TRANSFORM2D,
        VECTOR4,
        VECTOR4I,
        PLANE,
        QUATERNION,
        AABB,
        BASIS,
        TRANSFORM3D,
        PROJECTION,
        COLOR,
        STRING_NAME,
        NODE_PATH,
        RID,
        OBJECT,
        CALLABLE,
        SIGNAL,
        DICTIONARY,
        ARRAY,
        PACKED_BYTE_ARRAY,
        PACKED_INT32_ARRAY,
        PACKED_INT64_ARRAY,
        PACKED_FLOAT32_ARRAY,
        PACKED_FLOAT64_ARRAY,
        PACKED_STRING_ARRAY,
        PACKED_VECTOR2_ARRAY,
        PACKED_VECTOR3_ARRAY,
        PACKED_COLOR_ARRAY,
        PACKED_VECTOR4_ARRAY,
    };

private:
    struct ObjectData {
        Object *counted; // the RefCounted object that this value keeps alive, otherwise null
        uint64_t id;     // 0: a null pointer
    };
    // Small values and handles are stored in place. AABB, Basis, the transforms, Callable and Signal are behind a
    // shared pointer.
    Type type = NIL;
    union {
        bool boolean;
        int64_t integer;
        double number;
        ObjectData object;
        void *pointer;
        alignas(8) unsigned char bytes[16];
    };

    void copy_from(const Variant &other);
    void assign(const Variant &other);
    void destroy();
    void set_object(Object *object);

    // Types that can be copied byte by byte and need no destructor.
    static constexpr bool is_plain(Type type) {
        constexpr uint64_t plain = 1ull << NIL | 1ull << BOOL | 1ull << INT | 1ull << FLOAT | 1ull << VECTOR2 |
                                   1ull << VECTOR2I | 1ull << RECT2 | 1ull << RECT2I | 1ull << VECTOR3 | 1ull << PLANE |
                                   1ull << QUATERNION | 1ull << COLOR | 1ull << RID;
        return plain >> type & 1;
    }
    bool is_null() const; // nil, a null pointer or an object that is gone
    int64_t to_int() const { return type == INT ? integer : int_of_other(); }
    double to_float() const { return type == FLOAT ? number : type == INT ? double(integer) : float_of_other(); }
    // The object's id, even if the object is gone; 0 for anything but objects.
    uint64_t get_object_id() const { return type == OBJECT ? object.id : 0; }
    int64_t int_of_other() const;
    double float_of_other() const;

    template <typename T> T &in_place() { return *reinterpret_cast<T *>(bytes); }
    template <typename T> const T &in_place() const { return *reinterpret_cast<const T *>(bytes); }
    template <typename T> struct Boxed;
    template <typename T> void box(Type new_type, const T &value);
    template <typename T> const T &boxed() const;
    friend struct engine::Inside;
    friend class Array;

public:
    Variant() : integer(0) {}
    Variant(std::nullptr_t) : type(OBJECT), object{nullptr, 0} {}
    Variant(bool value) : type(BOOL), boolean(value) {}
    Variant(signed char value) : type(INT), integer(value) {}
    Variant(unsigned char value) : type(INT), integer(value) {}
    Variant(short value) : type(INT), integer(value) {}
    Variant(unsigned short value) : type(INT), integer(value) {}
    Variant(int value) : type(INT), integer(value) {}
    Variant(unsigned int value) : type(INT), integer(value) {}
    Variant(long value) : type(INT), integer(value) {}
    Variant(unsigned long value) : type(INT), integer(int64_t(value)) {}
    Variant(long long value) : type(INT), integer(value) {}
    Variant(unsigned long long value) : type(INT), integer(int64_t(value)) {}
    Variant(float value) : type(FLOAT), number(value) {}
    Variant(double value) : type(FLOAT), number(value) {}
    Variant(ObjectID id) : type(INT), integer(int64_t(uint64_t(id))) {}
    Variant(const char *text) : Variant(String(text)) {}
    Variant(const char32_t *text) : Variant(String(text)) {}
    Variant(const String &value);
    Variant(String &&value);
    Variant(const StringName &value);
    Variant(const NodePath &value);
    Variant(const Vector2 &value);
    Variant(const Vector2i &value);
    Variant(const Rect2 &value);
    Variant(const Rect2i &value);
    Variant(const Vector3 &value);
    Variant(const Transform2D &value);
    Variant(const Plane &value);
    Variant(const Quaternion &value);
    Variant(const godot::AABB &value);
    Variant(const Basis &value);
    Variant(const Transform3D &value);
    Variant(const Color &value);
    Variant(const godot::RID &value);
    Variant(const Callable &value);
    Variant(const Signal &value);
    Variant(const Dictionary &value);
    Variant(const Array &value);
    Variant(const PackedByteArray &value);
    Variant(const PackedInt32Array &value);
    Variant(const PackedInt64Array &value);
    Variant(const PackedFloat32Array &value);
    Variant(const PackedFloat64Array &value);
    Variant(const PackedStringArray &value);
    Variant(const PackedVector2Array &value);
    Variant(const PackedVector3Array &value);
    Variant(const PackedColorArray &value);
    Variant(const Object *value);
    // For pointers to subclasses of Object. The class must be complete here, or the pointer would silently convert to
    // bool.
    template <typename T>
        requires(!std::is_same_v<std::remove_cv_t<T>, char> && !std::is_same_v<std::remove_cv_t<T>, char32_t> &&
                 !std::is_function_v<T>)
    Variant(T *value) : Variant(static_cast<const Object *>(value)) {}

    Variant(const Variant &other) {
        if (is_plain(other.type)) {
            __builtin_memcpy(static_cast<void *>(this), &other, sizeof(Variant));
        } else {
            copy_from(other);
        }
    }
    Variant(Variant &&other) noexcept {
        __builtin_memcpy(static_cast<void *>(this), &other, sizeof(Variant));
        other.type = NIL;
        other.integer = 0;
    }
    ~Variant() {
        if (!is_plain(type)) destroy();
    }
    Variant &operator=(const Variant &other) {
        if (is_plain(type) && is_plain(other.type))
            __builtin_memmove(static_cast<void *>(this), &other, sizeof(Variant));
        else
            assign(other);
        return *this;
    }
    Variant &operator=(Variant &&other) noexcept {
        if (this != &other) {
            // The old value is destroyed last: its destructor may run code that reads this Variant.
            Variant old(static_cast<Variant &&>(*this));
            __builtin_memcpy(static_cast<void *>(this), &other, sizeof(Variant));
            other.type = NIL;
            other.integer = 0;
        }
        return *this;
    }

    Type get_type() const { return type; }

    operator bool() const { return type == BOOL ? boolean : booleanize(); }
    operator signed char() const { return (signed char)to_int(); }
    operator unsigned char() const { return (unsigned char)to_int(); }
    operator short() const { return short(to_int()); }
    operator unsigned short() const { return (unsigned short)to_int(); }
    operator int() const { return int(to_int()); }
    operator unsigned int() const { return (unsigned int)to_int(); }
    operator long() const { return to_int(); }
    operator unsigned long() const { return (unsigned long)to_int(); }
    operator long long() const { return to_int(); }
    operator unsigned long long() const { return (unsigned long long)to_int(); }
    operator float() const { return float(to_float()); }
    operator double() const { return to_float(); }
    operator ObjectID() const;
    operator String() const; // nil gives ""
    operator StringName() const;
    operator NodePath() const;
    operator Vector2() const;
    operator Vector2i() const;
    operator Rect2() const;
    operator Rect2i() const;
    operator Vector3() const;
    operator Transform2D() const;
    operator Plane() const;
    operator Quaternion() const;
    operator godot::AABB() const;
    operator Basis() const;
    operator Transform3D() const;
    operator Color() const; // also from hex text
    operator godot::RID() const;
    operator Callable() const;
    operator Signal() const;
    operator Dictionary() const;
    operator Array() const;
    operator PackedByteArray() const;
    operator PackedInt32Array() const;
    operator PackedInt64Array() const;
    operator PackedFloat32Array() const;
    operator PackedFloat64Array() const;
    operator PackedStringArray() const;
    operator PackedVector2Array() const;
    operator PackedVector3Array() const;
    operator PackedColorArray() const;
    operator Object *() const;            // an error once the object is gone
    Object *get_validated_object() const; // null once the object is gone

    String stringify() const; // nil gives "<null>"
    uint32_t hash() const;
    bool booleanize() const;

    bool operator==(const Variant &other) const; // types must match, except that a String can equal a StringName
    bool operator!=(const Variant &other) const { return !(*this == other); }
    bool operator<(const Variant &other) const; // numbers by value, texts by code point, else by type

    // Calls a method of the object that this value holds; returns nil if there is none.
    template <typename... A> Variant call(const StringName &method, const A &...arguments) const;
    Variant callp(const StringName &method, const Variant *const *arguments, int count) const;

    Variant duplicate(bool deep = false) const;
};

static_assert(sizeof(Variant) == 24);

// The arguments of a call by name, as the array of pointers that callp() and similar functions take.
template <typename... A> struct PackedArguments {
    Variant values[sizeof...(A) + 1];
    const Variant *pointers[sizeof...(A) + 1];
    explicit PackedArguments(const A &...arguments) : values{Variant(arguments)..., Variant()} {
        for (size_t i = 0; i <= sizeof...(A); i++) pointers[i] = &values[i];
    }
};

inline Variant &Array::operator[](int64_t i) {
    return likely(uint64_t(i) < uint64_t(size())) ? data->values[i] : outside(i, size());
}
inline const Variant &Array::operator[](int64_t i) const {
    return likely(uint64_t(i) < uint64_t(size())) ? data->values[i] : outside(i, size());
}
inline const Variant &Array::get(int64_t i) const { return (*this)[i]; }
inline const Variant *Array::last() const { return data ? data->values + data->size : nullptr; }

struct DictionaryEntry {
    DictionaryEntry *next, *previous; // in insertion order
    DictionaryEntry *chain;           // next entry in the same bucket
    uint32_t hash;
    Variant key, value;
};

template <typename... A> Array Array::make(const A &...values) {
    Array array;
    (array.push_back(Variant(values)), ...);
    return array;
}

template <DirectKey K> Variant Dictionary::get(const K &key, const Variant &fallback) const {
    const Variant *value = find_direct(key);
    return value ? *value : fallback;
}

template <typename... A> Variant Callable::call(const A &...arguments) const {
    PackedArguments<A...> packed(arguments...);
    return callp(packed.pointers, sizeof...(A));
}
template <typename... A> void Callable::call_deferred(const A &...arguments) const {
    PackedArguments<A...> packed(arguments...);
    callp_deferred(packed.pointers, sizeof...(A));
}
template <typename... A> Callable Callable::bind(const A &...arguments) const {
    PackedArguments<A...> packed(arguments...);
    return bindp(packed.pointers, sizeof...(A));
}
template <typename... A> Variant Variant::call(const StringName &method, const A &...arguments) const {
    PackedArguments<A...> packed(arguments...);
    return callp(method, packed.pointers, sizeof...(A));
}

// printf for Variants: %s %d %x %f %v %%, flags + and 0, width and precision.
String vformat_array(const String &format, const Variant *const *values, int count);
template <typename... A> String vformat(const String &format, const A &...values) {
    PackedArguments<A...> packed(values...);
    return vformat_array(format, packed.pointers, sizeof...(A));
}

} // namespace godot
