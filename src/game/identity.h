#pragma once

#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// A player's token is the fingerprint of a key that never leaves his save file. Whoever he meets learns the token, and
// can tell by it what he has signed, but can't sign anything in his place. Source: shell/identity.cpp.
namespace identity {

PackedByteArray digest(const PackedByteArray &bytes); // SHA-256
String secret(); // 64 hex digits that nobody can guess: a key, or what somebody is asked to sign
String token_of(const String &key);
bool has_key(const String &token); // else it was made before there were keys, and its owner can prove nothing
String sign(const String &key, const String &text); // in hex digits, with the token's proof
String token_in(const String &signature);           // whose it claims to be; "" if it is none
bool is_signed(const String &token, const String &text, const String &signature);
String seal(const String &key, const String &text); // for keys that several share: only they can make it, and check it

} // namespace identity
