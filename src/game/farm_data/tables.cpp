#include "src/game/farm_data.h"

#include "src/game/farm_measures.h"

#include <cmath>

// clang-format off
const Dictionary &FarmData::PRICE() {
    static const Dictionary table = D({
        {"egg", 4}, {"milk", 7}, {"wheat", 4}, {"flour", 9}, {"sunflower", 4}, {"oil", 11},
        {"bread", 18}, {"mayo", 22}, {"cookies", 30}, {"donut", 34}, {"icecream", 40}, {"cake", 50},
        {"fish", 30}, {"calf", 60}, {"hen", 25}, {"meat", 45}, {"drumstick", 22}, {"cheese", 40},
        {"tomato", 15}, {"lettuce", 15}, {"potato", 16},
        {"grilled_fish", 120}, {"grilled_chicken", 140}, {"steak", 260}, {"burger", 340},
        {"corn", 2}, {"hay", 3},
        {"honey", 55}, {"apple", 14}, {"orange", 14}, {"juice", 95}, {"apple_juice", 95}, {"orange_juice", 95},
        {"wool", 30}, {"blanket", 190}, {"breakfast", 420}, {"bean", 16}, {"coffee", 110},
    });
    return table;
}

const Array &FarmData::REGIONS() {
    static const Array table = [] {
        static const char *const AREAS[][2] = {
            {"service", "SERVICES"}, {"oil", "OIL PRESS"}, {"dairy", "DAIRY FARM"}, {"eggs", "EGG FARM"},
            {"mill", "FLOUR MILL"}, {"food", "FOOD FACTORY"}, {"sweets", "SWEET FACTORY"}, {"fish", "FISH FARM"},
            {"ranch", "CATTLE RANCH"}, {"poultry", "POULTRY FARM"}, {"creamery", "CREAMERY"},
            {"garden", "VEGGIE GARDEN"}, {"court", "FOOD COURT"}, {"burger", "BURGER TOWN"}, {"apiary", "APIARY"},
            {"orchard", "ORCHARD"}, {"wool", "SHEEP FARM"}, {"diner", "DINER"}, {"coffee", "COFFEE FARM"},
            {"ext1", "NEW LAND 1"}, {"ext2", "NEW LAND 2"}, {"ext3", "NEW LAND 3"},
            {"ext4", "NEW LAND 4"}, {"ext5", "NEW LAND 5"}, {"ext6", "NEW LAND 6"},
        };
        Array areas;
        double x = -72;
        for (const auto &[id, title] : AREAS) {
            areas.push_back(D({{"id", id}, {"x", x}, {"title", title}}));
            x += measures::AREA_M;
        }
        return areas;
    }();
    return table;
}

const Dictionary &FarmData::LATE_SCALE() {
    static const Dictionary table = D({
        {"oil", .75}, {"food", .75}, {"sweets", .6}, {"eggs", 1.}, {"dairy", 1.}, {"mill", 1.},
        {"fish", .42}, {"ranch", .3}, {"poultry", .22}, {"creamery", .2}, {"garden", .21}, {"court", .085},
        {"burger", .07}, {"apiary", .07}, {"orchard", .065}, {"wool", .06}, {"diner", .055}, {"coffee", .05},
        {"ext1", .05}, {"ext2", .05}, {"ext3", .05}, {"ext4", .05}, {"ext5", .05}, {"ext6", .05},
    });
    return table;
}

const Array &FarmData::GROW_KINDS() {
    static const Array table = {"producer", "machine", "factory", "restaurant", "harvester", "depot", "pantry"};
    return table;
}

const Dictionary &FarmData::FIELD_BED() {
    static const Dictionary table = D({
        {"wheat", Color("b39a52")}, {"sunflower", Color("6d8f3a")}, {"tomato", Color("8d6e4a")},
        {"lettuce", Color("7a5c3a")}, {"potato", Color("6b4a2e")}, {"corn", Color("8d6e4a")}, {"hay", Color("7a6a3a")},
    });
    return table;
}

const Array &FarmData::SERVICE_TRADES() {
    static const Array table = {
        Array::make("carpenter", -81., "CARPENTER", Array::make(400, 8000, 90000)),
        Array::make("electric", -75., "ELECTRICIAN", Array::make(600, 12000, 120000)),
        Array::make("vet", -69., "VET CLINIC", Array::make(800, 15000, 150000)),
        Array::make("pharmacy", -63., "PHARMACY", Array::make(500)),
        Array::make("plumber", -63., "PLUMBER", Array::make(2500), 1, Array::make("worker_homes")),
        Array::make("appliance", -63., "APPLIANCE REPAIR", Array::make(3500), 2, Array::make("worker_homes")),
    };
    return table;
}

const Array &FarmData::TRADED() {
    static const Array table = {
        "egg", "milk", "wheat", "flour", "sunflower", "oil", "fish", "calf", "hen", "meat", "drumstick", "cheese",
        "tomato", "lettuce", "potato", "corn", "hay", "bread", "mayo", "cookies", "donut", "cake", "icecream",
        "grilled_fish", "grilled_chicken", "steak", "burger", "honey", "apple", "orange", "apple_juice",
        "orange_juice", "wool", "blanket", "bean", "coffee",
    };
    return table;
}
// clang-format on

const Vector3 &FarmData::HOUSE_AT() {
    static const Vector3 at(10, 0, -17);
    return at;
}

Dictionary FarmData::region(const String &id) {
    for (const Variant &entry : REGIONS()) {
        const Dictionary area = entry;
        if (String(area["id"]) == id) return area;
    }
    return Dictionary();
}

int FarmData::land_level(const String &id) {
    static const Dictionary table = [] {
        static constexpr struct {
            const char *plot;
            int level;
        } PLOTS[] = {
            {"land_dairy", 4},  {"land_mill", 6},    {"land_food", 8},     {"land_oil", 9},       {"land_sweets", 13},
            {"land_fish", 15},  {"land_ranch", 16},  {"land_poultry", 17}, {"land_creamery", 18}, {"land_garden", 19},
            {"land_court", 21}, {"land_burger", 22}, {"land_apiary", 23},  {"land_orchard", 24},  {"land_wool", 25},
            {"land_diner", 26}, {"land_coffee", 27}, {"land_ext1", 28},    {"land_ext2", 29},     {"land_ext3", 30},
            {"land_ext4", 31},  {"land_ext5", 32},   {"land_ext6", 33},
        };
        Dictionary levels;
        for (const auto &[plot, level] : PLOTS) levels[String(plot)] = level;
        return levels;
    }();
    return table.get(id, 0);
}

static double begin_of(int level) { return std::round(6 * std::pow(std::max(level, 1) - 1, 1.7)); }

int FarmData::points_for(int level) { return int(begin_of(level)); }

int FarmData::farmer_level(int points) {
    int level = 1;
    while (points >= begin_of(level + 1)) level++;
    return level;
}
