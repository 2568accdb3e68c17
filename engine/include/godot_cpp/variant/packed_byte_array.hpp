#pragma once

#include <godot_cpp/variant/packed_array.hpp>

namespace godot {

class String;

class PackedByteArray : public PackedArray<uint8_t> {
public:
    using PackedArray<uint8_t>::PackedArray;
    PackedByteArray() = default;
    PackedByteArray(const Array &from);
    template <std::same_as<Variant> V>
    explicit PackedByteArray(const V &value) : PackedByteArray(value.operator godot::PackedByteArray()) {}

    PackedByteArray slice(int64_t from, int64_t to = INT64_MAX) const;
    PackedByteArray duplicate() const { return *this; }
    String hex_encode() const;           // lower case
    String get_string_from_utf8() const; // bad bytes become U+FFFD; ends at a zero byte

    // Little-endian; offsets needn't be aligned. Access outside the array logs an error, writes nothing and reads 0.
    void encode_u8(int64_t offset, int64_t value);
    void encode_u16(int64_t offset, int64_t value);
    void encode_s16(int64_t offset, int64_t value) { encode_u16(offset, value); }
    void encode_u32(int64_t offset, int64_t value);
    void encode_s32(int64_t offset, int64_t value) { encode_u32(offset, value); }
    void encode_float(int64_t offset, double value);
    int64_t decode_u16(int64_t offset) const;
    int64_t decode_s16(int64_t offset) const { return int16_t(decode_u16(offset)); }
    int64_t decode_u32(int64_t offset) const;
    int64_t decode_s32(int64_t offset) const { return int32_t(decode_u32(offset)); }
    double decode_float(int64_t offset) const;
};

} // namespace godot
