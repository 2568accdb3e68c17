#pragma once

#include <godot_cpp/classes/node.hpp>

#include <algorithm>
#include <vector>

using namespace godot;

// Counting, for the measuring tools.

inline void tally(Dictionary counts, const String &key, int64_t n = 1) {
    counts[key] = int64_t(counts.get(key, 0)) + n;
}

// The keys with the highest counts, the highest first.
inline std::vector<std::pair<String, int64_t>> highest(const Dictionary &counts, size_t most) {
    std::vector<std::pair<String, int64_t>> rows;
    for (const Variant &key : counts.keys()) rows.emplace_back(key, counts[key]);
    std::stable_sort(rows.begin(), rows.end(), [](const auto &a, const auto &b) { return a.second > b.second; });
    rows.resize(std::min(rows.size(), most));
    return rows;
}

// All nodes of one class, from `top` downwards.
template <typename T = Node> std::vector<T *> all_below(Node *top) {
    std::vector<T *> found;
    for (std::vector<Node *> open = {top}; !open.empty();) {
        Node *node = open.back();
        open.pop_back();
        if (T *wanted = Object::cast_to<T>(node)) found.push_back(wanted);
        for (int i = 0; i < node->get_child_count(); i++) open.push_back(node->get_child(i));
    }
    return found;
}
