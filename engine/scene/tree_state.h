#pragma once

#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/variant/string_name.hpp>

#include <unordered_map>
#include <vector>

namespace godot {
class Node;
}

namespace engine {

constexpr double NO_TIME = 1e-9; // seconds; what remains of exact steps by rounding

// What the tree keeps beside its nodes.
struct TreeState {
    using Node = godot::Node;

    // ---- the process pass
    // A node that may have turns owns a cell; `order` lists the cells, lower priority first, then tree order. Switching
    // a node writes to its cell only. New cells wait for the next pass; resting ones keep their place for a while,
    // since many go back and forth, and lose it when they become too many.
    struct Cell {
        Node *node = nullptr; // null: it left
        uint32_t since = 0;   // the pass in which it was switched on: not yet its turn there
        uint32_t until = 0;   // the pass in which it was switched off before
        bool on = false;
        bool listed = false; // in `order`, not waiting
    };
    std::vector<Cell> cells;
    std::vector<uint32_t> free_cells, order, waiting;
    struct Moved {
        uint64_t node;
        bool with_subtree;
    };
    std::vector<Moved> moved;     // changed their place in the order
    size_t resting = 0, gone = 0; // of those in `order`
    uint32_t pass = 1;
    bool in_pass = false;

    void switch_node(Node *node, bool on);
    void drop_node(Node *node);
    void run_pass(double delta);

    // ---- groups
    struct Group {
        std::vector<Node *> nodes;
        uint64_t sorted_at = 0; // the count of moves at which it was in tree order; 0: never
    };
    std::unordered_map<godot::StringName, Group> groups;
    uint64_t moves = 1;

    void join_group(Node *node, const godot::StringName &group);
    void leave_group(Node *node, const godot::StringName &group);
    const std::vector<Node *> &group_in_order(const godot::StringName &group);

    // ---- time
    std::vector<godot::Ref<godot::SceneTreeTimer>> timers;
    std::vector<godot::Ref<godot::Tween>> tweens;
    double delta = 0;      // of this frame, in the game's time
    double real_delta = 0; // the same in real time, limited as well

    double measured_seconds = 0; // for the frames a second
    int measured_frames = 0;

    // ---- the end of nodes
    static void mark_for_free(uint64_t id);
    static void free_marked(); // in order of request, those marked meanwhile included

private:
    uint32_t new_cell(Node *node);
    void sort_in();
    void take_out(Node *node, bool with_subtree);
    bool before(uint32_t a, uint32_t b) const;
};

} // namespace engine
