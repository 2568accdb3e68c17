/*
 * Manages the storage behind a Variant: `type` says what the bytes hold, and each function here
 * branches on it. Small values lie in place, while the larger math types, Callable and Signal lie
 * in a counted box that copies share. Constructors fill the storage, copy_from() adds a share or
 * copies, and destroy() gives it back, so these three must agree on how each type is stored.
 * Comparing and hashing read the same storage and have to agree with each other, because equal
 * keys need equal hashes.
 */
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/variant/variant.hpp>

#include "engine/core/text_forms.h"
#include "engine/core/utf8.h"
#include "engine/core/variant_box.h"

#include <cmath>

// Variant holds a value of any type. Here: construction, copying, comparing and hashing.

namespace godot {

// Placement new builds the value inside `bytes`, so no destructor runs by itself; destroy() has to
// end it according to `type`.
Variant::Variant(const String &value) : type(STRING) { new (bytes) String(value); }
// Takes over the characters of `value`, where the constructor above makes a String that shares or
// copies them.
Variant::Variant(String &&value) : type(STRING) { new (bytes) String(static_cast<String &&>(value)); }
Variant::Variant(const StringName &value) : type(STRING_NAME) { new (bytes) StringName(value); }
Variant::Variant(const NodePath &value) : type(NODE_PATH) { new (bytes) NodePath(value); }
Variant::Variant(const Vector2 &value) : type(VECTOR2) { new (bytes) Vector2(value); }
Variant::Variant(const Vector2i &value) : type(VECTOR2I) { new (bytes) Vector2i(value); }
Variant::Variant(const Rect2 &value) : type(RECT2) { new (bytes) Rect2(value); }
Variant::Variant(const Rect2i &value) : type(RECT2I) { new (bytes) Rect2i(value); }
Variant::Variant(const Vector3 &value) : type(VECTOR3) { new (bytes) Vector3(value); }
Variant::Variant(const Plane &value) : type(PLANE) { new (bytes) Plane(value); }
Variant::Variant(const Quaternion &value) : type(QUATERNION) { new (bytes) Quaternion(value); }
Variant::Variant(const Color &value) : type(COLOR) { new (bytes) Color(value); }
Variant::Variant(const godot::RID &value) : type(RID) { new (bytes) godot::RID(value); }
// Boxed types go through box(), which receives the type tag as an argument, so the initializer
// list doesn't set it.
Variant::Variant(const Transform2D &value) { box(TRANSFORM2D, value); }
Variant::Variant(const godot::AABB &value) { box(AABB, value); }
Variant::Variant(const Basis &value) { box(BASIS, value); }
Variant::Variant(const Transform3D &value) { box(TRANSFORM3D, value); }
Variant::Variant(const Callable &value) { box(CALLABLE, value); }
Variant::Variant(const Signal &value) { box(SIGNAL, value); }
Variant::Variant(const Dictionary &value) : type(DICTIONARY) { new (bytes) Dictionary(value); }
Variant::Variant(const Array &value) : type(ARRAY) { new (bytes) Array(value); }
Variant::Variant(const PackedByteArray &value) : type(PACKED_BYTE_ARRAY) { new (bytes) PackedByteArray(value); }
Variant::Variant(const PackedInt32Array &value) : type(PACKED_INT32_ARRAY) { new (bytes) PackedInt32Array(value); }
Variant::Variant(const PackedInt64Array &value) : type(PACKED_INT64_ARRAY) { new (bytes) PackedInt64Array(value); }
Variant::Variant(const PackedFloat32Array &value) : type(PACKED_FLOAT32_ARRAY) {
    new (bytes) PackedFloat32Array(value);
}
Variant::Variant(const PackedFloat64Array &value) : type(PACKED_FLOAT64_ARRAY) {
    new (bytes) PackedFloat64Array(value);
}
Variant::Variant(const PackedStringArray &value) : type(PACKED_STRING_ARRAY) { new (bytes) PackedStringArray(value); }
Variant::Variant(const PackedVector2Array &value) : type(PACKED_VECTOR2_ARRAY) {
    new (bytes) PackedVector2Array(value);
}
Variant::Variant(const PackedVector3Array &value) : type(PACKED_VECTOR3_ARRAY) {
    new (bytes) PackedVector3Array(value);
}
Variant::Variant(const PackedColorArray &value) : type(PACKED_COLOR_ARRAY) { new (bytes) PackedColorArray(value); }
// The const is cast away because set_object() may have to raise the reference count of the object.
Variant::Variant(const Object *value) { set_object(const_cast<Object *>(value)); }

// An object that is already being deleted is held by its id alone; otherwise it would be freed twice.
void Variant::set_object(Object *value) {
    type = OBJECT;
    // The id is stored for every object, but `counted` only for a RefCounted. Other objects aren't
    // owned: the Variant finds them by id and notices when they are gone.
    object = {nullptr, value ? value->get_instance_id() : 0};
    if (!value || value->is_being_deleted()) return;
    if (RefCounted *counted = Object::cast_to<RefCounted>(value)) {
        // This share is given back by destroy(), which recognizes it by `counted` not being null.
        counted->reference();
        object.counted = counted;
    }
}

namespace {

// Types stored as one pointer to data that begins with its reference count. Only an empty String has a null pointer.
constexpr bool begins_with_count(Variant::Type type) {
    // One bit for each type, at the position of its number, so the test is a shift and a mask. A
    // type listed here must keep a uint32_t count at the start of its data, since copy_from() and
    // destroy() change that count without knowing the type.
    constexpr uint64_t types = 1ull << Variant::STRING | 1ull << Variant::DICTIONARY | 1ull << Variant::ARRAY |
                               1ull << Variant::AABB | 1ull << Variant::BASIS | 1ull << Variant::TRANSFORM2D |
                               1ull << Variant::TRANSFORM3D | 1ull << Variant::CALLABLE | 1ull << Variant::SIGNAL;
    return types >> type & 1;
}

} // namespace

void Variant::assign(const Variant &other) {
    internal::check_assignment(this, &other, true);
    // Without this test, assigning a Variant to itself would first move its value away and then
    // copy what was left.
    if (this == &other) return;
    Variant old(static_cast<Variant &&>(*this)); // destroyed last: it may contain the new value
    // Plain types need no count or constructor, so the tag and the bytes are copied in one go.
    if (is_plain(other.type))
        std::memcpy(static_cast<void *>(this), &other, sizeof(Variant));
    else
        copy_from(other);
}

// Overwrites the storage without destroying what was there, so it may only be called on a Variant
// that owns nothing.
void Variant::copy_from(const Variant &other) {
    type = other.type;
    if (begins_with_count(type)) {
        // The copy shares the data and only raises its count. A null pointer, the empty String,
        // has no count to raise.
        pointer = other.pointer;
        if (pointer) ++*static_cast<uint32_t *>(pointer);
        return;
    }
    switch (type) {
    case STRING_NAME: new (bytes) StringName(other.in_place<StringName>()); return;
    case NODE_PATH: new (bytes) NodePath(other.in_place<NodePath>()); return;
    case OBJECT:
        // Copies the id in any case, but takes a share only in an object that the other Variant
        // holds by reference.
        object = other.object;
        if (object.counted) static_cast<RefCounted *>(object.counted)->reference();
        return;
    case PACKED_BYTE_ARRAY: new (bytes) PackedByteArray(other.in_place<PackedByteArray>()); return;
    case PACKED_INT32_ARRAY: new (bytes) PackedInt32Array(other.in_place<PackedInt32Array>()); return;
    case PACKED_INT64_ARRAY: new (bytes) PackedInt64Array(other.in_place<PackedInt64Array>()); return;
    case PACKED_FLOAT32_ARRAY: new (bytes) PackedFloat32Array(other.in_place<PackedFloat32Array>()); return;
    case PACKED_FLOAT64_ARRAY: new (bytes) PackedFloat64Array(other.in_place<PackedFloat64Array>()); return;
    case PACKED_STRING_ARRAY: new (bytes) PackedStringArray(other.in_place<PackedStringArray>()); return;
    case PACKED_VECTOR2_ARRAY: new (bytes) PackedVector2Array(other.in_place<PackedVector2Array>()); return;
    case PACKED_VECTOR3_ARRAY: new (bytes) PackedVector3Array(other.in_place<PackedVector3Array>()); return;
    case PACKED_COLOR_ARRAY: new (bytes) PackedColorArray(other.in_place<PackedColorArray>()); return;
    // Only the tag has been set here. A caller has to copy the bytes of a plain value itself, as
    // assign() does.
    default: return;
    }
}

// Ends the value but leaves `type` and the bytes as they are, so the caller must not use them
// again before storing something new.
void Variant::destroy() {
    // The quick way for data that others still share: with two owners the count drops from 2 to 1
    // and nothing is freed. The last owner finds a count of 1 and goes on to the switch, where the
    // data is released.
    if (begins_with_count(type) && (!pointer || *static_cast<uint32_t *>(pointer) > 1)) {
        if (pointer) --*static_cast<uint32_t *>(pointer);
        return;
    }
    // std::type_identity hands the type to the lambda without making a value of it. The box must
    // be deleted as the type it was made with, or the wrong destructor would run.
    auto unbox = [this]<typename T>(std::type_identity<T>) {
        auto *box = static_cast<Boxed<T> *>(pointer);
        if (--box->refs == 0) delete box;
    };
    switch (type) {
    case STRING: in_place<String>().~String(); return;
    case STRING_NAME: in_place<StringName>().~StringName(); return;
    case NODE_PATH: in_place<NodePath>().~NodePath(); return;
    case OBJECT:
        if (object.counted) {
            RefCounted *counted = static_cast<RefCounted *>(object.counted);
            // unreference() returns true when the last reference is gone, and the object is then
            // deleted here. An object held by id alone is never deleted by a Variant.
            if (counted->unreference()) memdelete(counted);
        }
        return;
    case DICTIONARY: in_place<Dictionary>().~Dictionary(); return;
    case ARRAY: in_place<Array>().~Array(); return;
    case PACKED_BYTE_ARRAY: in_place<PackedByteArray>().~PackedByteArray(); return;
    case PACKED_INT32_ARRAY: in_place<PackedInt32Array>().~PackedInt32Array(); return;
    case PACKED_INT64_ARRAY: in_place<PackedInt64Array>().~PackedInt64Array(); return;
    case PACKED_FLOAT32_ARRAY: in_place<PackedFloat32Array>().~PackedFloat32Array(); return;
    case PACKED_FLOAT64_ARRAY: in_place<PackedFloat64Array>().~PackedFloat64Array(); return;
    case PACKED_STRING_ARRAY: in_place<PackedStringArray>().~PackedStringArray(); return;
    case PACKED_VECTOR2_ARRAY: in_place<PackedVector2Array>().~PackedVector2Array(); return;
    case PACKED_VECTOR3_ARRAY: in_place<PackedVector3Array>().~PackedVector3Array(); return;
    case PACKED_COLOR_ARRAY: in_place<PackedColorArray>().~PackedColorArray(); return;
    case AABB: return unbox(std::type_identity<godot::AABB>());
    case BASIS: return unbox(std::type_identity<Basis>());
    case TRANSFORM2D: return unbox(std::type_identity<Transform2D>());
    case TRANSFORM3D: return unbox(std::type_identity<Transform3D>());
    case CALLABLE: return unbox(std::type_identity<Callable>());
    case SIGNAL: return unbox(std::type_identity<Signal>());
    default: return;
    }
}

bool Variant::is_null() const {
    // A counted object is kept alive by this Variant, so it needs no lookup. One held by id is
    // looked up each time, so the answer can change to true when the object is freed elsewhere.
    return type == NIL || (type == OBJECT && !object.counted && (!object.id || !ObjectDB::get_instance(object.id)));
}

// Empty texts and containers, null and freed objects and zero numbers are false. The math types
// are false when they equal their default value, which needn't be all zeros: an identity Basis is
// false.
bool Variant::booleanize() const {
    switch (type) {
    case NIL: return false;
    case BOOL: return boolean;
    case INT: return integer != 0;
    case FLOAT: return number != 0;
    case STRING: return !in_place<String>().is_empty();
    case STRING_NAME: return !in_place<StringName>().is_empty();
    case NODE_PATH: return !in_place<NodePath>().is_empty();
    case OBJECT: return !is_null();
    case VECTOR2: return in_place<Vector2>() != Vector2();
    case VECTOR2I: return in_place<Vector2i>() != Vector2i();
    case RECT2: return in_place<Rect2>() != Rect2();
    case RECT2I: return in_place<Rect2i>() != Rect2i();
    case VECTOR3: return in_place<Vector3>() != Vector3();
    case PLANE: return in_place<Plane>() != Plane();
    case QUATERNION: return in_place<Quaternion>() != Quaternion();
    case COLOR: return in_place<Color>() != Color();
    case RID: return in_place<godot::RID>().is_valid();
    case AABB: return boxed<godot::AABB>() != godot::AABB();
    case BASIS: return boxed<Basis>() != Basis();
    case TRANSFORM2D: return boxed<Transform2D>() != Transform2D();
    case TRANSFORM3D: return boxed<Transform3D>() != Transform3D();
    case CALLABLE: return boxed<Callable>().is_valid();
    case SIGNAL: return boxed<Signal>().get_object_id().is_valid();
    case DICTIONARY: return !in_place<Dictionary>().is_empty();
    // The plain and packed arrays come here and are converted to an Array, just to see whether it
    // is empty.
    default: return !Array(operator Array()).is_empty();
    }
}

// Only String and StringName are compared across types, by their characters. An INT never equals a
// FLOAT here, so 1 and 1.0 are different dictionary keys, although operator<() compares the two by
// value.
bool Variant::operator==(const Variant &other) const {
    if (type != other.type) {
        if (type == STRING && other.type == STRING_NAME)
            return in_place<String>() == other.in_place<StringName>().text();
        if (type == STRING_NAME && other.type == STRING)
            return other.in_place<String>() == in_place<StringName>().text();
        return false;
    }
    switch (type) {
    case NIL: return true;
    case BOOL: return boolean == other.boolean;
    case INT: return integer == other.integer;
    // NaN doesn't equal itself, as usual for floating point.
    case FLOAT: return number == other.number;
    case STRING: return in_place<String>() == other.in_place<String>();
    case STRING_NAME: return in_place<StringName>() == other.in_place<StringName>();
    case NODE_PATH: return in_place<NodePath>() == other.in_place<NodePath>();
    case OBJECT: return object.id == other.object.id; // also works after the object has been freed
    case VECTOR2: return in_place<Vector2>() == other.in_place<Vector2>();
    case VECTOR2I: return in_place<Vector2i>() == other.in_place<Vector2i>();
    case RECT2: return in_place<Rect2>() == other.in_place<Rect2>();
    case RECT2I: return in_place<Rect2i>() == other.in_place<Rect2i>();
    case VECTOR3: return in_place<Vector3>() == other.in_place<Vector3>();
    case PLANE: return in_place<Plane>() == other.in_place<Plane>();
    case QUATERNION: return in_place<Quaternion>() == other.in_place<Quaternion>();
    case COLOR: return in_place<Color>() == other.in_place<Color>();
    case RID: return in_place<godot::RID>() == other.in_place<godot::RID>();
    case AABB: return boxed<godot::AABB>() == other.boxed<godot::AABB>();
    case BASIS: return boxed<Basis>() == other.boxed<Basis>();
    case TRANSFORM2D: return boxed<Transform2D>() == other.boxed<Transform2D>();
    case TRANSFORM3D: return boxed<Transform3D>() == other.boxed<Transform3D>();
    case CALLABLE: return boxed<Callable>() == other.boxed<Callable>();
    case SIGNAL: return boxed<Signal>() == other.boxed<Signal>();
    case DICTIONARY: return in_place<Dictionary>() == other.in_place<Dictionary>();
    case ARRAY: return in_place<Array>() == other.in_place<Array>();
    case PACKED_BYTE_ARRAY: return in_place<PackedByteArray>() == other.in_place<PackedByteArray>();
    case PACKED_INT32_ARRAY: return in_place<PackedInt32Array>() == other.in_place<PackedInt32Array>();
    case PACKED_INT64_ARRAY: return in_place<PackedInt64Array>() == other.in_place<PackedInt64Array>();
    case PACKED_FLOAT32_ARRAY: return in_place<PackedFloat32Array>() == other.in_place<PackedFloat32Array>();
    case PACKED_FLOAT64_ARRAY: return in_place<PackedFloat64Array>() == other.in_place<PackedFloat64Array>();
    case PACKED_STRING_ARRAY: return in_place<PackedStringArray>() == other.in_place<PackedStringArray>();
    case PACKED_VECTOR2_ARRAY: return in_place<PackedVector2Array>() == other.in_place<PackedVector2Array>();
    case PACKED_VECTOR3_ARRAY: return in_place<PackedVector3Array>() == other.in_place<PackedVector3Array>();
    case PACKED_COLOR_ARRAY: return in_place<PackedColorArray>() == other.in_place<PackedColorArray>();
    // Values of a type without a case are unequal, even to their own copies.
    default: return false;
    }
}

// Orders numbers by value and texts by their characters, whichever types they have; other mixed
// pairs follow the numbers of their types. This lets an array of mixed values be compared element
// by element.
bool Variant::operator<(const Variant &other) const {
    bool numbers = (type == INT || type == FLOAT || type == BOOL) &&
                   (other.type == INT || other.type == FLOAT || other.type == BOOL);
    // Two INTs are compared as integers because a double is exact only up to 2^53:
    // 9007199254740992 and 9007199254740993 would become the same number. BOOL joins in as a
    // number, so true is less than 2.
    if (numbers) return type == INT && other.type == INT ? integer < other.integer : to_float() < other.to_float();
    bool text = type == STRING || type == STRING_NAME, other_text = other.type == STRING || other.type == STRING_NAME;
    if (text && other_text) {
        const String &a = type == STRING ? in_place<String>() : in_place<StringName>().text();
        return a < (other.type == STRING ? other.in_place<String>() : other.in_place<StringName>().text());
    }
    if (type != other.type) return type < other.type;
    switch (type) {
    case NODE_PATH: return in_place<NodePath>().path < other.in_place<NodePath>().path;
    // The id stays after the object is freed, so the order doesn't change then.
    case OBJECT: return object.id < other.object.id;
    case VECTOR2: return in_place<Vector2>() < other.in_place<Vector2>();
    case VECTOR2I: return in_place<Vector2i>() < other.in_place<Vector2i>();
    case VECTOR3: return in_place<Vector3>() < other.in_place<Vector3>();
    case RID: return in_place<godot::RID>() < other.in_place<godot::RID>();
    case ARRAY: {
        // The first pair that differs decides, so [1, 2] comes before [1, 3]. If the shorter array
        // is the beginning of the longer one, the shorter comes first: [1] before [1, 2].
        const Array &a = in_place<Array>(), &b = other.in_place<Array>();
        for (int64_t i = 0; i < a.size() && i < b.size(); i++)
            if (a[i] != b[i]) return a[i] < b[i];
        return a.size() < b.size();
    }
    // Types without an order, such as dictionaries, are never less than one another.
    default: return false;
    }
}

namespace {

using engine::hash_int;

// Hashes the components of a value. -0 and 0 are equal, so they hash the same.
uint32_t mix(const float *numbers, int count) {
    uint64_t hash = 0;
    for (int i = 0; i < count; i++) {
        float number = numbers[i] == 0 ? 0.0f : numbers[i];
        uint32_t bits;
        std::memcpy(&bits, &number, 4);
        // Each step works on the result of the one before, so (1, 2) and (2, 1) hash differently.
        // Multiplying carries only upwards, so the high half is folded into the low half, the part
        // that is returned.
        hash = (hash ^ bits) * 0x9E3779B97F4A7C15ull;
        hash ^= hash >> 32;
    }
    return uint32_t(hash);
}

template <typename A> uint32_t hash_packed(const A &array) {
    // Starts from the size and then takes each element through a temporary Variant, so elements
    // hash as they would on their own, including the handling of -0 and NaN.
    uint32_t hash = hash_int(uint64_t(array.size()));
    for (const auto &value : array) hash = hash * 31 + Variant(value).hash();
    return hash;
}

} // namespace

// Values that operator==() calls equal need the same hash, or a lookup would miss them. This is
// why a String and a StringName with the same characters have to hash alike and why zeros lose
// their sign.
uint32_t Variant::hash() const {
    switch (type) {
    case NIL: return 0;
    // Keeps false apart from NIL, which hashes to 0.
    case BOOL: return boolean ? 2 : 1;
    case INT: return hash_int(uint64_t(integer));
    case FLOAT: {
        // NaN has many bit patterns, so all of them get one fixed hash.
        if (std::isnan(number)) return 3;
        double value = number == 0 ? 0.0 : number;
        uint64_t bits;
        std::memcpy(&bits, &value, 8);
        // hash_int() keeps the upper 32 bits of a product. 1.0 has no bits set below bit 52, so
        // without folding the high half down, the low 20 bits of its hash would be zero.
        return hash_int(bits ^ bits >> 32);
    }
    case STRING: return uint32_t(in_place<String>().hash());
    case STRING_NAME: return uint32_t(in_place<StringName>().hash());
    case NODE_PATH: return uint32_t(in_place<NodePath>().path.hash());
    case OBJECT: return hash_int(object.id);
    case VECTOR2: return mix(&in_place<Vector2>().x, 2);
    case VECTOR2I: {
        const Vector2i &v = in_place<Vector2i>();
        // Packs both components into 64 bits. Going through uint32_t keeps a negative y from
        // spreading its sign bits over x.
        return hash_int((uint64_t(uint32_t(v.x)) << 32 | uint32_t(v.y)) * 0xD6E8FEB86659FD93ull);
    }
    // Reads on from position.x into the size, so the four floats must follow each other without a
    // gap. The cases below that call mix() rely on the same, up to the 12 floats of a Transform3D:
    // 9 for the basis and 3 for the origin.
    case RECT2: return mix(&in_place<Rect2>().position.x, 4);
    // Its components are integers, so mix() can't read them; the hashes of the two halves are
    // combined, with the factor 31 making their order count.
    case RECT2I: return Variant(in_place<Rect2i>().position).hash() * 31 + Variant(in_place<Rect2i>().size).hash();
    case VECTOR3: return mix(&in_place<Vector3>().x, 3);
    case PLANE: return mix(&in_place<Plane>().normal.x, 4);
    case QUATERNION: return mix(&in_place<Quaternion>().x, 4);
    case COLOR: return mix(&in_place<Color>().r, 4);
    case RID: return hash_int(in_place<godot::RID>().get_id());
    case AABB: return mix(&boxed<godot::AABB>().position.x, 6);
    case BASIS: return mix(&boxed<Basis>().rows[0].x, 9);
    case TRANSFORM2D: return mix(&boxed<Transform2D>().columns[0].x, 6);
    case TRANSFORM3D: return mix(&boxed<Transform3D>().basis.rows[0].x, 12);
    case CALLABLE: return uint32_t(boxed<Callable>().hash());
    case SIGNAL:
        // Combines the id and not the address of the object, so the hash stays the same after the
        // object is freed.
        return hash_int(uint64_t(boxed<Signal>().get_object_id())) ^ uint32_t(boxed<Signal>().get_name().hash());
    case DICTIONARY: return uint32_t(in_place<Dictionary>().hash());
    case ARRAY: return uint32_t(in_place<Array>().hash());
    case PACKED_BYTE_ARRAY: {
        const PackedByteArray &array = in_place<PackedByteArray>();
        // Hashes the bytes in one run instead of making a Variant for each, as hash_packed()
        // would.
        return engine::hash_text(reinterpret_cast<const char *>(array.ptr()), size_t(array.size()));
    }
    case PACKED_INT32_ARRAY: return hash_packed(in_place<PackedInt32Array>());
    case PACKED_INT64_ARRAY: return hash_packed(in_place<PackedInt64Array>());
    case PACKED_FLOAT32_ARRAY: return hash_packed(in_place<PackedFloat32Array>());
    case PACKED_FLOAT64_ARRAY: return hash_packed(in_place<PackedFloat64Array>());
    case PACKED_STRING_ARRAY: return hash_packed(in_place<PackedStringArray>());
    case PACKED_VECTOR2_ARRAY: return hash_packed(in_place<PackedVector2Array>());
    case PACKED_VECTOR3_ARRAY: return hash_packed(in_place<PackedVector3Array>());
    case PACKED_COLOR_ARRAY: return hash_packed(in_place<PackedColorArray>());
    default: return 0;
    }
}

Variant Variant::duplicate(bool deep) const {
    if (type == ARRAY) return in_place<Array>().duplicate(deep);
    if (type == DICTIONARY) return in_place<Dictionary>().duplicate(deep);
    // Other types get an ordinary copy and `deep` has no effect: a duplicated object Variant still
    // refers to the same object.
    return *this;
}

Variant Variant::callp(const StringName &method, const Variant *const *arguments, int count) const {
    // Without a living object the call does nothing and returns NIL; no error is reported here.
    Object *target = *this;
    return target ? target->callp(method, arguments, count) : Variant();
}

} // namespace godot
