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

constexpr double NO_TIME = 1e-9; // seconds; any less is a rounding error

// What the scene tree keeps besides its nodes.
struct TreeState {
    using Node = godot::Node;

    // ---- the process pass
    // Every node that processes owns a cell; `order` lists the cells by priority, the lowest first, then in tree order.
    // Switching a node on or off only changes its cell. New cells wait for the next pass. Cells that are off keep their
    // place until there are too many of them, since many nodes are soon switched on again.
    struct Cell {
        Node *node = nullptr; // null: the node has left the tree
        uint32_t since = 0;   // the pass during which the node was switched on; its turns begin with the next one
        uint32_t until = 0;   // the pass during which the node was switched off; see switch_node()
        bool on = false;
        bool listed = false; // in `order`, not waiting
    };
    std::vector<Cell> cells;
    std::vector<uint32_t> free_cells, order, waiting;
    struct Moved {
        uint64_t node;
        bool with_subtree;
    };
    std::vector<Moved> moved;     // nodes whose place in the order has changed
    size_t resting = 0, gone = 0; // how many cells in `order` are off, and how many have lost their node
    uint32_t pass = 1;
    bool in_pass = false;

    void switch_node(Node *node, bool on);
    void drop_node(Node *node);
    void run_pass(double delta);

    // ---- groups
    struct Group {
        std::vector<Node *> nodes;
        uint64_t sorted_at = 0; // value of `moves` when the group was sorted; 0: not sorted
    };
    std::unordered_map<godot::StringName, Group, godot::internal::NameHash> groups;
    uint64_t moves = 1;

    void join_group(Node *node, const godot::StringName &group);
    void leave_group(Node *node, const godot::StringName &group);
    const std::vector<Node *> &group_in_order(const godot::StringName &group);

    // ---- time
    std::vector<godot::Ref<godot::SceneTreeTimer>> timers;
    std::vector<godot::Ref<godot::Tween>> tweens;
    double delta = 0;      // of this frame, in the game's time
    double real_delta = 0; // the same in real time; both are capped after a hang

    double measured_seconds = 0; // time over which the frames per second are counted
    int measured_frames = 0;

    // ---- the end of nodes
    static void mark_for_free(uint64_t id);
    static void free_marked(); // in the order of marking, including nodes marked meanwhile

private:
    uint32_t new_cell(Node *node);
    void sort_in();
    void take_out(Node *node, bool with_subtree);
    bool before(uint32_t a, uint32_t b) const;
};

} // namespace engine
