#include "src/game/producer.h"

struct YardKind {
    const char *kind, *title;
    bool big;
    int animals;    // per level
    double seconds; // per product
    const char *feed;
    int per_feed;
    bool carried;
    double seasons[4]; // factors on the speed in each season; zeros: the same all year
};

// clang-format off
static constexpr YardKind KINDS[] = {
    // kind    title          big    animals, seconds, feed, per feed, carried, seasons
    {"egg",    "COOP",        false, 2, 4,   "corn",  3, false},
    {"milk",   "BARN",        true,  1, 6.5, "hay",   2, false},
    {"fish",   "POND",        false, 2, 5,   nullptr, 0, true},
    {"calf",   "PEN",         true,  1, 9,   "hay",   1, false},
    {"hen",    "HEN HOUSE",   false, 2, 6,   "corn",  1, false},
    {"honey",  "APIARY",      false, 3, 7,   nullptr, 0, true, {1.2, 1.0,  0.8, 0.25}},
    {"apple",  "ORCHARD",     false, 0, 4,   nullptr, 0, true, {1.0, 1.1,  1.3, 0.3}},
    {"orange", "ORCHARD",     false, 0, 4,   nullptr, 0, true, {1.0, 1.2,  1.1, 0.5}},
    {"wool",   "SHEEP SHED",  true,  1, 8,   "hay",   1, true},
    {"bean",   "COFFEE FARM", false, 0, 4,   nullptr, 0, true, {1.0, 1.15, 1.1, 0.6}},
};
// clang-format on

// Maps each kind to its cell in one column, leaving out kinds whose cell is nil.
static Dictionary column(Variant (*cell)(const YardKind &)) {
    Dictionary table;
    for (const YardKind &row : KINDS)
        if (const Variant value = cell(row); value.get_type() != Variant::NIL) table[row.kind] = value;
    return table;
}

const Dictionary &Producer::INFO() {
    static const Dictionary table =
        column([](const YardKind &row) { return Variant(Array::make(row.title, row.big, row.animals)); });
    return table;
}

const Dictionary &Producer::BASE_INTERVAL() {
    static const Dictionary table = column([](const YardKind &row) { return Variant(row.seconds); });
    return table;
}

const Dictionary &Producer::FEED() {
    static const Dictionary table =
        column([](const YardKind &row) { return row.feed ? Variant(row.feed) : Variant(); });
    return table;
}

const Dictionary &Producer::PER_FEED() {
    static const Dictionary table =
        column([](const YardKind &row) { return row.feed ? Variant(row.per_feed) : Variant(); });
    return table;
}

const Dictionary &Producer::SEASONAL() {
    static const Dictionary table = column([](const YardKind &row) {
        const double *speed = row.seasons;
        return speed[0] > 0 ? Variant(Array::make(speed[0], speed[1], speed[2], speed[3])) : Variant();
    });
    return table;
}

const Array &Producer::CARRIED() {
    static const Array kinds =
        column([](const YardKind &row) { return row.carried ? Variant(true) : Variant(); }).keys();
    return kinds;
}

const Array &Producer::FEED_REGIONS() {
    static const Array regions = Array::make("eggs", "dairy");
    return regions;
}

const Rect2 &Producer::FEED_PAD() {
    static const Rect2 pad(-3.4f, 1.6f, 2.2f, 2.4f);
    return pad;
}

static Array info_of(const String &kind) { return Producer::INFO()[Producer::INFO().has(kind) ? kind : "egg"]; }

bool Producer::info_big(const String &kind) { return info_of(kind)[1]; }
int Producer::info_n(const String &kind) { return info_of(kind)[2]; }
String Producer::info_title(const String &kind) { return info_of(kind)[0]; }
