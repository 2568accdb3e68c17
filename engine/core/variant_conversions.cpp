#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/variant/variant.hpp>

#include "engine/core/text_forms.h"
#include "engine/core/utf8.h"
#include "engine/core/variant_box.h"

#include <cmath>

// Conversions of a value to another type. If there is no sensible conversion, the result is silently the empty value:
// records from files, peers and the web are all read this way.

namespace godot {

int64_t Variant::int_of_other() const {
    switch (type) {
    case BOOL: return boolean;
    case INT: return integer;
    case FLOAT: // rounds toward 0 and stays within the integer's range
        if (std::isnan(number)) return 0;
        return number >= 9223372036854775808.0   ? INT64_MAX
               : number < -9223372036854775808.0 ? INT64_MIN
                                                 : int64_t(number);
    case STRING: return in_place<String>().to_int();
    case STRING_NAME: return in_place<StringName>().text().to_int();
    default: return 0;
    }
}

double Variant::float_of_other() const {
    switch (type) {
    case BOOL: return boolean;
    case STRING: return in_place<String>().to_float();
    case STRING_NAME: return in_place<StringName>().text().to_float();
    default: return 0;
    }
}

Variant::operator ObjectID() const { return ObjectID(type == OBJECT ? object.id : uint64_t(to_int())); }

Variant::operator Object *() const {
    Object *found = get_validated_object();
    if (unlikely(!found && get_object_id())) ERR_PRINT("This object was freed: use get_validated_object().");
    return found;
}
Object *Variant::get_validated_object() const {
    if (type != OBJECT || !object.id) return nullptr;
    return object.counted ? object.counted : ObjectDB::get_instance(object.id);
}

Variant::operator String() const { return stringify(); } // nil becomes "<null>"
Variant::operator StringName() const {
    return type == STRING_NAME ? in_place<StringName>() : StringName(operator String());
}
Variant::operator NodePath() const { return type == NODE_PATH ? in_place<NodePath>() : NodePath(operator String()); }

Variant::operator Vector2() const {
    if (type == VECTOR2I) return in_place<Vector2i>();
    return type == VECTOR2 ? in_place<Vector2>() : Vector2();
}
Variant::operator Vector2i() const {
    if (type == VECTOR2) return in_place<Vector2>();
    return type == VECTOR2I ? in_place<Vector2i>() : Vector2i();
}
Variant::operator Rect2() const {
    if (type == RECT2I) return in_place<Rect2i>();
    return type == RECT2 ? in_place<Rect2>() : Rect2();
}
Variant::operator Rect2i() const {
    if (type == RECT2) return in_place<Rect2>();
    return type == RECT2I ? in_place<Rect2i>() : Rect2i();
}
Variant::operator Vector3() const { return type == VECTOR3 ? in_place<Vector3>() : Vector3(); }
Variant::operator Plane() const { return type == PLANE ? in_place<Plane>() : Plane(); }
Variant::operator Quaternion() const {
    if (type == BASIS) return boxed<Basis>();
    return type == QUATERNION ? in_place<Quaternion>() : Quaternion();
}
Variant::operator godot::AABB() const { return type == AABB ? boxed<godot::AABB>() : godot::AABB(); }
Variant::operator Basis() const {
    if (type == QUATERNION) return in_place<Quaternion>();
    if (type == TRANSFORM3D) return boxed<Transform3D>().basis;
    return type == BASIS ? boxed<Basis>() : Basis();
}
Variant::operator Transform2D() const { return type == TRANSFORM2D ? boxed<Transform2D>() : Transform2D(); }
Variant::operator Transform3D() const {
    return type == TRANSFORM3D ? boxed<Transform3D>() : Transform3D(operator Basis());
}
Variant::operator Color() const {
    if (type == COLOR) return in_place<Color>();
    if (type != STRING && type != STRING_NAME) return Color();
    String code = *this;
    return Color::html_is_valid(code) ? Color::html(code) : Color();
}
Variant::operator godot::RID() const { return type == RID ? in_place<godot::RID>() : godot::RID(); }
Variant::operator Callable() const { return type == CALLABLE ? boxed<Callable>() : Callable(); }
Variant::operator Signal() const { return type == SIGNAL ? boxed<Signal>() : Signal(); }
Variant::operator Dictionary() const { return type == DICTIONARY ? in_place<Dictionary>() : Dictionary(); }

namespace {

template <typename A> Array unpacked(const A &packed) {
    Array array;
    array.resize(packed.size());
    for (int64_t i = 0; i < packed.size(); i++) array[i] = Variant(packed[i]);
    return array;
}

template <typename A> A packed(const Array &array) {
    A result;
    result.resize(array.size());
    auto *out = result.ptrw();
    using T = std::remove_reference_t<decltype(*out)>;
    for (const Variant &value : array) *out++ = static_cast<T>(value);
    return result;
}

// Needed because Vector3 has no constructor from a Variant.
template <> PackedVector3Array packed(const Array &array) {
    PackedVector3Array result;
    result.resize(array.size());
    Vector3 *out = result.ptrw();
    for (const Variant &value : array) *out++ = value;
    return result;
}

} // namespace

Variant::operator Array() const {
    switch (type) {
    case ARRAY: return in_place<Array>();
    case PACKED_BYTE_ARRAY: return unpacked(in_place<PackedByteArray>());
    case PACKED_INT32_ARRAY: return unpacked(in_place<PackedInt32Array>());
    case PACKED_INT64_ARRAY: return unpacked(in_place<PackedInt64Array>());
    case PACKED_FLOAT32_ARRAY: return unpacked(in_place<PackedFloat32Array>());
    case PACKED_FLOAT64_ARRAY: return unpacked(in_place<PackedFloat64Array>());
    case PACKED_STRING_ARRAY: return unpacked(in_place<PackedStringArray>());
    case PACKED_VECTOR2_ARRAY: return unpacked(in_place<PackedVector2Array>());
    case PACKED_VECTOR3_ARRAY: return unpacked(in_place<PackedVector3Array>());
    case PACKED_COLOR_ARRAY: return unpacked(in_place<PackedColorArray>());
    default: return Array();
    }
}

#define PACKED_CONVERSIONS(Name, TYPE)                                                                                 \
    Variant::operator Name() const { return type == TYPE ? in_place<Name>() : Name(operator Array()); }                \
    Name::Name(const Array &from) : Name(packed<Name>(from)) {}

PACKED_CONVERSIONS(PackedByteArray, PACKED_BYTE_ARRAY)
PACKED_CONVERSIONS(PackedInt32Array, PACKED_INT32_ARRAY)
PACKED_CONVERSIONS(PackedInt64Array, PACKED_INT64_ARRAY)
PACKED_CONVERSIONS(PackedFloat32Array, PACKED_FLOAT32_ARRAY)
PACKED_CONVERSIONS(PackedFloat64Array, PACKED_FLOAT64_ARRAY)
PACKED_CONVERSIONS(PackedStringArray, PACKED_STRING_ARRAY)
PACKED_CONVERSIONS(PackedVector2Array, PACKED_VECTOR2_ARRAY)
PACKED_CONVERSIONS(PackedVector3Array, PACKED_VECTOR3_ARRAY)
PACKED_CONVERSIONS(PackedColorArray, PACKED_COLOR_ARRAY)

} // namespace godot
