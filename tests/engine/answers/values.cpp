#include "tests/engine/answers/ask.h"

#include <godot_cpp/classes/random_number_generator.hpp>

static PackedByteArray bytes(std::initializer_list<int> values) {
    PackedByteArray result;
    for (int value : values) result.push_back(uint8_t(value));
    return result;
}

static void ask_lists() {
    about("Lists");
    Array list = Array::make(1, 2.0, "x", StringName("y"), Variant());
    ASK(list.find(1));
    ASK(list.find(1.0));
    ASK(list.has(2));
    ASK(list.has(StringName("x")));
    ASK(list.has("y"));
    ASK(list.has(Variant()));
    ASK(list.count(1));
    ASK(list.slice(1, 3));
    ASK(list.slice(-2));
    ASK(list.slice(0, -3));
    ASK(list.slice(3, 99));
    ASK(list.slice(9));
    ASK(Array().slice(0, 3));
    ASK(Array().pop_back());
    ASK(Array().pop_front());
    ASK(Array().front());
    ASK(Array().back());
    ASK(Array().pick_random());
    ASK((list.insert(-1, "before the last"), list));
    ASK((list.insert(99, "beyond"), list.size()));
    ASK((list.remove_at(1), list));
    ASK((list.remove_at(99), list.size()));
    ASK((list.erase("none"), list.size()));
    ASK((list.resize(5), list));
    list = Array::make("b", "a", "10", "9", "B", "");
    ASK((list.sort(), list));
    list = Array::make(3, 1.5, -2, 2.0, 0);
    ASK((list.sort(), list));
    list = Array::make(Array::make(2, "b"), Array::make(1, "z"), Array::make(1, "a"), Array::make(1));
    ASK((list.sort(), list));
    ASK(Array::make(1, 2) == Array::make(1, 2));
    ASK(Array::make(1) == Array::make(1.0));
    ASK((list = Array::make(1, 2), list.append_array(list), list));
    Array other = list;
    ASK((other.push_back(9), list));
    ASK((other = list.duplicate(), other.clear(), list.size()));
}

static void ask_dictionaries() {
    about("Dictionaries");
    Dictionary row;
    row["b"] = 1;
    row["a"] = 2;
    row[1] = "int";
    row[1.0] = "float";
    row["name"] = 3;
    ASK(row);
    ASK(row.has(1.0));
    ASK(row.has(StringName("name")));
    ASK(row.get("none", 5));
    ASK(row.get("none", Variant()));
    ASK(Variant(std::as_const(row)["none"]));
    ASK((Variant(row["added"]), row.size()));
    ASK(row.erase("b"));
    ASK(row.erase("b"));
    ASK((row["b"] = 4, row.keys()));
    ASK(row.find_key(2));
    ASK(row.find_key(2.0));
    ASK(row.find_key("none"));
    ASK(row.has_all(Array()));
    Dictionary more;
    more["a"] = 5;
    more["z"] = 6;
    ASK((row.merge(more), row));
    ASK((row.merge(more, true), row["a"]));
    Dictionary copy = row;
    ASK((copy["copy"] = 1, row.has("copy")));
    row["list"] = Array::make(1);
    copy = row.duplicate();
    Dictionary deep = row.duplicate(true);
    Array(row["list"]).push_back(2);
    ASK(copy["list"]);
    ASK(deep["list"]);
    Dictionary one, two;
    one["a"] = 1, one["b"] = 2;
    two["b"] = 2, two["a"] = 1;
    ASK(one == two);
    ASK((two["a"] = 1.0, one == two));
    ASK(one.hash() == two.hash());
    for (const Variant &key : one.keys()) one.erase(key), one[String(key) + "!"] = 1;
    ASK(one);
    Node *node = memnew(Node);
    Dictionary by_node;
    by_node[node] = 1;
    const Variant freed = node;
    memdelete(node);
    ASK(by_node.has(freed));
    ASK(by_node.has(Variant()));
    ASK(by_node.erase(freed));
}

static void ask_conversions() {
    about("Values of another type than expected");
    ASK(int64_t(Variant(2.9)));
    ASK(int64_t(Variant(-2.9)));
    ASK(int64_t(Variant("12")));
    ASK(int64_t(Variant("12 eggs")));
    ASK(int64_t(Variant(true)));
    ASK(int64_t(Variant()));
    ASK(int64_t(Variant(Array::make(1))));
    ASK(int(Variant(int64_t(1) << 40)));
    ASK(double(Variant("1.5")));
    ASK(double(Variant("eggs")));
    ASK(double(Variant()));
    ASK(bool(Variant("false")));
    ASK(bool(Variant("")));
    ASK(bool(Variant(0.5)));
    ASK(bool(Variant()));
    ASK(bool(Variant(Array())));
    ASK(bool(Variant(Array::make(1))));
    ASK(Variant("false").booleanize());
    ASK(Variant(Dictionary()).booleanize());
    ASK(String(Variant(5)));
    ASK(String(Variant(5.0)));
    ASK(String(Variant()));
    ASK(String(Variant(true)));
    ASK(String(Variant(Array::make(1, "a"))));
    ASK(Array(Variant()));
    ASK(Array(Variant(5)));
    ASK(Array(Variant(Dictionary())));
    ASK(Array(Variant(PackedStringArray({"a"}))));
    ASK(Dictionary(Variant()));
    ASK(Dictionary(Variant(Array())));
    ASK(Vector3(Variant()));
    ASK(Color(Variant("ef6c00")));
    ASK(PackedByteArray(Variant(Array::make(1, 300, "2"))));
    ASK(PackedByteArray(Variant("a")));
    ASK(Variant(1) == Variant(1.0));
    ASK(Variant(1) == Variant(true));
    ASK(Variant(1) == Variant("1"));
    ASK_DIFFERS("true", "the game's data hold no StringName", Variant("a") == Variant(StringName("a")));
    ASK(Variant() == Variant(0));
    ASK(Variant() == Variant(""));
    ASK(Variant(static_cast<Object *>(nullptr)) == Variant());
    ASK(Variant(static_cast<Object *>(nullptr)).get_type() == Variant::OBJECT);
    Node *node = memnew(Node);
    const Variant freed = node;
    memdelete(node);
    ASK(freed.get_type() == Variant::OBJECT);
    ASK(freed.get_validated_object() == nullptr);
    ASK(freed == Variant());
    ASK(freed.booleanize());
}

static void ask_bytes() {
    about("Bytes");
    PackedByteArray data = bytes({1, 2, 3, 4, 200});
    ASK(data.decode_u16(3));
    ASK(data.decode_s32(1));
    ASK(data.decode_s32(2));
    ASK(data.decode_float(9));
    ASK(data.slice(3));
    ASK(data.slice(-2));
    ASK(data.slice(2, 99));
    ASK(data.slice(9));
    ASK((data.encode_u8(0, 300), data));
    ASK((data.encode_s16(0, 40000), data));
    ASK((data.encode_s32(2, 7), data));
    ASK(data.hex_encode());
    ASK(bytes({'a', 0, 'b'}).get_string_from_utf8());
    ASK_RESULT(bytes({'a', 0xff, 'b', 0xc3}).get_string_from_utf8());
    ASK(bytes({0xef, 0xbb, 0xbf, 'a'}).get_string_from_utf8());
    Dictionary row;
    row["a"] = Array::make(1, 2.5, 0.1, int64_t(1) << 40, true, Variant(), Vector3(1, 2, 3), bytes({5}));
    const PackedByteArray record = UtilityFunctions::var_to_bytes(row);
    ASK(record.hex_encode());
    ASK(UtilityFunctions::bytes_to_var(record));
    ASK_RESULT(UtilityFunctions::bytes_to_var(record.slice(0, 40)));
    ASK_RESULT(UtilityFunctions::bytes_to_var(PackedByteArray()));
    ASK_RESULT(UtilityFunctions::bytes_to_var(bytes({28, 0, 0, 0, 255, 255, 255, 127})));
    ASK_RESULT(UtilityFunctions::bytes_to_var(bytes({99, 0, 0, 0, 1, 1, 1, 1})));
}

// Friends build the same scenery from the same seed, whatever engine each of them has.
static void ask_chance() {
    about("Chance");
    for (int64_t seed : {int64_t(0), int64_t(-1), int64_t(0x7fffffff)}) {
        Ref<RandomNumberGenerator> dice;
        dice.instantiate();
        dice->set_seed(seed);
        ASK(dice->randi());
        ASK(dice->randf());
        ASK(dice->randf_range(-1, 5));
        ASK(dice->randi_range(-3, 10));
        ASK(dice->randi_range(10, -3));
        ASK(dice->randf_range(2, 2));
        ASK(dice->randi_range(2, 2));
        ASK(dice->randi());
    }
}

Questions ask_values(Node *) {
    ask_lists();
    ask_dictionaries();
    ask_conversions();
    ask_bytes();
    ask_chance();
    co_return;
}
