#pragma once

#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>

using namespace godot;

// Pictures that stand for players. An avatar id is "p:" and a preset's id, or "u:" and the hash of a photo: 16 hex
// digits. Photos travel between farms, so nothing here trusts their bytes or their names.
// Source: ui/avatars.cpp.
class Avatars : public RefCounted {
    GDCLASS(Avatars, RefCounted)

public:
    // Made by statics_avatars().
    struct State {
        String override;     // replaces the player's saved avatar, in this run only
        Dictionary textures; // avatar id: the photo's texture
    };
    static State *state;

    static const String &DIR();
    static Dictionary preset(const String &id); // empty: there is none
    static bool is_valid(const String &avatar_id);
    static String default_for(const String &key); // a preset chosen by name or token, the same on every machine
    static String mine();
    static Color bg_of(const String &avatar_id);
    static Ref<Texture2D> texture(const String &avatar_id);            // null: unknown, or not received yet
    static Array resolve(const String &avatar_id, const String &name); // [texture, background]; falls back to a preset

    static PackedByteArray bytes_of(const String &hash);
    static bool has(const String &hash);
    static String path_of(const String &hash);
    static String hash_of(const PackedByteArray &bytes);
    static Ref<Image> decode(const PackedByteArray &bytes); // null: not an image, or too large
    static bool store(const String &hash, const PackedByteArray &bytes);

    // These return "" or an error text for the player.
    static String import_photo(const String &path);
    static String use_image(const Ref<Image> &image, bool this_run_only);
    static void use_test_photo();

protected:
    static void _bind_methods() {}
};

void statics_avatars();
