#include <godot_cpp/classes/node.hpp>

#include "engine/core/class_tables.h"
#include "engine/core/monitors.h"
#include "engine/core/names.h"
#include "engine/scene/tree_state.h"

#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/translation_server.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>
#include <unordered_map>

namespace godot {

using NameIndex = std::unordered_map<StringName, Node *>;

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

namespace {

constexpr size_t FEW_CHILDREN = 12; // up to here looking at each one beats any index

StringName next_name(const StringName &core) {
    static int64_t number = 0; // never used twice
    return String("@") + core + "@" + String::num_int64(++number);
}

// "Needle" of "@Needle@7".
StringName name_core(const StringName &name) {
    if (!name.begins_with("@")) return name;
    return name.text().get_slice("@", 1);
}

String clean_name(const String &name) {
    String result = name;
    for (int64_t i = 0; i < name.length(); i++) {
        char32_t c = name[i];
        if (c == '.' || c == ':' || c == '@' || c == '/' || c == '"' || c == '%') result.set(i, '_');
    }
    return result;
}

} // namespace

void Node::_bind_methods() {
    ClassDB::bind_method(D_METHOD("add_child", "node", "force_readable_name", "internal"), &Node::add_child,
                         DEFVAL(false), DEFVAL(0));
    ClassDB::bind_method(D_METHOD("remove_child", "node"), &Node::remove_child);
    ClassDB::bind_method(D_METHOD("move_child", "child_node", "to_index"), &Node::move_child);
    ClassDB::bind_method(D_METHOD("reparent", "new_parent", "keep_global_transform"), &Node::reparent, DEFVAL(true));
    ClassDB::bind_method(D_METHOD("get_parent"), &Node::get_parent);
    ClassDB::bind_method(D_METHOD("get_index", "include_internal"), &Node::get_index, DEFVAL(false));
    ClassDB::bind_method(D_METHOD("get_child_count", "include_internal"), &Node::get_child_count, DEFVAL(false));
    ClassDB::bind_method(D_METHOD("get_child", "idx", "include_internal"), &Node::get_child, DEFVAL(false));
    ClassDB::bind_method(D_METHOD("get_node_or_null", "path"), &Node::get_node_or_null);
    ClassDB::bind_method(D_METHOD("get_path"), &Node::get_path);
    ClassDB::bind_method(D_METHOD("is_inside_tree"), &Node::is_inside_tree);
    ClassDB::bind_method(D_METHOD("add_to_group", "group", "persistent"), &Node::add_to_group, DEFVAL(false));
    ClassDB::bind_method(D_METHOD("remove_from_group", "group"), &Node::remove_from_group);
    ClassDB::bind_method(D_METHOD("is_in_group", "group"), &Node::is_in_group);
    ClassDB::bind_method(D_METHOD("propagate_notification", "what"), &Node::propagate_notification);
    ClassDB::bind_method(D_METHOD("queue_free"), &Node::queue_free);
    ClassDB::bind_method(D_METHOD("is_queued_for_deletion"), &Node::is_queued_for_deletion);
    ClassDB::bind_method(D_METHOD("set_process", "enable"), &Node::set_process);
    ClassDB::bind_method(D_METHOD("is_processing"), &Node::is_processing);
    ClassDB::bind_method(D_METHOD("set_physics_process", "enable"), &Node::set_physics_process);
    ClassDB::bind_method(D_METHOD("is_physics_processing"), &Node::is_physics_processing);
    ClassDB::bind_method(D_METHOD("can_process"), &Node::can_process);
    internal::bind_property("name", &Node::set_name, "set_name", &Node::get_name, "get_name", PROPERTY_USAGE_NONE);
    BIND_PROPERTY(Node, process_mode);
    BIND_PROPERTY(Node, process_priority);
    BIND_PROPERTY(Node, auto_translate_mode);
}

Node::Node() = default;

Node::~Node() {
    // memdelete() has done all this; a plain delete hasn't.
    if (tree) leave_lists();
    if (parent) parent->unlist_child(this);
    while (!children.empty()) {
        Node *child = children.back();
        children.pop_back();
        if (!child) continue;
        child->parent = nullptr;
        memdelete(child);
    }
    delete rare;
}

Node::Rare &Node::more() {
    if (!rare) rare = new Rare;
    return *rare;
}

// ---- children

void Node::tidy() const {
    if (!gaps || walks) return;
    size_t kept = 0;
    for (Node *child : children) {
        if (!child) continue;
        child->slot = int32_t(kept);
        children[kept++] = child;
    }
    children.resize(kept);
    gaps = 0;
}

void Node::list_child(Node *child, InternalMode internal) {
    child->internal_mode = internal;
    size_t at = children.size();
    if (internal == INTERNAL_MODE_FRONT) {
        at = 0;
        while (at < children.size() && children[at] && children[at]->internal_mode == INTERNAL_MODE_FRONT) at++;
        front_count++;
    } else if (internal == INTERNAL_MODE_BACK) {
        back_count++;
    } else if (back_count) {
        while (at > 0 && (!children[at - 1] || children[at - 1]->internal_mode == INTERNAL_MODE_BACK)) at--;
    }
    if (at == children.size()) {
        if (children.capacity() == 0) children.reserve(4);
        child->slot = int32_t(at);
        children.push_back(child);
        return;
    }
    children.insert(children.begin() + int64_t(at), child);
    for (size_t i = at; i < children.size(); i++)
        if (children[i]) children[i]->slot = int32_t(i);
}

void Node::unlist_child(Node *child) {
    forget_name(child);
    if (child->internal_mode == INTERNAL_MODE_FRONT) front_count--;
    if (child->internal_mode == INTERNAL_MODE_BACK) back_count--;
    children[size_t(child->slot)] = nullptr;
    child->slot = -1;
    gaps++;
    while (!children.empty() && !children.back()) {
        children.pop_back();
        gaps--;
    }
    if (gaps > 32 && size_t(gaps) > children.size() / 2) tidy();
}

void Node::add_child(Node *node, bool force_readable_name, InternalMode internal) {
    ERR_FAIL_NULL(node);
    ERR_FAIL_COND_MSG(node == this, String("Can't add child \"") + get_name() + "\" to itself.");
    ERR_FAIL_COND_MSG(node->parent, String("Can't add child \"") + node->get_name() + "\" to \"" + get_name() +
                                        "\": it already has the parent \"" + node->parent->get_name() + "\".");
    ERR_FAIL_COND_MSG(setting_up, String("\"") + get_name() + "\" is busy setting up its children, \"" +
                                      node->get_name() + "\" can't join them now. Use a deferred call.");
    ERR_FAIL_COND_MSG(!node->children.empty() && node->is_ancestor_of(this),
                      String("Can't add \"") + node->get_name() + "\" below itself.");
    node->parent = this;
    list_child(node, internal);
    name_among_siblings(node, force_readable_name);
    node->_on_parent_changed();
    _on_children_changed();
    if (!tree) return;
    node->enter_tree(tree);
    // While a branch enters, those above get ready later and take the new one along.
    if (was_ready && node->tree) node->get_ready();
}

void Node::remove_child(Node *node) {
    ERR_FAIL_NULL(node);
    ERR_FAIL_COND_MSG(node->parent != this, String("Can't remove \"") + node->get_name() + "\" from \"" + get_name() +
                                                "\": it isn't its child.");
    if (node->tree) node->exit_tree();
    if (node->parent != this) return; // its exit handler removed it
    unlist_child(node);
    node->parent = nullptr;
    node->_on_parent_changed();
    _on_children_changed();
}

void Node::move_child(Node *child, int to_index) {
    ERR_FAIL_NULL(child);
    ERR_FAIL_COND_MSG(child->parent != this || child->internal_mode,
                      String("\"") + child->get_name() + "\" is no listed child of \"" + get_name() + "\".");
    ERR_FAIL_COND_MSG(setting_up, String("\"") + get_name() +
                                      "\" is busy setting up its children, none can move now. Use a deferred call.");
    tidy();
    int64_t count = get_child_count(), to = to_index < 0 ? to_index + count : to_index;
    ERR_FAIL_INDEX(to, count);
    if (to == child->get_index()) return;
    children.erase(children.begin() + child->slot);
    size_t at = 0; // behind the internal ones in front and `to` others
    if (!gaps) {
        at = size_t(front_count + to);
    } else {
        for (int64_t passed = 0; at < children.size(); at++) {
            Node *other = children[at];
            if (!other || other->internal_mode == INTERNAL_MODE_FRONT) continue;
            if (passed++ == to || other->internal_mode == INTERNAL_MODE_BACK) break;
        }
    }
    children.insert(children.begin() + int64_t(at), child);
    for (size_t i = 0; i < children.size(); i++)
        if (children[i]) children[i]->slot = int32_t(i);
    if (tree) {
        tree->state->moved.push_back({child->get_instance_id(), true});
        tree->state->moves++;
        viewport->layers_unsorted = true;
    }
    _on_children_changed();
}

void Node::reparent(Node *new_parent, bool /* keep_global_transform */) {
    ERR_FAIL_NULL(new_parent);
    if (new_parent == parent) return;
    ERR_FAIL_COND_MSG(new_parent == this || is_ancestor_of(new_parent),
                      String("Can't move \"") + get_name() + "\" below itself.");
    if (parent) parent->remove_child(this);
    new_parent->add_child(this);
}

void Node::replace_by(Node *node, bool keep_groups) {
    ERR_FAIL_NULL(node);
    ERR_FAIL_COND_MSG(node->parent, String("\"") + node->get_name() + "\" already has a parent.");
    if (keep_groups && rare)
        for (const Rare::Membership &membership : rare->groups)
            node->add_to_group(membership.group, membership.persistent);
    if (Node *above = parent) {
        int64_t index = get_index();
        StringName old_name = get_name();
        above->remove_child(this);
        if (node->name.is_empty()) node->name = old_name;
        above->add_child(node);
        above->move_child(node, int(index));
    }
    while (get_child_count() > 0) {
        Node *child = get_child(0);
        remove_child(child);
        node->add_child(child);
    }
}

int64_t Node::get_index(bool include_internal) const {
    if (!parent) return -1;
    parent->tidy();
    if (!parent->gaps) return slot - (include_internal ? 0 : parent->front_count);
    int64_t index = 0;
    for (int32_t i = 0; i < slot; i++) {
        const Node *other = parent->children[size_t(i)];
        if (other && (include_internal || other->internal_mode == INTERNAL_MODE_DISABLED)) index++;
    }
    return index;
}

Node *Node::get_child(int64_t index, bool include_internal) const {
    int64_t count = get_child_count(include_internal);
    if (index < 0) index += count;
    ERR_FAIL_INDEX_V(index, count, nullptr);
    tidy();
    if (!gaps) return children[size_t(index + (include_internal ? 0 : front_count))];
    for (Node *child : children)
        if (child && (include_internal || child->internal_mode == INTERNAL_MODE_DISABLED) && index-- == 0) return child;
    return nullptr;
}

TypedArray<Node> Node::get_children(bool include_internal) const {
    TypedArray<Node> list;
    for (Node *child : children)
        if (child && (include_internal || child->internal_mode == INTERNAL_MODE_DISABLED)) list.push_back(child);
    return list;
}

bool Node::is_ancestor_of(const Node *node) const {
    for (const Node *above = node ? node->parent : nullptr; above; above = above->parent)
        if (above == this) return true;
    return false;
}

bool Node::_comes_before(const Node *other) const {
    const Node *a = this, *b = other;
    if (a->parent == b->parent) return a->slot < b->slot;
    auto depth_of = [](const Node *node) {
        if (node->tree) return int(node->depth);
        int count = 0;
        while ((node = node->parent)) count++;
        return count;
    };
    const int depth_a = depth_of(a), depth_b = depth_of(b);
    for (int i = depth_a; i > depth_b; i--) a = a->parent;
    for (int i = depth_b; i > depth_a; i--) b = b->parent;
    if (a == b) return depth_a < depth_b; // a parent before its children
    while (a->parent != b->parent) {
        a = a->parent;
        b = b->parent;
    }
    return a->slot < b->slot;
}

// ---- names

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

// Names are unique among siblings: the later one gives way.
void Node::name_among_siblings(Node *child, bool readable) {
    if (child->name.is_empty()) {
        child->name_due = true;
        return;
    }
    if (child->name_due) return;
    // The child itself stands in the list of few, but not yet in the index.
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
    const String &text = path.text();
    if (text.is_empty()) return nullptr;
    Node *node = const_cast<Node *>(this);
    if (!text.contains("/") && !text.begins_with(".")) return node->find_child_by_name(text);
    std::vector<StringName> names = path.names();
    size_t i = 0;
    if (path.is_absolute()) {
        if (!tree) return nullptr;
        node = tree->get_root();
        while (i < names.size() && names[i].is_empty()) i++;
        if (i < names.size() && names[i++] != node->get_name()) return nullptr;
    }
    for (; node && i < names.size(); i++) {
        if (names[i].is_empty() || names[i] == ".") continue;
        node = names[i] == ".." ? node->parent : node->find_child_by_name(names[i]);
    }
    return node;
}

Node *Node::get_node_internal(const NodePath &path) const {
    Node *node = get_node_or_null(path);
    ERR_FAIL_COND_V_MSG(!node, nullptr,
                        String("Node not found: \"") + path.text() + "\" (from \"" + get_path().text() + "\").");
    return node;
}

NodePath Node::get_path() const {
    String path;
    for (const Node *node = this; node; node = node->parent) path = String("/") + node->get_name() + path;
    return path;
}

void Node::find_into(TypedArray<Node> &found, const String &pattern, const StringName &type, bool recursive,
                     bool owned) const {
    // A name that nobody has asked for begins with "@"; it needn't be made for a pattern that begins otherwise.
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

TypedArray<StringName> Node::get_groups() const {
    TypedArray<StringName> list;
    if (rare)
        for (const Rare::Membership &membership : rare->groups) list.push_back(membership.group);
    return list;
}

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
    if (!tree) return; // a handler took it out again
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
    if (exiting) return; // asked again by one of its own handlers
    exiting = true;
    walks++;
    setting_up = true;
    for (size_t i = children.size(); i-- > 0;)
        if (Node *child = i < children.size() ? children[i] : nullptr; child && child->tree) child->exit_tree();
    setting_up = false;
    const size_t count = children.size();

    _exit_tree();
    notification(NOTIFICATION_EXIT_TREE, true);

    for (size_t i = children.size(); i-- > count;) // added by these handlers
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
    // Handlers may add, remove and free at will.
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
    if (exiting) { // by its own exit handler
        engine::TreeState::mark_for_free(get_instance_id());
        return;
    }
    if (parent)
        parent->remove_child(this);
    else if (tree)
        exit_tree();
    // The whole subtree has left. Now it is destroyed, last child first.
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
    // The list stays in order until the next pass sorts the node in again.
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

// ---- other

Ref<Tween> Node::create_tween() {
    auto *main_tree = tree ? tree : cast_to<SceneTree>(engine::monitors().main_loop);
    ERR_FAIL_COND_V_MSG(!main_tree, Ref<Tween>(memnew(Tween)), "A tween needs a running scene tree.");
    Ref<Tween> tween = main_tree->create_tween();
    tween->bind_node(this);
    return tween;
}

void Node::set_auto_translate_mode(AutoTranslateMode mode) {
    if (auto_translate_mode == mode) return;
    auto_translate_mode = mode;
    propagate_notification(NOTIFICATION_TRANSLATION_CHANGED);
}

bool Node::can_auto_translate() const {
    for (const Node *node = this; node; node = node->parent)
        if (node->auto_translate_mode != AUTO_TRANSLATE_MODE_INHERIT)
            return node->auto_translate_mode == AUTO_TRANSLATE_MODE_ALWAYS;
    return true;
}

String Node::atr(const String &message, const StringName &context) const {
    if (message.is_empty() || !TranslationServer::get_singleton()->has_translations() || !can_auto_translate())
        return message;
    return TranslationServer::get_singleton()->translate(message, context);
}

void Node::rpc_config(const StringName &method, const Variant &config) { more().remote_calls[method] = config; }

Variant Node::_get_rpc_config(const StringName &method) const {
    return rare ? rare->remote_calls.get(method) : Variant();
}

} // namespace godot
