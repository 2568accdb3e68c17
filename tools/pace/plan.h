#pragma once

#include "src/game/farm_data.h"

#include <string>
#include <vector>

// The farm strip as ground that is taken: by pads, buildings, market places, fields.
namespace plan {

enum What { PAD, HOUSE, MARKET, FIELD };

struct Spot {
    String id; // of its node
    What what;
    Rect2 ground;             // x and z in metres
    int from_level, to_level; // of the node while it stands
};

std::vector<Spot> spots();

// Whether a player can see both at once: no requirement rules it out.
class Times {
public:
    Times();
    bool together(const Spot &a, const Spot &b);

private:
    void need(const String &id, int level, Dictionary &levels);
    Dictionary by_id;
};

std::string svg(const String &first_area, const String &last_area); // areas from west to east, 20 px a metre

} // namespace plan
