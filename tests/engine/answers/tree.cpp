#include "tests/engine/answers/ask.h"

#include <godot_cpp/classes/scene_tree.hpp>

static std::string names(const Array &nodes) {
    String text;
    for (const Variant &node : nodes) text += String(vcast<Node>(node)->get_name()) + " ";
    return text.utf8().get_data();
}

static void ask_names(Node *here) {
    about("Names");
    Node *yard = memnew(Node), *first = memnew(Node), *second = memnew(Node);
    here->add_child(yard);
    ASK(yard->get_name().is_empty());
    for (Node *node : {first, second}) {
        node->set_name("Egg");
        yard->add_child(node);
    }
    ASK(second->get_name() == first->get_name());
    ASK((first->set_name("a/b:c.d@e%f\"g"), first->get_name()));
    ASK((first->set_name(""), first->get_name()));
    ASK(yard->get_node_or_null("none") == nullptr);
    ASK(yard->get_node_or_null("../none") == nullptr);

    about("Children");
    ASK(yard->get_child(2) == nullptr);
    ASK(yard->get_child(-1) == second);
    ASK((yard->add_child(first), yard->get_child_count()));
    ASK((here->add_child(first), first->get_parent() == yard));
    ASK((first->add_child(yard), yard->get_parent() == here));
    ASK((yard->add_child(nullptr), yard->get_child_count()));
    ASK((yard->move_child(first, -1), first->get_index()));
    ASK((yard->move_child(first, 9), first->get_index()));
    ASK((yard->remove_child(first), first->get_parent() == nullptr));
    ASK((yard->remove_child(first), yard->get_child_count()));
    ASK_RESULT(first->get_tree() == nullptr);
    ASK(first->is_inside_tree());
    ASK(first->get_index());
    ASK((first->queue_free(), first->is_queued_for_deletion()));
    ASK((yard->queue_free(), second->is_queued_for_deletion()));
    ASK(second->can_process());
}

Questions ask_tree(Node *here) {
    ask_names(here);
    co_await frames(1);

    about("A barn with two hens");
    Witness *barn = Witness::make("barn"), *red = Witness::make("red", barn), *white = Witness::make("white", barn);
    ASK_EVENTS(here->add_child(barn));
    ASK_EVENTS(here->remove_child(barn));
    ASK_EVENTS(here->add_child(barn));
    for (Witness *each : {barn, red, white}) each->tells_frames = true;
    ASK_FRAMES(1, barn->set_name("barn"));
    ASK_FRAMES(1, red->set_process_priority(5));
    ASK_FRAMES(1, red->set_process_priority(0), barn->move_child(white, 0));
    ASK_FRAMES(2, red->set_process(false));
    red->set_process(true);

    about("Groups");
    SceneTree *tree = here->get_tree();
    for (Witness *each : {red, barn, white}) each->add_to_group("alive");
    ASK(names(tree->get_nodes_in_group("alive")));
    ASK(tree->get_nodes_in_group("none").size());
    ASK((red->remove_from_group("alive"), red->is_in_group("alive")));
    ASK((barn->remove_child(white), names(tree->get_nodes_in_group("alive"))));
    ASK((barn->add_child(white), names(tree->get_nodes_in_group("alive"))));
    ASK(names(here->find_children("*", "Witness", true, false)));
    ASK(names(here->find_children("w*", "", true, false)));
    events();

    about("A paused game");
    here->set_process_mode(Node::PROCESS_MODE_ALWAYS); // the questions go on
    barn->set_process_mode(Node::PROCESS_MODE_PAUSABLE);
    red->set_process_mode(Node::PROCESS_MODE_ALWAYS);
    white->set_process_mode(Node::PROCESS_MODE_WHEN_PAUSED);
    ASK_FRAMES(1, here->get_tree()->set_pause(true));
    ASK(barn->can_process());
    ASK_FRAMES(1, here->get_tree()->set_pause(false));
    here->set_process_mode(Node::PROCESS_MODE_INHERIT);

    about("The end of a barn");
    const int64_t id = int64_t(red->get_instance_id());
    ASK_EVENTS(barn->queue_free());
    ASK(barn->get_parent() == here);
    ASK_FRAMES(1, barn->set_name("last frame"));
    ASK(UtilityFunctions::is_instance_id_valid(id));
    ASK(UtilityFunctions::is_instance_id_valid(0));
}
