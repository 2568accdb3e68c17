#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/vector2i.hpp>

class World;

namespace godot {
class Node3D;
}

using namespace godot;

// A checklist for every area that the player has bought, and the grand opening of a new one. A finished list pays
// money, a star and a golden chest. (rewards/region_goals.cpp)
class RegionGoals : public Node {
    GDCLASS(RegionGoals, Node)

public:
    World *world = nullptr;
    Dictionary lists; // area: {sold, orders, done, at}; the newest has the largest "at"

    static const Array &BUILD_KINDS(); // the kinds of nodes that count as buildings
    static bool has_list(const String &area);
    static Array buildings(const String &area);  // the area's own buildings, without any that the player added
    static String sell_kind(const String &area); // what the area's first stall sells; "": nothing
    static int sell_goal(const String &kind);
    static String region_at(float x);

    Array items(const String &area) const;       // of [text, have, goal]
    Vector2i progress(const String &area) const; // completed items, total items
    bool is_done(const String &area) const;
    Array shown() const;    // the areas with something on their list: unfinished first, then the newest first
    String current() const; // the newest list that has something left to do; "": none
    int64_t reward_cash() const;

    void sync_owned(); // once the farm is built: adds lists for the areas that have none yet
    void on_sell(const String &kind, int64_t n);
    void on_order(Node3D *depot);
    void open(const String &area); // the grand opening of land that has just been bought

    void _process(double delta) override;
    Dictionary to_save() const;
    void load_from(const Dictionary &saved);

protected:
    static void _bind_methods() {}

private:
    float check_timer = 1; // seconds
    String area_line;      // the text about the current list, as last given to the HUD

    void _celebrate(const String &area, int64_t bonus);
    void _fireworks(float x);
    void _count(const String &area, const char *key, int64_t n);
    void _complete(const String &area);
    void _show_line();
};
