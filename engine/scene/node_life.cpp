// A node's time in the tree: entry, processing, exit and end.

#include <godot_cpp/classes/node.hpp>

#include "engine/core/class_tables.h"
#include "engine/core/monitors.h"
#include "engine/core/names.h"
#include "engine/scene/node_rare.h"
#include "engine/scene/tree_state.h"

#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>

namespace godot {

// ---- entry and exit

void Node::enter_tree(SceneTree *new_tree) {
    tree = new_tree;
    viewport = is_viewport ? static_cast<Viewport *>(this) : parent->viewport;
    depth = parent ? uint16_t(parent->depth + 1) : 0;
    effective_mode = process_mode != PROCESS_MODE_INHERIT ? process_mode
                     : parent                             ? parent->effective_mode
                                                          : PROCESS_MODE_PAUSABLE;
    engine::monitors().node_count++;
    if (rare)
        for (const Rare::Membership &membership : rare->groups) tree->state->join_group(this, membership.group);
    if (_get_overrides() & (internal::OVERRIDES_INPUT | internal::OVERRIDES_UNHANDLED_INPUT)) {
        viewport->input_nodes.push_back(this);
        listens = true;
    }
    update_processing();

    notification(NOTIFICATION_ENTER_TREE);
    if (!tree) return; // a handler has removed the node again
    _enter_tree();
    if (!tree) return;
    if (tree->has_connections(ENGINE_NAME("node_added"))) {
        tree->emit_signal(ENGINE_NAME("node_added"), this);
        if (!tree) return;
    }
    if (children.empty()) return;
    setting_up = true;
    walks++;
    for (size_t i = 0; i < children.size(); i++)
        if (Node *child = children[i]; child && !child->tree) child->enter_tree(new_tree);
    walks--;
    setting_up = false;
}

void Node::get_ready() {
    if (!children.empty()) {
        setting_up = true;
        walks++;
        for (size_t i = 0; i < children.size(); i++)
            if (Node *child = children[i]; child && child->tree) child->get_ready();
        walks--;
        setting_up = false;
    }
    if (was_ready || !tree) return;
    was_ready = true;
    if (_get_overrides() & internal::OVERRIDES_PROCESS) set_process(true);
    notification(NOTIFICATION_READY);
    _ready();
}

void Node::exit_tree() {
    if (exiting) return; // called again by one of the node's own handlers
    exiting = true;
    walks++;
    setting_up = true;
    for (size_t i = children.size(); i-- > 0;)
        if (Node *child = i < children.size() ? children[i] : nullptr; child && child->tree) child->exit_tree();
    setting_up = false;
    const size_t count = children.size();

    _exit_tree();
    notification(NOTIFICATION_EXIT_TREE, true);

    for (size_t i = children.size(); i-- > count;) // children added by these handlers
        if (Node *child = i < children.size() ? children[i] : nullptr; child && child->tree) child->exit_tree();
    walks--;
    leave_lists();
    exiting = false;
}

void Node::leave_lists() {
    engine::monitors().node_count--;
    tree->state->drop_node(this);
    if (rare)
        for (const Rare::Membership &membership : rare->groups) tree->state->leave_group(this, membership.group);
    if (listens) std::erase(viewport->input_nodes, this);
    listens = false;
    tree = nullptr;
    viewport = nullptr;
}

Window *Node::get_window() const {
    for (const Node *node = viewport; node; node = node->parent ? node->parent->viewport : nullptr)
        if (Window *window = cast_to<Window>(const_cast<Node *>(node))) return window;
    return nullptr;
}

void Node::propagate_notification(int what) {
    // Handlers may add, remove and free any node.
    const uint64_t id = get_instance_id();
    notification(what);
    if (!ObjectDB::get_instance(id) || children.empty()) return;
    std::vector<uint64_t> below;
    below.reserve(children.size());
    for (Node *child : children)
        if (child) below.push_back(child->get_instance_id());
    for (uint64_t child : below)
        if (Object *node = ObjectDB::get_instance(child)) static_cast<Node *>(node)->propagate_notification(what);
}

// ---- end

void Node::queue_free() {
    if (queued) return;
    queued = true;
    engine::TreeState::mark_for_free(get_instance_id());
}

void Node::_free() {
    if (exiting) { // freed by its own exit handler
        engine::TreeState::mark_for_free(get_instance_id());
        return;
    }
    if (parent)
        parent->remove_child(this);
    else if (tree)
        exit_tree();
    // The whole subtree has left the tree. Now it is destroyed, last child first.
    while (!children.empty()) {
        Node *child = children.back();
        children.pop_back();
        if (!child) continue;
        child->parent = nullptr;
        child->slot = -1;
        memdelete(child);
    }
    gaps = 0;
    front_count = back_count = 0;
    Object::_free();
}

Node *Node::copy_alone(int flags) const {
    Node *copy = cast_to<Node>(ClassDB::instantiate(get_class_info()->name));
    ERR_FAIL_COND_V_MSG(!copy, nullptr,
                        String("\"") + get_name() + "\" can't be duplicated: there is no making a " + get_class() +
                            ".");
    for (const PropertyEntry &property : internal::flat_tables(get_class_info()).property_list)
        if (property.info.usage & PROPERTY_USAGE_STORAGE && property.set)
            copy->set(property.info.name, get(property.info.name));
    copy->_copy_state(this);
    copy->_copy_meta_from(this);
    if (!name_due) copy->name = name;
    if (flags & DUPLICATE_SIGNALS) copy->_copy_connections_from(this);
    if (flags & DUPLICATE_GROUPS && rare)
        for (const Rare::Membership &membership : rare->groups)
            copy->add_to_group(membership.group, membership.persistent);
    return copy;
}

Node *Node::duplicate(int flags) const {
    Node *copy = copy_alone(flags);
    if (!copy) return nullptr;
    for (const Node *child : children) {
        if (!child || child->internal_mode) continue;
        if (Node *below = child->duplicate(flags)) copy->add_child(below);
    }
    return copy;
}

// ---- processing

void Node::update_processing() {
    if (tree) tree->state->switch_node(this, processing || processing_internal);
}

void Node::set_process(bool on) {
    if (processing == on) return;
    processing = on;
    update_processing();
}

void Node::set_process_internal(bool on) {
    if (processing_internal == on) return;
    processing_internal = on;
    update_processing();
}

void Node::set_process_priority(int priority) {
    if (process_priority == priority) return;
    // The node keeps its old place in the process list until the next pass sorts it in again.
    process_priority = priority;
    if (tree && process_slot >= 0) tree->state->moved.push_back({get_instance_id(), false});
}

double Node::get_process_delta_time() const { return tree ? tree->state->delta : 0; }

void Node::set_process_mode(ProcessMode mode) {
    if (process_mode == mode) return;
    process_mode = mode;
    if (!tree) return;
    spread_mode(mode != PROCESS_MODE_INHERIT ? mode : parent ? parent->effective_mode : PROCESS_MODE_PAUSABLE);
}

void Node::spread_mode(ProcessMode mode) {
    if (effective_mode == mode) return;
    effective_mode = mode;
    for (Node *child : children)
        if (child && child->process_mode == PROCESS_MODE_INHERIT) child->spread_mode(mode);
}

bool Node::can_process() const {
    if (!tree) return false;
    switch (effective_mode) {
    case PROCESS_MODE_DISABLED: return false;
    case PROCESS_MODE_ALWAYS: return true;
    case PROCESS_MODE_WHEN_PAUSED: return tree->paused;
    default: return !tree->paused;
    }
}

} // namespace godot
