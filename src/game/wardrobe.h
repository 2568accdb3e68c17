#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>

using namespace godot;

// What the player can wear and own besides the farm. The tables are shared: read only.
// Source: economy/wardrobe.cpp.
class Wardrobe : public RefCounted {
    GDCLASS(Wardrobe, RefCounted)

public:
    static const Dictionary &OUTFITS(); // id: {name, price, stars, coop: team reward, bonus: {speed, cap, cash}, look}
    static const Dictionary &PETS();    // id: {name, price, text}
    static const Array &CARTS();        // by level: {name, size, price}; level 0 is no cart
    static const Array &HORSE_PRICE();  // price of reaching each level

    static Dictionary look(const String &id); // to dress the player with; a new one each time
    static String bonus_text(const String &id);
    static int cart_cap(int level, int cart); // goods

protected:
    static void _bind_methods() {}
};
