#pragma once

#include <godot_cpp/classes/node.hpp>

#include <memory>
#include <unordered_map>
#include <vector>

namespace godot {

using NameIndex = std::unordered_map<StringName, Node *, internal::NameHash>;

// Data that few nodes have, kept apart so that all others stay small.
struct Node::Rare {
    struct Membership {
        StringName group;
        bool persistent;
    };
    std::vector<Membership> groups;
    ObjectID owner;
    Dictionary remote_calls;
    std::unique_ptr<NameIndex> names; // the children by name; made by the first search among many children
};

} // namespace godot
