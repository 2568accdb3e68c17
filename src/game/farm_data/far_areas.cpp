#include "src/game/farm_data/rows.h"

#include <cmath>

using namespace rows;

static Array guard_costs() {
    Array costs;
    for (int i = 0; i < 20; i++) costs.push_back(100 * int(std::round(1500 * std::pow(1.3, i) / 100)));
    double cost = int(costs.back());
    for (int i = 0; i < 40; i++) {
        cost *= 1.08;
        costs.push_back(100 * int(std::round(cost / 100)));
    }
    return costs;
}

// Adds a shop for each level of each service trade. A shop requires the previous level's shop and stands behind it.
static void services() {
    for (const Variant &entry : FarmData::SERVICE_TRADES()) {
        const Array trade = entry;
        const String id = trade[0];
        const Array costs = trade[3];
        int first_slot = trade.size() > 4 ? int(trade[4]) : 0;
        Array req = trade.size() > 5 ? Array(trade[5]).duplicate() : Array();
        for (int i = 0; i < costs.size(); i++) {
            String level_id = vformat("svc_%s_%d", id, i + 1);
            FarmData::_n(level_id, "service", trade[2], "service",
                         Vector2(float(trade[1]), float(-8.5 - 6.5 * (first_slot + i))), Array::make(costs[i]), req,
                         D({{"trade", id}}));
            req = Array::make(level_id);
        }
    }
}

// clang-format off
void FarmData::_build_nodes_2() {
    area("sweets");
    land("fish", 5.1, 120000, {"icecream_factory"});

    area("fish");
    producer("pond_a", "FISH POND", "fish", -7, {200000, 100000, 130000, 160000, 200000}, {"land_fish"});
    stall("stall_fish", "FISH STALL", {"fish"}, -6, -6, "00acc1", {75000, 65000, 130000, 240000}, {"pond_a"});
    producer("pond_b", "FISH POND", "fish", 0, {250000, 120000, 160000, 200000, 250000}, {"pond_a@2", "stall_fish"});
    hauler("fish_hauler", "FISH HELPER", {"fish"}, "stall_fish", -1, {90000, 180000}, {"pond_b"});
    stall("stall_fish2", "FISH STALL", {"fish"}, 3, 3, "0097a7", {95000, 80000, 160000, 295000}, {"pond_b"});
    producer("pond_c", "FISH POND", "fish", 7, {300000, 150000, 200000, 240000, 300000}, {"pond_b@2", "stall_fish2"});
    land("ranch", 10.5, 190000, {"pond_c", "stall_fish@2"});

    area("ranch");
    producer("calf_pen_a", "CALF PEN", "calf", -7, {420000, 210000, 280000, 340000, 420000}, {"land_ranch"});
    machine("butcher", "BUTCHER", 0, {{"calf", 1}}, "meat", "b71c1c", {300000, 200000, 400000, 700000}, {"land_ranch"}, D({{"yield", 2}}));
    truck("truck_ranch", 6.5, 220000, {"stall_meat"});
    loader("truck_ranch", 6.5, {190000, 380000});
    stall("stall_meat", "MEAT STALL", {"meat"}, -1, -1, "c62828", {190000, 160000, 320000, 600000}, {"butcher"});
    hauler("butcher_feeder", "BUTCHER HELPER", {"calf"}, "butcher", -4.5, {160000, 340000}, {"butcher", "calf_pen_a"});
    hauler("meat_hauler", "MEAT HELPER", {"meat"}, "stall_meat", 2.5, {180000, 360000}, {"stall_meat"});
    stall("stall_calf", "CALF STALL", {"calf"}, -8.5, -8, "795548", {160000, 140000, 280000, 520000}, {"stall_meat"});
    hauler("calf_hauler", "CALF SELLER", {"calf"}, "stall_calf", 10.2, {150000, 310000}, {"stall_calf"});
    producer("calf_pen_b", "CALF PEN", "calf", 7, {520000, 260000, 340000, 420000, 520000}, {"calf_pen_a@2", "stall_meat"});
    land("poultry", 10.5, 270000, {"calf_pen_b", "stall_meat@2"});

    area("poultry");
    producer("hen_house_a", "HEN HOUSE", "hen", -7, {680000, 340000, 430000, 540000, 680000}, {"land_poultry"});
    machine("poultry_plant", "POULTRY", 0, {{"hen", 1}}, "drumstick", "ff8f00", {760000, 380000, 490000, 650000}, {"land_poultry"}, D({{"yield", 2}}));
    stall("stall_drumstick", "CHICKEN STALL", {"drumstick"}, 3, 2.7, "ef6c00", {300000, 260000, 510000, 950000}, {"poultry_plant"});
    hauler("plant_feeder", "POULTRY HELPER", {"hen"}, "poultry_plant", -2.5, {260000, 530000}, {"poultry_plant", "hen_house_a"});
    hauler("drum_hauler", "CHICKEN HELPER", {"drumstick"}, "stall_drumstick", 6.2, {270000, 550000}, {"stall_drumstick"});
    stall("stall_hen", "HEN STALL", {"hen"}, -6, -6, "8d6e63", {260000, 220000, 450000, 820000}, {"stall_drumstick"});
    hauler("hen_hauler", "HEN SELLER", {"hen"}, "stall_hen", -9.5, {240000, 500000}, {"stall_hen"});
    producer("hen_house_b", "HEN HOUSE", "hen", 7, {810000, 400000, 530000, 650000, 810000}, {"hen_house_a@2", "stall_drumstick"});
    land("creamery", 10.5, 380000, {"hen_house_b", "stall_drumstick@2"});

    area("creamery");
    producer("barn_d", "BARN", "milk", -7, {740000, 370000, 480000, 590000, 740000}, {"land_creamery"});
    machine("cheese_plant", "CHEESE", 0, {{"milk", 2}}, "cheese", "ffb300", {800000, 400000, 530000, 690000}, {"land_creamery"});
    truck("truck_cream", 4, 400000, {"stall_cheese"});
    loader("truck_cream", 4.5, {320000, 660000});
    stall("stall_cheese", "CHEESE STALL", {"cheese"}, -4, -4, "fdd835", {330000, 290000, 580000, 1100000}, {"cheese_plant"});
    hauler("cheese_feeder", "CHEESE HELPER", {"milk"}, "cheese_plant", -7.5, {290000, 590000}, {"cheese_plant", "barn_d"});
    hauler("cheese_hauler", "CHEESE SELLER", {"cheese"}, "stall_cheese", 0, {300000, 610000}, {"stall_cheese"});
    producer("barn_e", "BARN", "milk", 7, {870000, 440000, 560000, 700000, 870000}, {"barn_d@2", "stall_cheese"});
    land("garden", 10.5, 530000, {"barn_e", "stall_cheese@2"});

    area("garden");
    field("field_tomato", "TOMATOES", "tomato", {-10.9f, -17, 5.4f, 10}, {-7.4f, -4.6f}, {"land_garden"});
    field("field_lettuce", "LETTUCE", "lettuce", {-2.7f, -17, 5.4f, 10}, {-1.4f, -4.6f}, {"land_garden"});
    workers("tomato_workers", "field_tomato", -8.25, {550000, 1100000, 2100000}, {"land_garden"});
    stall("stall_tomato", "TOMATO STALL", {"tomato"}, -10, -11.2, "e53935", {630000, 550000, 1100000, 2000000}, {"tomato_workers"});
    workers("lettuce_workers", "field_lettuce", -2.3, {630000, 1300000, 2400000}, {"tomato_workers"});
    stall("stall_lettuce", "LETTUCE STALL", {"lettuce"}, -4, -5.3, "7cb342", {710000, 620000, 1200000, 2300000}, {"lettuce_workers"});
    hauler("veggie_hauler", "VEGGIE SELLER", {"tomato", "lettuce", "potato"}, "stall_tomato|stall_lettuce|stall_potato", 3.62, {670000, 1400000}, {"stall_tomato", "stall_lettuce"});
    harvester("tomato_harvester", "field_tomato", -10.4, "e53935", 630000, {"tomato_workers@2"}, FRONT);
    harvester("lettuce_harvester", "field_lettuce", -4.4, "7cb342", 690000, {"lettuce_workers@2"}, FRONT);
    field("field_potato", "POTATOES", "potato", {5.5, -17, 5.4f, 10}, {7.8f, -4.6f}, {"lettuce_workers"});
    workers("potato_workers", "field_potato", 1.5, {710000, 1400000, 2700000}, {"lettuce_workers"}, FRONT);
    stall("stall_potato", "POTATO STALL", {"potato"}, 2, 0.65, "a1887f", {800000, 690000, 1400000, 2600000}, {"potato_workers"});
    hauler("potato_hauler", "POTATO SELLER", {"potato"}, "stall_potato", 6.95, {690000, 1400000}, {"stall_potato"});
    harvester("potato_harvester", "field_potato", 4.85, "8d6e63", 760000, {"potato_workers@2"}, FRONT);
    truck("truck_garden", 8, 1000000, {"stall_potato"});
    loader("truck_garden", 10.3, {760000, 1500000});
    land("court", 10.5, 740000, {"stall_tomato", "stall_lettuce"});

    area("court");
    depot("court_depot", -10.4, {"fish", "lettuce", "tomato", "drumstick", "meat", "potato"}, {1500000, 750000, 980000, 1300000}, {"fish_rest"});
    restaurant("fish_rest", "FISH GRILL", -5.65, {{"fish", 1}, {"lettuce", 1}}, "grilled_fish", "0288d1",
               {1700000, 850000, 1100000, 1400000, 1700000}, {800000, 1500000, 2600000}, {"land_court"});
    restaurant("grill_rest", "CHICKEN GRILL", 1.2, {{"drumstick", 2}, {"tomato", 1}}, "grilled_chicken", "ef6c00",
               {2300000, 1200000, 1500000, 1800000, 2300000}, {950000, 1800000, 3100000}, {"fish_rest"});
    restaurant("steak_rest", "STEAKHOUSE", 8.05, {{"meat", 2}, {"tomato", 1}, {"lettuce", 1}, {"potato", 1}}, "steak", "6d4c41",
               {3200000, 1600000, 2100000, 2600000, 3200000}, {1200000, 2200000, 3800000}, {"grill_rest"});
    belt("fish_rest", "court_depot", {750000, 1400000});
    belt("grill_rest", "court_depot", {900000, 1700000});
    belt("steak_rest", "court_depot", {1100000, 2000000});
    land("burger", 10.7, 1000000, {"steak_rest", "fish_rest@2"});

    area("burger");
    depot("burger_depot", -10.4, {"meat", "cheese", "bread", "tomato", "lettuce", "potato"}, {2700000, 1400000, 1800000, 2300000}, {"burger_joint"});
    restaurant("burger_joint", "BURGERS", -5.65, {{"meat", 1}, {"cheese", 1}, {"bread", 1}, {"tomato", 1}, {"lettuce", 1}, {"potato", 1}}, "burger", "f4511e",
               {4500000, 3000000, 5000000, 8000000, 12000000}, {1800000, 3300000, 5600000}, {"land_burger"});
    belt("burger_joint", "burger_depot", {1600000, 2900000});
    producer("pond_d", "FISH POND", "fish", 1.2, {2700000, 1400000, 1800000, 2200000, 2700000}, {"burger_joint"});
    producer("calf_pen_c", "CALF PEN", "calf", 7.6, {3200000, 1600000, 2100000, 2600000, 3200000}, {"burger_joint@2"});
    land("apiary", 10.5, 1400000, {"calf_pen_c", "burger_joint@2"});

    area("apiary");
    producer("hives_a", "APIARY", "honey", -7, {5000000, 2500000, 3200000, 4100000, 5000000}, {"land_apiary"});
    stall("stall_honey", "HONEY STALL", {"honey"}, -4, -4, "ffa000", {2400000, 2000000, 4100000, 7600000}, {"hives_a"});
    hauler("honey_hauler", "HONEY SELLER", {"honey"}, "stall_honey", -0.5, {2100000, 4300000}, {"stall_honey"});
    producer("hives_b", "APIARY", "honey", 0, {5900000, 2900000, 3800000, 4800000, 5900000}, {"hives_a@2", "stall_honey"});
    producer("hives_c", "APIARY", "honey", 7, {6900000, 3400000, 4500000, 5500000, 6900000}, {"hives_b@2"});
    truck("truck_apiary", 4, 2800000, {"stall_honey"});
    loader("truck_apiary", 4.5, {2200000, 4600000});
    land("orchard", 10.5, 1900000, {"hives_b", "stall_honey@2"});

    area("orchard");
    producer("apple_orchard", "APPLE ORCHARD", "apple", -7, {5700000, 2900000, 3800000, 4600000, 5700000}, {"land_orchard"});
    stall("stall_apple", "APPLE STALL", {"apple"}, -10, -11.25, "e53935", {2700000, 2300000, 4700000, 8700000}, {"apple_orchard"});
    hauler("fruit_hauler", "APPLE SELLER", {"apple"}, "stall_apple", -8.27, {2300000, 4800000}, {"stall_apple"});
    producer("orange_orchard", "ORANGE ORCHARD", "orange", 0, {6800000, 3400000, 4400000, 5500000, 6800000}, {"apple_orchard@2", "stall_apple"});
    stall("stall_orange", "ORANGE STALL", {"orange"}, -4, -5.3, "fb8c00", {3100000, 2700000, 5300000, 9900000}, {"orange_orchard"});
    hauler("orange_hauler", "ORANGE SELLER", {"orange"}, "stall_orange", -2.33, {2600000, 5300000}, {"stall_orange"});
    machine("juice_plant", "JUICE PRESS", 7, {{"apple", 2}, {"orange", 2}}, "juice", "ff7043", {8100000, 4000000, 5200000, 6900000}, {"orange_orchard"},
            D({{"yield", 2}, {"flavors", D({{"apple_juice", counts({{"apple", 2}})}, {"orange_juice", counts({{"orange", 2}})}})}}));
    hauler("juice_feeder", "JUICE HELPER", {"apple", "orange"}, "juice_plant", 6.95, {2900000, 5800000}, {"juice_plant"});
    stall("stall_juice", "JUICE STALL", {"apple_juice", "orange_juice"}, 2, 0.65, "f4511e", {3600000, 3100000, 6200000, 12000000}, {"juice_plant"});
    hauler("juice_hauler", "JUICE SELLER", {"apple_juice", "orange_juice"}, "stall_juice", 3.62, {3000000, 6100000}, {"stall_juice"});
    truck("truck_orchard", 8, 3800000, {"stall_juice"});
    loader("truck_orchard", 10.3, {3000000, 6100000});
    land("wool", 10.5, 2600000, {"stall_juice", "stall_orange@2"});

    area("wool");
    producer("sheep_a", "SHEEP SHED", "wool", -7, {7600000, 3800000, 4900000, 6100000, 7600000}, {"land_wool"});
    stall("stall_wool", "WOOL STALL", {"wool"}, -8.5, -8, "90a4ae", {3600000, 3100000, 6200000, 11000000}, {"sheep_a"});
    hauler("wool_hauler", "WOOL SELLER", {"wool"}, "stall_wool", -4.5, {3200000, 6600000}, {"stall_wool"});
    producer("sheep_b", "SHEEP SHED", "wool", 0, {8900000, 4500000, 5800000, 7200000, 8900000}, {"sheep_a@2", "stall_wool"});
    machine("weaver", "WEAVER", 7, {{"wool", 3}}, "blanket", "7e57c2", {11000000, 5300000, 6900000, 8900000}, {"sheep_b"});
    hauler("weaver_feeder", "WEAVER HELPER", {"wool"}, "weaver", 10.2, {3800000, 7700000}, {"weaver"});
    stall("stall_blanket", "BLANKET STALL", {"blanket"}, -1, -1, "5e35b1", {4900000, 4200000, 8400000, 16000000}, {"weaver"});
    hauler("blanket_hauler", "BLANKET SELLER", {"blanket"}, "stall_blanket", 2.5, {3900000, 8000000}, {"stall_blanket"});
    truck("truck_wool", 6.5, 5100000, {"stall_blanket"});
    loader("truck_wool", 6.5, {4100000, 8200000});
    land("diner", 10.5, 3500000, {"stall_blanket", "sheep_b"});

    area("diner");
    machine("diner_kitchen", "DINER", -8.9, {{"honey", 1}, {"bread", 1}, {"orange_juice", 1}}, "breakfast", "d81b60", {11000000, 5500000, 7100000, 9300000}, {"land_diner"});
    machine("diner_bakery", "DINER BAKERY", -2.75, {{"flour", 1}}, "bread", "ef6c00", {0, 5000000, 10000000, 16000000}, {"diner_kitchen"}, D({{"yield", 2}}));
    hauler("diner_feeder", "KITCHEN HELPER", {"honey", "bread", "orange_juice"}, "diner_kitchen", -8, {4000000, 8200000}, {"diner_kitchen"});
    one("diner_pantry", "pantry", "PANTRY VAN", -5.85, FRONT, {8000000, 10000000, 16000000}, {"diner_kitchen"},
        D({{"machines", D({{"diner_kitchen", names({"honey", "orange_juice"})}, {"diner_bakery", names({"flour"})}})}}));
    one("diner_tables", "tables", "TABLES", 0.3, -1, {10000000, 6000000, 9000000, 14000000, 20000000}, {"diner_kitchen"}, D({{"pad", at(-0.5, ROAD)}}));
    one("diner_waiter", "waiter", "WAITER", -3.6, ROAD, {5800000, 10000000, 17000000}, {"diner_tables"});
    land("coffee", 10.5, 4700000, {"diner_tables", "diner_kitchen@2"}, -7.2);

    area("coffee");
    producer("bean_farm_a", "COFFEE FARM", "bean", -9, {11000000, 5700000, 7400000, 9200000, 11000000}, {"land_coffee"});
    stall("stall_bean", "BEAN STALL", {"bean"}, -8.5, -8.6, "6d4c41", {6300000, 5400000, 11000000, 20000000}, {"bean_farm_a"});
    hauler("bean_hauler", "BEAN SELLER", {"bean"}, "stall_bean", -5.5, {5400000, 11000000}, {"stall_bean"});
    producer("bean_farm_b", "COFFEE FARM", "bean", -3.5, {13000000, 6600000, 8600000, 10000000, 13000000}, {"bean_farm_a@2", "stall_bean"});
    machine("coffee_grinder", "COFFEE GRINDER", 7.5, {{"bean", 2}}, "coffee", "4e342e", {15000000, 7800000, 10000000, 13000000}, {"bean_farm_b"});
    hauler("grinder_feeder", "GRINDER HELPER", {"bean"}, "coffee_grinder", 1.2, {6000000, 12000000}, {"coffee_grinder"});
    stall("stall_coffee", "COFFEE STALL", {"coffee"}, -1, -2, "3e2723", {7800000, 6800000, 14000000, 25000000}, {"coffee_grinder"});
    hauler("coffee_hauler", "COFFEE SELLER", {"coffee"}, "stall_coffee", 4.6, {6300000, 13000000}, {"stall_coffee"});
    truck("truck_coffee", 6.5, 8200000, {"stall_coffee"});
    loader("truck_coffee", 8, {6600000, 13000000});
    one("ahwa", "ahwa", "AHWA", 2.8, -11, {9000000, 3000000, 4500000, 6500000, 9000000, 12000000, 16000000, 21000000}, {"coffee_grinder"},
        D({{"block", Rect2(at(-3.4, -22.4), {12.4f, 9.4f})}}));
    hauler("ahwa_helper", "AHWA HELPER", {"coffee"}, "ahwa", 2, {6800000, 14000000}, {"ahwa"}, FRONT);
    land("ext1", 10.5, 6000000, {"ahwa"});

    area("ext1");
    land("ext2", 10.5, 7500000, {"land_ext1"});
    area("ext2");
    land("ext3", 10.5, 9500000, {"land_ext2"});
    area("ext3");
    land("ext4", 10.5, 12000000, {"land_ext3"});
    area("ext4");
    land("ext5", 10.5, 15000000, {"land_ext4"});
    area("ext5");
    land("ext6", 10.5, 19000000, {"land_ext5"});

    area("coffee");
    one("qahwagi", "qahwagi", "QAHWAGI", 11.4, ROAD, {4000000, 5000000, 7000000, 10000000}, {"ahwa"});

    area("eggs");
    one("worker_homes", "homes", "WORKERS' HOMES", 1, -17.6, {9000, 6000, 12000, 25000, 50000, 90000, 160000, 260000}, {"land_mill"},
        D({{"block", Rect2(-2.9f, -30, 7.8f, 10.6f)}}));
    one("canteen", "canteen", "WORKERS' CANTEEN", 6, -21.2, {14000, 9000, 18000, 35000, 65000, 110000}, {"worker_homes"},
        D({{"block", Rect2(4.7f, -29.4f, 8.1f, 9.6f)}}));

    area("service");
    one("security", "security", "SECURITY OFFICE", 0, -28, {3000}, {"land_food"});
    _n("guards", "guards", "GUARD", "service", at(7, -28), guard_costs(), names({"security"}), D({{"pad", at(7, -28)}}));
    services();
}
