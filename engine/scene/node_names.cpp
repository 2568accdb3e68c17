// How nodes are found: by name, path, owner and group.

#include "engine/core/inside.h"
#include "engine/core/names.h"
#include "engine/scene/node_rare.h"
#include "engine/scene/tree_state.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>

namespace godot {

namespace {

constexpr size_t FEW_CHILDREN = 12; // up to this many, checking each one is faster than an index

StringName next_name(const StringName &core) {
    static int64_t number = 0; // one counter for all nodes, so that no made-up name repeats
    return String("@") + core + "@" + String::num_int64(++number);
}

// Returns "Needle" for "@Needle@7".
StringName name_core(const StringName &name) {
    if (!name.begins_with("@")) return name;
    return String(name).get_slice("@", 1);
}

String clean_name(const String &name) {
    std::u32string result(engine::view(name));
    for (char32_t &c : result)
        if (c == '.' || c == ':' || c == '@' || c == '/' || c == '"' || c == '%') c = '_';
    return engine::Inside::text(result);
}

} // namespace

void Node::set_name(const String &new_name) {
    StringName wanted(clean_name(new_name));
    ERR_FAIL_COND_MSG(wanted.is_empty(), "A node's name can't be empty.");
    if (wanted == name && !name_due) return;
    if (parent) parent->forget_name(this);
    name = wanted;
    name_due = false;
    if (parent) parent->name_among_siblings(this, true);
}

StringName Node::get_name() const {
    if (name_due) {
        name = next_name(get_class_info()->name);
        name_due = false;
        if (parent) parent->index_name(const_cast<Node *>(this));
    }
    return name;
}

void Node::index_name(Node *child) const {
    if (rare && rare->names) rare->names->emplace(child->name, child);
}

void Node::forget_name(Node *child) const {
    if (!rare || !rare->names || child->name_due) return;
    auto found = rare->names->find(child->name);
    if (found != rare->names->end() && found->second == child) rare->names->erase(found);
}

Node *Node::find_child_by_name(const StringName &wanted) const {
    if (children.size() <= FEW_CHILDREN) {
        for (Node *child : children)
            if (child && !child->name_due && child->name == wanted) return child;
        return nullptr;
    }
    Rare &kept = const_cast<Node *>(this)->more();
    if (!kept.names) {
        kept.names = std::make_unique<NameIndex>();
        for (Node *child : children)
            if (child && !child->name_due) kept.names->emplace(child->name, child);
    }
    auto found = kept.names->find(wanted);
    return found == kept.names->end() ? nullptr : found->second;
}

// Names are unique among siblings: `child` is renamed if another one already has its name.
void Node::name_among_siblings(Node *child, bool readable) {
    if (child->name.is_empty()) {
        child->name_due = true;
        return;
    }
    if (child->name_due) return;
    // The search must not find the child itself, which is already in `children`.
    StringName wanted = child->name;
    child->name_due = true;
    Node *other = find_child_by_name(wanted);
    child->name_due = false;
    if (other && !readable) {
        child->name = next_name(name_core(wanted));
    } else if (other) {
        for (int64_t number = 2; other; number++) {
            StringName next = String(wanted) + String::num_int64(number);
            other = find_child_by_name(next);
            if (!other) child->name = next;
        }
    }
    index_name(child);
}

Node *Node::get_node_or_null(const NodePath &path) const {
    const String &text = engine::Inside::text(path);
    if (text.is_empty()) return nullptr;
    Node *node = const_cast<Node *>(this);
    if (!text.contains("/") && !text.begins_with(".")) return node->find_child_by_name(text);
    std::vector<StringName> names = engine::Inside::names(path);
    size_t i = 0;
    if (path.is_absolute()) {
        if (!tree) return nullptr;
        node = tree->get_root();
        while (i < names.size() && names[i].is_empty()) i++;
        if (i < names.size() && names[i++] != node->get_name()) return nullptr;
    }
    for (; node && i < names.size(); i++) {
        if (names[i].is_empty() || String(names[i]) == ".") continue;
        node = String(names[i]) == ".." ? node->parent : node->find_child_by_name(names[i]);
    }
    return node;
}

Node *Node::get_node_internal(const NodePath &path) const {
    Node *node = get_node_or_null(path);
    ERR_FAIL_COND_V_MSG(!node, nullptr,
                        String("Node not found: \"") + engine::Inside::text(path) + "\" (from \"" + String(get_path()) +
                            "\").");
    return node;
}

NodePath Node::get_path() const {
    String path;
    for (const Node *node = this; node; node = node->parent) path = String("/") + node->get_name() + path;
    return path;
}

void Node::find_into(TypedArray<Node> &found, const String &pattern, const StringName &type, bool recursive,
                     bool owned) const {
    // A node without a name gets one that begins with "@" when first asked for it. So such nodes are skipped if the
    // pattern can't match "@".
    const char32_t first = pattern.is_empty() ? 0 : pattern[0];
    const bool all = pattern == "*", may_be_unnamed = first == '*' || first == '?' || first == '@';
    for (Node *child : children) {
        if (!child || child->internal_mode) continue;
        if ((!owned || child->get_owner()) && (type.is_empty() || child->is_class(type)) &&
            (all || ((may_be_unnamed || !child->name_due) && String(child->get_name()).match(pattern))))
            found.push_back(child);
        if (recursive) child->find_into(found, pattern, type, recursive, owned);
    }
}

TypedArray<Node> Node::find_children(const String &pattern, const String &type, bool recursive, bool owned) const {
    TypedArray<Node> found;
    find_into(found, pattern, type, recursive, owned);
    return found;
}

void Node::set_owner(Node *node) { more().owner = ObjectID(node ? node->get_instance_id() : 0); }

Node *Node::get_owner() const {
    return rare && rare->owner.is_valid() ? static_cast<Node *>(ObjectDB::get_instance(rare->owner)) : nullptr;
}

void Node::add_to_group(const StringName &group, bool persistent) {
    ERR_FAIL_COND(group.is_empty());
    if (is_in_group(group)) return;
    more().groups.push_back({group, persistent});
    if (tree) tree->state->join_group(this, group);
}

void Node::remove_from_group(const StringName &group) {
    if (!is_in_group(group)) return;
    std::erase_if(rare->groups, [&](const Rare::Membership &membership) { return membership.group == group; });
    if (tree) tree->state->leave_group(this, group);
}

bool Node::is_in_group(const StringName &group) const {
    if (rare)
        for (const Rare::Membership &membership : rare->groups)
            if (membership.group == group) return true;
    return false;
}

} // namespace godot
