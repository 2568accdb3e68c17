#pragma once

#include <godot_cpp/classes/node.hpp>

#include <memory>
#include <unordered_map>
#include <vector>

namespace godot {

using NameIndex = std::unordered_map<StringName, Node *>;

// Data that few nodes have, kept apart so that all others stay small.
struct Node::Rare {
    struct Membership {
        StringName group;
        bool persistent;
    };
    std::vector<Membership> groups;
    ObjectID owner;
    Dictionary remote_calls;
    std::unique_ptr<NameIndex> names; // of the children; made at the first search among many
};

} // namespace godot
