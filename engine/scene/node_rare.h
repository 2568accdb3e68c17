#pragma once

#include <godot_cpp/classes/node.hpp>

#include <memory>
#include <unordered_map>
#include <vector>

namespace godot {

using NameIndex = std::unordered_map<StringName, Node *>;

// What few nodes have, kept apart so that the many stay small.
struct Node::Rare {
    struct Membership {
        StringName group;
        bool persistent;
    };
    std::vector<Membership> groups;
    ObjectID owner;
    Dictionary remote_calls;
    std::unique_ptr<NameIndex> names; // of the children; made when there are many and one is looked for
};

} // namespace godot
