#include "src/game/wardrobe.h"

#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace {

// A null or a 0 means that the outfit has no such piece or bonus.
struct OutfitRow {
    const char *id, *name;
    int price, stars;
    const char *coop; // the co-op goal that unlocks it
    double speed;
    int cap;
    double cash;
    const char *shirt, *pants, *overalls, *hair, *style, *hat, *cap_color;
    bool beard;
    const char *accessory, *shoes;
};

constexpr const char *NONE = nullptr;

// clang-format off
constexpr OutfitRow OUTFIT_ROWS[] = {
  //                             price  stars  coop       speed  cap  cash   shirt     pants     overalls  hair      style    hat       cap       beard  accessory shoes
  { "farmer",  "FARMER",             0,  0,   NONE,       0,     0,   0,    "ffd54f", "2e7d32", "43a047", "3e2723", "long",  "e8c170", NONE,     false, NONE,     "5d4037" },
  { "runner",  "RUNNER",          2500,  0,   NONE,       0.08,  0,   0,    "e53935", "1e88e5", NONE,     "3e2723", "cap",   NONE,     "e53935", false, NONE,     "fafafa" },
  { "strong",  "STRONGMAN",       6000,  0,   NONE,       0,     4,   0,    "8d6e63", "37474f", NONE,     "4e342e", "short", NONE,     NONE,     true,  NONE,     "3e2723" },
  { "chef",    "CHEF",           15000,  0,   NONE,       0,     0,   0.08, "fafafa", "424242", NONE,     "3e2723", "short", NONE,     NONE,     false, "chef",   "212121" },
  { "cowboy",  "COWBOY",         40000,  0,   NONE,       0.12,  2,   0,    "a1887f", "1565c0", NONE,     "5d4037", "short", NONE,     NONE,     false, "cowboy", "4e342e" },
  { "tycoon",  "TYCOON",        120000,  0,   NONE,       0,     0,   0.15, "263238", "263238", NONE,     "212121", "short", NONE,     NONE,     false, "tophat", "212121" },
  { "king",    "FARM KING",          0, 18,   NONE,       0.1,   6,   0.1,  "6a1b9a", "4a148c", NONE,     "6d4c41", "short", NONE,     NONE,     true,  "crown",  "ffb300" },
  { "golden",  "GOLDEN FARMER",      0, 36,   NONE,       0.15,  8,   0.2,  "ffd54f", "ffb300", "ffca28", "3e2723", "short", NONE,     NONE,     false, "helmet", "ff8f00" },
  { "bestie",  "BEST FRIENDS",       0,  0,   "friend",   0.06,  2,   0,    "ec407a", "3949ab", NONE,     "4e342e", "cap",   NONE,     "f48fb1", false, NONE,     "fafafa" },
  { "captain", "TEAM CAPTAIN",       0,  0,   "captain",  0.1,   4,   0.05, "1e88e5", "263238", "1565c0", "3e2723", "cap",   NONE,     "ffb300", false, NONE,     "ffb300" },
};

constexpr struct {
    const char *id, *name;
    int price;
    const char *text;
} PET_ROWS[] = {
    { "dog",   "GUARD DOG",    8000, "CHASES FOXES AWAY" },
    { "cat",   "CASH CAT",    20000, "COLLECTS CASH NEAR YOU" },
    { "pig",   "TRUFFLE PIG", 35000, "FINDS GOLDEN EGGS + LIGHTNING GOLD" },
    { "horse", "PACK HORSE",  60000, "CARRIES AS MUCH AS YOU DO" },
};

constexpr struct {
    const char *name;
    int size, price;
} CART_ROWS[] = {
    { "SMALL CART", 10,  30000 },
    { "FARM WAGON", 20, 120000 },
    { "BIG WAGON",  30, 300000 },
};
// clang-format on

Dictionary bonus_of(const OutfitRow &row) {
    Dictionary bonus;
    if (row.speed > 0) bonus["speed"] = row.speed;
    if (row.cap > 0) bonus["cap"] = row.cap;
    if (row.cash > 0) bonus["cash"] = row.cash;
    return bonus;
}

Dictionary look_of(const OutfitRow &row) {
    Dictionary look;
    auto paint = [&look](const char *part, const char *color) {
        if (color) look[String(part)] = Color(color);
    };
    paint("shirt", row.shirt);
    paint("pants", row.pants);
    paint("overalls", row.overalls);
    paint("hair", row.hair);
    look["style"] = row.style;
    paint("hat", row.hat);
    paint("cap", row.cap_color);
    if (row.beard) look["beard"] = true;
    if (row.accessory) look["acc"] = row.accessory;
    paint("shoes", row.shoes);
    return look;
}

Dictionary outfit_of(const OutfitRow &row) {
    Dictionary outfit;
    outfit["name"] = row.name;
    outfit["price"] = row.price;
    outfit["stars"] = row.stars;
    if (row.coop) outfit["coop"] = row.coop;
    outfit["bonus"] = bonus_of(row);
    outfit["look"] = look_of(row);
    return outfit;
}

Dictionary part_of(const String &id, const char *key) {
    const Dictionary outfit = Wardrobe::OUTFITS().get(id, Dictionary());
    return outfit.get(String(key), Dictionary());
}

} // namespace

const Dictionary &Wardrobe::OUTFITS() {
    static const Dictionary outfits = [] {
        Dictionary made;
        for (const OutfitRow &row : OUTFIT_ROWS) made[String(row.id)] = outfit_of(row);
        return made;
    }();
    return outfits;
}

const Dictionary &Wardrobe::PETS() {
    static const Dictionary pets = [] {
        Dictionary made;
        for (const auto &row : PET_ROWS) {
            Dictionary pet;
            pet["name"] = row.name;
            pet["price"] = row.price;
            pet["text"] = row.text;
            made[String(row.id)] = pet;
        }
        return made;
    }();
    return pets;
}

const Array &Wardrobe::CARTS() {
    static const Array carts = [] {
        Array made = Array::make(Dictionary());
        for (const auto &row : CART_ROWS) {
            Dictionary cart;
            cart["name"] = row.name;
            cart["size"] = row.size;
            cart["price"] = row.price;
            made.push_back(cart);
        }
        return made;
    }();
    return carts;
}

const Array &Wardrobe::HORSE_PRICE() {
    static const Array prices = Array::make(0, 0, 40000, 90000, 180000, 350000);
    return prices;
}

Dictionary Wardrobe::look(const String &id) {
    Dictionary look = part_of(id, "look").duplicate();
    look["skin"] = Color("f1c27d");
    look["hd"] = true;
    return look;
}

String Wardrobe::bonus_text(const String &id) {
    const Dictionary bonus = part_of(id, "bonus");
    auto percent = [&bonus](const char *key) { return int(Math::round(double(bonus[String(key)]) * 100)); };
    PackedStringArray parts;
    if (bonus.has("speed")) parts.push_back(vformat("+%d%% SPEED", percent("speed")));
    if (bonus.has("cap")) parts.push_back(vformat("+%d CARRY", bonus["cap"]));
    if (bonus.has("cash")) parts.push_back(vformat("+%d%% CASH", percent("cash")));
    return parts.is_empty() ? String("NO BONUS") : String("  ").join(parts);
}

int Wardrobe::cart_cap(int level, int cart) {
    if (cart < 0 || cart >= CARTS().size()) return 0;
    const Dictionary record = CARTS()[cart];
    return int(record.get("size", 0)) * level;
}
