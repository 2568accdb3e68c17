#include "engine/scene/tree_state.h"

#include "engine/core/prefetch.h"

#include <godot_cpp/classes/node3d.hpp>

#include <algorithm>

namespace engine {

using namespace godot;

// ---- the process pass

// How many bytes of a node to prefetch: most nodes are a Node3D with a few more members.
constexpr size_t USUAL_NODE_BYTES = sizeof(Node3D) + 128;

uint32_t TreeState::new_cell(Node *node) {
    uint32_t id;
    if (free_cells.empty()) {
        id = uint32_t(cells.size());
        cells.emplace_back();
    } else {
        id = free_cells.back();
        free_cells.pop_back();
    }
    cells[id] = Cell();
    cells[id].node = node;
    node->process_slot = int32_t(id);
    waiting.push_back(id);
    return id;
}

void TreeState::switch_node(Node *node, bool on) {
    if (node->process_slot < 0) {
        if (on) cells[new_cell(node)].on = true; // gets its first turn in the next pass, which sorts it into `order`
        return;
    }
    Cell &cell = cells[size_t(node->process_slot)];
    if (cell.on == on) return;
    cell.on = on;
    if (cell.listed) resting += on ? size_t(-1) : 1;
    if (!in_pass) return;
    // A node that is switched off and on again before its turn still gets that turn in this pass.
    if (on)
        cell.since = cell.until == pass ? 0 : pass;
    else
        cell.until = cell.since == pass ? 0 : pass;
}

void TreeState::drop_node(Node *node) {
    if (node->process_slot < 0) return;
    Cell &cell = cells[size_t(node->process_slot)];
    if (cell.listed) {
        gone++;
        if (!cell.on) resting--;
    }
    cell.node = nullptr;
    cell.on = false;
    node->process_slot = -1;
}

void TreeState::take_out(Node *node, bool with_subtree) {
    if (node->process_slot >= 0) {
        const Cell old = cells[size_t(node->process_slot)];
        if (old.listed) {
            drop_node(node);
            cells[new_cell(node)].on = old.on;
        }
    }
    if (!with_subtree) return;
    for (Node *child : node->children)
        if (child) take_out(child, true);
}

bool TreeState::before(uint32_t a, uint32_t b) const {
    const Node *first = cells[a].node, *second = cells[b].node;
    return first->process_priority != second->process_priority ? first->process_priority < second->process_priority
                                                               : first->_comes_before(second);
}

void TreeState::sort_in() {
    for (size_t i = 0; i < moved.size(); i++) {
        auto *node = static_cast<Node *>(ObjectDB::get_instance(moved[i].node));
        if (node && node->tree) take_out(node, moved[i].with_subtree);
    }
    moved.clear();

    const bool drop_resting = resting > 64 + (order.size() - resting) / 2;
    if (waiting.empty() && !drop_resting && gone <= 64 + order.size() / 4) return;

    size_t kept = 0;
    for (uint32_t id : order) {
        Cell &cell = cells[id];
        if (cell.node && (cell.on || !drop_resting)) {
            order[kept++] = id;
            continue;
        }
        if (cell.node) cell.node->process_slot = -1;
        cell = Cell();
        free_cells.push_back(id);
    }
    order.resize(kept);
    gone = 0;
    if (drop_resting) resting = 0;

    std::erase_if(waiting, [this](uint32_t id) {
        if (cells[id].node) return false;
        free_cells.push_back(id);
        return true;
    });
    auto comes_before = [this](uint32_t a, uint32_t b) { return before(a, b); };
    // The nodes of a new branch are mostly in order already.
    if (!std::is_sorted(waiting.begin(), waiting.end(), comes_before))
        std::sort(waiting.begin(), waiting.end(), comes_before);

    // Merges from the back, so that each old cell moves once at most.
    size_t old_count = order.size(), left = waiting.size();
    order.resize(old_count + left);
    while (left) {
        uint32_t id = waiting[left - 1];
        size_t place = size_t(std::upper_bound(order.begin(), order.begin() + int64_t(old_count), id, comes_before) -
                              order.begin());
        std::move_backward(order.begin() + int64_t(place), order.begin() + int64_t(old_count),
                           order.begin() + int64_t(old_count + left));
        old_count = place;
        order[place + --left] = id;
        cells[id].listed = true;
        if (!cells[id].on) resting++;
    }
    waiting.clear();
}

void TreeState::run_pass(double step) {
    pass++;
    sort_in();
    in_pass = true;
    for (size_t i = 0; i < order.size(); i++) {
        if (i + TURNS_AHEAD < order.size())
            if (const Cell &soon = cells[order[i + TURNS_AHEAD]]; soon.on) prefetch(soon.node, USUAL_NODE_BYTES);
        const uint32_t id = order[i];
        const Cell cell = cells[id]; // a copy: `cells` may move while other nodes join
        if (!cell.on || cell.since == pass) continue;
        Node *node = cell.node;
        if (!node->can_process()) continue;
        if (node->processing_internal) {
            node->_process_internal(step);
            if (cells[id].node != node) continue; // the node has left the tree
        }
        if (node->processing) node->_process(step);
    }
    in_pass = false;
}

// ---- groups

void TreeState::join_group(Node *node, const StringName &group) {
    Group &members = groups[group];
    members.nodes.push_back(node);
    members.sorted_at = 0;
}

void TreeState::leave_group(Node *node, const StringName &group) {
    auto found = groups.find(group);
    if (found == groups.end()) return;
    std::erase(found->second.nodes, node);
    if (found->second.nodes.empty()) groups.erase(found);
}

const std::vector<Node *> &TreeState::group_in_order(const StringName &group) {
    static const std::vector<Node *> &none = *new std::vector<Node *>;
    auto found = groups.find(group);
    if (found == groups.end()) return none;
    Group &members = found->second;
    if (members.sorted_at != moves) {
        std::sort(members.nodes.begin(), members.nodes.end(),
                  [](const Node *a, const Node *b) { return a->_comes_before(b); });
        members.sorted_at = moves;
    }
    return members.nodes;
}

// ---- the end of nodes

namespace {
std::vector<uint64_t> &marked() {
    static auto &ids = *new std::vector<uint64_t>; // never destroyed: the game's statics may mark nodes to the very end
    return ids;
}
} // namespace

void TreeState::mark_for_free(uint64_t id) { marked().push_back(id); }

void TreeState::free_marked() {
    static bool running = false;
    if (running) return;
    running = true;
    for (size_t i = 0; i < marked().size(); i++) {
        auto *node = static_cast<Node *>(ObjectDB::get_instance(marked()[i]));
        if (!node) continue; // freed with its parent
        if (node->is_being_deleted())
            node->_free(); // was deleted by its own exit handler
        else
            memdelete(node);
    }
    marked().clear();
    running = false;
}

} // namespace engine
