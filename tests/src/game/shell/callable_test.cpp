#include "src/game/callable_helpers.h"
#include "tests/src/game/models_fixture.h"

class CallableTest : public ModelsTest {};

TEST_F(CallableTest, a_handler_ends_with_its_owner) {
    Node *emitter = add("Emitter"), *owner = add("Owner");
    emitter->add_user_signal("rang");
    int rings = 0;
    const Callable handler = fn(owner, [&] { rings++; });
    emitter->connect("rang", handler);
    emitter->emit_signal("rang", 1, "two", 3.0); // takes any arguments
    EXPECT_EQ(rings, 1);
    memdelete(owner);
    EXPECT_FALSE(handler.is_valid());
    emitter->emit_signal("rang");
    EXPECT_EQ(rings, 1);
}

TEST_F(CallableTest, each_is_a_thing_of_its_own) {
    auto same_code = [] { return fn(nullptr, [] {}); };
    const Callable a = same_code(), b = same_code(), copy = a;
    EXPECT_TRUE(a.is_valid());
    EXPECT_TRUE(a == copy);
    EXPECT_FALSE(a == b);
    EXPECT_EQ(text_of(Variant(a).stringify()), "FnCallable");
    EXPECT_EQ(a.call(1, 2).get_type(), Variant::NIL);
    const Callable sum = fn_args(nullptr, [](const Variant **given, int count) -> Variant {
        return count == 2 ? Variant(int(*given[0]) + int(*given[1])) : Variant();
    });
    EXPECT_EQ(int(sum.call(2, 3)), 5);
}

TEST_F(CallableTest, objects_in_variants) {
    Node *plain = memnew(Node), *freed = memnew(Node3D);
    const Variant gone = freed;
    memdelete(freed);
    EXPECT_EQ(vcast<Node3D>(Variant(model)), model);
    for (const Variant &other : {gone, Variant(plain), Variant(int64_t(model->get_instance_id())), Variant()})
        EXPECT_EQ(vcast<Node3D>(other), nullptr);
    EXPECT_EQ(Models::build(fn_args(nullptr, [&](const Variant **, int) { return Variant(plain); })), nullptr);
    memdelete(plain);
}
