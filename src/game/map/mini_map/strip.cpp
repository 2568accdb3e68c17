#include "src/game/callable_helpers.h"
#include "src/game/farm_data.h"
#include "src/game/farm_measures.h"
#include "src/game/mini_map.h"
#include "src/game/player.h"
#include "src/game/truck_depot.h"
#include "src/game/world.h"

static constexpr float REDRAW_EVERY_S = 0.2f;
static constexpr float FOLLOW_PER_S = 6; // easing rate per second: the further the strip has to scroll, the faster
static constexpr float NEAR_ENOUGH = 0.5f;
static constexpr float SIGN_INSET = 2;
static constexpr float STOP_MARGIN = 0.12f, STOP_HEIGHT = 0.44f; // fractions of the card's size

// clang-format off
const Dictionary &MiniMap::SHORT() {
    static const Dictionary names = D({
        { "oil",     "OIL"    }, { "dairy",    "MILK"   }, { "eggs",   "EGGS"   }, { "mill",    "MILL"   },
        { "food",    "FOOD"   }, { "sweets",   "SWEET"  }, { "fish",   "FISH"   }, { "ranch",   "MEAT"   },
        { "poultry", "HENS"   }, { "creamery", "CHEESE" }, { "garden", "VEG"    }, { "court",   "GRILL"  },
        { "burger",  "BURGER" }, { "apiary",   "HONEY"  }, { "orchard", "FRUIT" }, { "wool",    "WOOL"   },
        { "diner",   "DINER"  }, { "coffee",   "COFFEE" }, { "ext1",   "LAND 1" }, { "ext2",    "LAND 2" },
        { "ext3",    "LAND 3" }, { "ext4",     "LAND 4" }, { "ext5",   "LAND 5" }, { "ext6",    "LAND 6" },
        { "service", "SERVICES" },
    });
    return names;
}
// clang-format on

String MiniMap::short_name(const String &area) { return SHORT().get(area, area); }

const Vector2 &MiniMap::SIGN_SIZE() {
    static const Vector2 size(46, 70);
    return size;
}

// ---- From the farm to the strip

int MiniMap::_area_count() { return int(FarmData::REGIONS().size()); }

String MiniMap::_area_id(int area) { return Dictionary(FarmData::REGIONS()[area])["id"]; }

int MiniMap::_per_row() { return (_area_count() + 1) / 2; }

// Converts x from metres to areas, which are all equally wide: 0 is the first area's west border, 1 the second's.
static float in_areas(float x) {
    static const float first_middle = Dictionary(FarmData::REGIONS().front())["x"];
    return (x - first_middle) / measures::AREA_M + 0.5f;
}

int MiniMap::_area_at(float x) {
    const float along = in_areas(x);
    return along >= 0 && along <= float(_area_count()) ? std::min(int(along), _area_count() - 1) : -1;
}

int MiniMap::_here() const { return _area_at(world->player->get_position().x); }

Rect2 MiniMap::_card(int area) const {
    const float height = (get_size().y - 3 * GAP) / 2;
    const int column = area % _per_row(), row = area / _per_row();
    return Rect2(GAP + float(column) * COLUMN - _scroll, GAP + float(row) * (height + GAP), CARD_WIDTH, height);
}

std::optional<Vector2> MiniMap::_spot(float x, float margin, float height) const {
    const int area = _area_at(x);
    if (area < 0) return {};
    const Rect2 card = _card(area);
    return card.position + card.size * Vector2(std::clamp(in_areas(x) - float(area), margin, 1 - margin), height);
}

std::vector<MiniMap::Stop> MiniMap::_stops() const {
    std::vector<Stop> stops;
    for (const Array &depots : {world->depots, world->docks}) {
        for (const Variant &entry : depots) {
            const TruckDepot *depot = vcast<TruckDepot>(entry);
            if (!depot || depot->zone.is_null()) continue;
            if (const auto at = _spot(depot->zone->pos.x, STOP_MARGIN, STOP_HEIGHT)) stops.push_back({depot, *at});
        }
    }
    return stops;
}

// ---- Scrolling

float MiniMap::_max_scroll() const { return std::max(0.f, float(_per_row()) * COLUMN + GAP - get_size().x); }

float MiniMap::_scroll_for(int area) const {
    if (area < 0) return _scroll;
    return std::clamp(_scroll + _card(area).get_center().x - get_size().x / 2, 0.f, _max_scroll());
}

bool MiniMap::_more(Edge edge) const { return edge == WEST ? _scroll > 1 : _scroll < _max_scroll() - 1; }

Rect2 MiniMap::_sign_rect(Edge edge) const {
    const Vector2 spare = get_size() - SIGN_SIZE();
    return Rect2(Vector2(edge == WEST ? SIGN_INSET : spare.x - SIGN_INSET, spare.y / 2), SIGN_SIZE());
}

void MiniMap::_ready() {
    set_mouse_filter(MOUSE_FILTER_STOP);
    set_clip_contents(true);
}

void MiniMap::_process(double delta) {
    const float dt = float(delta);
    _hold = std::max(0.f, _hold - dt);
    _tapped_t += dt;
    const float way = _touch < 0 && _hold == 0 && !_showing_map() ? _scroll_for(_here()) - _scroll : 0;
    const bool follows = std::abs(way) > NEAR_ENOUGH;
    if (follows) _scroll += way * std::min(1.f, FOLLOW_PER_S * dt);
    if (!follows && (_redraw_t += dt) < REDRAW_EVERY_S) return;
    _redraw_t = 0;
    queue_redraw();
}
