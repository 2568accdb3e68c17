#include "src/game/farm_data.h"
#include "src/texts.h"

const Array &FarmData::BACK_SLOTS() {
    static const Array offsets = {-6., 6.};
    return offsets;
}

int FarmData::slots_in(const String &area) { return area.begins_with("ext") ? 4 : 2; }

// Slot numbers also come from saved farms and from friends, so every number must give a valid column: its lowest bit
// decides.
float FarmData::slot_x(const String &area, int slot) {
    return float(region(area)["x"]) + float(BACK_SLOTS()[slot & 1]);
}

float FarmData::slot_z(int slot) { return slot < 2 ? -26.f : -10.5f; }

Rect2 FarmData::lot_rect(const String &area, int slot) {
    return Rect2(slot_x(area, slot) - 3.3f, slot < 2 ? -30.8f : -15.3f, 6.6f, 7.6f);
}

bool FarmData::slot_blocked(const String &area, int slot) {
    float x = slot_x(area, slot);
    Rect2 site(x - 3.3f - 1.5f, slot < 2 ? -32.3f : -16.8f, 9.6f, 10.6f); // the lot with 1.5 m around it
    Rect2 pad(float(x - 1.4), slot < 2 ? -21.6f : -6.1f, 2.8f, 2.8f);
    auto covers = [&](const Rect2 &ground) { return ground.intersects(site) || ground.intersects(pad); };

    const Vector3 &house = HOUSE_AT();
    if (covers(Rect2(house.x - 4, house.z - 4.5f, 8.5f, 9.5f))) return true;
    for (const Variant &entry : nodes()) {
        const Dictionary node = entry;
        bool built_in_field =
            node["kind"] == "field" && !node.get("extra", false); // the world checks the extras' slots itself
        if (built_in_field && node.has("rect") && covers(node["rect"])) return true;
        if (node.has("block") && covers(node["block"])) return true;
    }
    return false;
}
