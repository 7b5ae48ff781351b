/*
 * Checks when the arrays grow and shrink, and that removing an element keeps the others in order.
 */
#include "engine/core/arrays.h"
#include "engine/core/text.h"

#include <gtest/gtest.h>

TEST(Arrays, StackGivesRoomBackInWideSteps) {
    TArrayInc<int, 64, 2> stack;
    for (int i = 0; i < 200; ++i)
        stack.Add(i);
    EXPECT_EQ(stack.Capacity(), 256u);
    // With 128 elements left the room stays at 256, and only the next removal, down to 127, halves
    // it.
    while (stack.Count() > 128)
        stack.RemoveLast();
    EXPECT_EQ(stack.Capacity(), 256u);
    EXPECT_EQ(stack.RemoveAt(0), 0);
    EXPECT_EQ(stack.Capacity(), 128u);
    EXPECT_EQ(stack[0], 1);
    EXPECT_EQ(stack.Last(), 127);
}

TEST(Arrays, ListKeepsOrder) {
    TArray<N5String> list;
    for (const char* name : {"a", "b", "c"})
        list.Add(name);
    EXPECT_EQ(list.RemoveAt(1), "b");
    // Add returns the index of the new element.
    EXPECT_EQ(list.Add("d"), 2u);
    EXPECT_EQ(list.IndexOf("c"), 1);
    EXPECT_EQ(list.IndexOf("b"), -1);
}
