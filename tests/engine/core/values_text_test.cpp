#include <godot_cpp/variant/utility_functions.hpp>

#include <gtest/gtest.h>

using namespace godot;

TEST(Values, NumbersAndContainersAsText) {
    EXPECT_EQ(Variant(0.8f).stringify().utf8().str(), "0.800000011920929");
    EXPECT_EQ(Variant(Array::make("a", 5.0)).stringify().utf8().str(), "[\"a\", 5.0]");
    EXPECT_EQ(vformat("%s %d %02d %%", Vector2(2.8f, 1.4f), 2.9, 7).utf8().str(), "(2.8, 1.4) 2 07 %");
}
