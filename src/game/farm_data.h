#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/variant/color.hpp>
#include <godot_cpp/variant/rect2.hpp>
#include <godot_cpp/variant/variant.hpp>
#include <godot_cpp/variant/vector3.hpp>

#include <initializer_list>

using namespace godot;

// The columns of a row of FarmData::EXTRAS().
enum ExtraColumn { EXTRA_TITLE, EXTRA_KIND, EXTRA_PRODUCT, EXTRA_AREA, EXTRA_TEMPLATE, EXTRA_OUTLET };

// The game's static content: everything that can be built, bought or hired on a farm (the nodes), the areas of the
// land, prices and levels. The records are shared, never copied: the world writes a moved building's new place into
// them, and every reader sees it.
class FarmData : public RefCounted {
    GDCLASS(FarmData, RefCounted)

public:
    // --- nodes.cpp: the nodes. Every record has "id", "kind", "title", "region" (its area), "pos" (x and z on the
    // ground), "costs" (the price of each level), "req" (what must be owned: an id, or "id@level"), "base"
    // (the levels that count as progress) and what its kind needs (see rows.h).
    static Array nodes();                                              // the list itself, not a copy
    static Dictionary node(const String &id);                          // empty when there is none
    static bool on_region(const Dictionary &node, const String &area); // a land plot belongs to the area it opens

    // --- tables.cpp
    static const Dictionary &PRICE();      // good kind -> base price; its keys are the goods of the game
    static const Array &REGIONS();         // the areas from west to east: "id", "x" of the middle, "title"
    static const Dictionary &LATE_SCALE(); // area -> factor on what its nodes cost
    static const Array &GROW_KINDS();      // kinds of node that have 20 levels
    static const Dictionary &FIELD_BED();  // crop -> colour of its soil
    // [id, x, title, costs]; optional: how many rows back the first shop stands, and what it requires
    static const Array &SERVICE_TRADES();
    static const Array &TRADED();               // the goods traders deal in; truck loaders carry every one of them
    static const Vector3 &HOUSE_AT();           // the farmhouse
    static Dictionary region(const String &id); // empty when there is none
    static int land_level(const String &id);    // the farmer level that a land plot requires; 0 for anything else
    static int farmer_level(int points);        // `points`: how many levels the farm has in all
    static int points_for(int level);

    // --- sites.cpp: building sites behind the areas, for what players add themselves. Slots 0 and 1 are the back row.
    // Areas of new land also have a front row: slots 2 and 3.
    static const Array &BACK_SLOTS(); // x offsets of the two columns
    static int slots_in(const String &area);
    static float slot_x(const String &area, int slot);
    static float slot_z(int slot);
    static Rect2 lot_rect(const String &area, int slot);
    static bool slot_blocked(const String &area, int slot); // by the house, a field or a big building

    // --- extras.cpp: nodes that a farm adds while it is played. Each call appends to the nodes and returns what it
    // appended. The ids depend on the record alone, so saved levels find their node again.
    static const Dictionary &EXTRAS(); // type -> [title, kind, product, area, template node, where its output goes]
    static Array add_extra(const Dictionary &record);
    static Array add_annex(const Dictionary &record);
    static Array add_helper(const Dictionary &record);
    static void clear_extras();

    // --- nodes.cpp: building the nodes
    static void _build();
    static void _n(const String &id, const String &kind, const String &title, const String &region, const Vector2 &pos,
                   const Array &costs, const Array &req, const Dictionary &extra);
    static void _factory(const String &id, const String &title, const String &region, float x, const Dictionary &recipe,
                         const String &product, const Color &roof, const Array &costs, const Array &crew_costs,
                         const Array &req, int yield);
    static void _restaurant(const String &id, const String &title, const String &region, float x,
                            const Dictionary &recipe, const String &product, const Color &roof, const Array &costs,
                            const Array &crew_costs, const Array &req);
    static void _belt(const String &id, const String &title, const String &region, float x, const String &depot,
                      const Array &costs);

protected:
    static void _bind_methods() {}

private:
    static void _build_nodes();   // home_areas.cpp
    static void _build_nodes_2(); // far_areas.cpp

    static Array &_nodes();
    friend void statics_farm_data();
};

void statics_farm_data();

struct KV {
    Variant key, value;
};
// Makes a dictionary of these entries; if a key occurs twice, the later entry counts.
Dictionary D(std::initializer_list<KV> entries);
