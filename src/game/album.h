#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>

class World;

using namespace godot;

// The sticker album: goods, animals and rare moments, each found once. A full page pays money, a star and a gift box.
// (rewards/album.cpp)
class FarmAlbum : public Node {
    GDCLASS(FarmAlbum, Node)

public:
    World *world = nullptr;
    Dictionary found;      // sticker: true
    Dictionary pages_done; // number of the page as text: true
    bool quiet = true;     // no toasts or rewards yet: set until the first scan of a farm that had no album

    static const Array &PAGES();       // of [title, [stickers]]
    static const Dictionary &ANIMAL(); // sticker: name
    static const Dictionary &RARE();   // sticker: name
    static const Dictionary &EVENTS(); // type of event: sticker
    static String title(int page);
    static Array stickers(int page);
    static String name_of(const String &id);
    static int total();

    int count() const;
    int page_count(int page) const;
    bool page_done(int page) const;

    void find(const String &id);
    void event(const String &type, const String &kind);

    void _process(double delta) override;
    Dictionary to_save() const;
    void load_from(const Dictionary &saved);

protected:
    static void _bind_methods() {}

private:
    float scan_timer = 0.5f; // seconds

    void _scan(); // finds the stickers for what the farm owns
    void _pay_page(int page);
};
