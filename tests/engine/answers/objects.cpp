#include "tests/engine/answers/ask.h"

#include <godot_cpp/classes/node3d.hpp>

static void ask_calls(Node *here) {
    about("Calls by name");
    Witness *bob = Witness::make("Bob", here), *ann = Witness::make("Ann", here);
    events();
    ASK_EVENTS(bob->call("take", 1));
    ASK_EVENTS(bob->call("take", 2.7));
    ASK_EVENTS(bob->call("take", "3"));
    ASK_EVENTS(bob->call("take", Variant()));
    ASK_EVENTS(bob->call("hear", 5));
    ASK_EVENTS(bob->call("hear", StringName("name")));
    ASK_EVENTS(bob->call("hear", Variant()));
    ASK(bob->call("none"));
    ASK(bob->has_method("none"));
    ASK(bob->has_method("get_name"));
    ASK(bob->get("none"));
    ASK((bob->set("none", 1), bob->get("name")));
    ASK(bob->is_class("Node"));
    ASK(Object::cast_to<Node3D>(bob) == nullptr);

    about("Notes on an object");
    ASK(bob->has_meta("note"));
    ASK(bob->get_meta("note", 5));
    ASK(bob->get_meta("note", Variant()));
    ASK((bob->set_meta("note", 1), bob->get_meta("note")));
    ASK((bob->set_meta("note", Variant()), bob->has_meta("note")));
    ASK((bob->remove_meta("note"), bob->has_meta("note")));

    about("Signals");
    const Callable take(ann, "take"), hear(ann, "hear");
    ASK(bob->connect("none", take));
    ASK(bob->connect("counted", take));
    ASK(bob->connect("counted", take));
    ASK_EVENTS(bob->emit_signal("counted", 1));
    ASK_EVENTS(bob->emit_signal("counted"));
    ASK_EVENTS(bob->emit_signal("counted", 2.7));
    ASK((bob->disconnect("counted", take), bob->is_connected("counted", take)));
    ASK_EVENTS(bob->disconnect("counted", take));
    ASK(bob->emit_signal("none"));
    bob->connect("rang", take);
    ASK_EVENTS(bob->emit_signal("rang"));
    bob->disconnect("rang", take);
    bob->connect("rang", take.bind(7));
    ASK_EVENTS(bob->emit_signal("rang"));
    bob->disconnect("rang", take.bind(7));
    ASK_EVENTS(bob->emit_signal("rang"));
    bob->connect("rang",
                 fn(ann,
                    [=] {
                        happened("once");
                        bob->emit_signal("rang");
                    }),
                 Object::CONNECT_ONE_SHOT);
    ASK_EVENTS(bob->emit_signal("rang"), bob->emit_signal("rang"));

    about("Signals whose receivers change meanwhile");
    const Callable second = fn(ann, [] { happened("second"); });
    const Callable first = fn(ann, [=] {
        happened("first");
        if (bob->is_connected("rang", second)) bob->disconnect("rang", second);
    });
    bob->connect("rang", first);
    bob->connect("rang", second);
    ASK_EVENTS(bob->emit_signal("rang"));
    ASK_EVENTS(bob->emit_signal("rang"));
    bob->disconnect("rang", first);
    bob->connect("rang", fn(ann, [=] { bob->connect("rang", second); }), Object::CONNECT_ONE_SHOT);
    ASK_EVENTS(bob->emit_signal("rang"));
    bob->disconnect("rang", second);
    Witness *guest = Witness::make("Guest");
    bob->connect("rang", fn(ann, [=] { memdelete(guest); }), Object::CONNECT_ONE_SHOT);
    bob->connect("rang", fn(guest, [] { happened("runs for nobody"); }));
    bob->connect("rang", Callable(guest, "take").bind(1));
    ASK_EVENTS(bob->emit_signal("rang"));
    ASK_EVENTS(bob->emit_signal("rang"));
    memdelete(ann);
    memdelete(bob);
    events();
}

static void ask_callables(Node *here) {
    about("Callables");
    Witness *bob = Witness::make("Bob", here);
    events();
    ASK(Callable().is_valid());
    ASK(Callable().call());
    ASK_DIFFERS("true", "the game makes its callables from functions", Callable(bob, "none").is_valid());
    ASK(Callable(bob, "none").call());
    ASK(Callable(bob, "take") == Callable(bob, "take"));
    ASK(fn(bob, [] {}) == fn(bob, [] {}));
    ASK_EVENTS(Callable(bob, "take").bind(1).call());
    ASK_EVENTS(callable_mp(bob, &Witness::take).bind(1).call());
    ASK(callable_mp(bob, &Witness::take) == callable_mp(bob, &Witness::take));
    const Callable named(bob, "take"), function = fn(bob, [] { happened("ran"); });
    memdelete(bob);
    events();
    ASK(named.is_valid());
    ASK(function.is_valid());
    ASK_EVENTS(named.call(1));
    ASK_EVENTS(function.call());
}

Questions ask_objects(Node *here) {
    ask_calls(here);
    ask_callables(here);

    about("Deferred calls");
    Witness *bob = Witness::make("Bob", here), *gone = Witness::make("Gone", here);
    bob->call_deferred("take", 1);
    callable_mp(bob, &Witness::take).call_deferred(2);
    fn(bob, [=] {
        happened("3");
        bob->call_deferred("take", 4);
    }).call_deferred();
    gone->call_deferred("take", 5);
    fn(gone, [] { happened("runs for nobody"); }).call_deferred();
    events();
    ASK_FRAMES(1, memdelete(gone));
    ASK_FRAMES(1, bob->call_deferred("none"));
    ASK_FRAMES(1, bob->call_deferred("take"));
    ASK_FRAMES(1, bob->queue_free(), bob->call_deferred("take", 6));
}
