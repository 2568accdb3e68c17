#pragma once

#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// A player's token is the fingerprint of a key that never leaves their save file. Everybody they meet learns the token
// and can use it to check what the player has signed, but not to sign in the player's name. Source: shell/identity.cpp.
namespace identity {

PackedByteArray digest(const PackedByteArray &bytes); // SHA-256
String secret(); // 64 hex digits that nobody can guess: a key, or a challenge to be signed
String token_of(const String &key);
bool has_key(const String &token); // false: an old token, made before there were keys, so its owner can prove nothing
String sign(const String &key, const String &text); // the public key and the signature, in hex digits
String token_in(const String &signature);           // the claimed signer's token; "": not a signature
bool is_signed(const String &token, const String &text, const String &signature);
String seal(const String &key, const String &text); // signs with a shared key; only its holders can check the seal

} // namespace identity
