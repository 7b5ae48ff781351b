/*
 * Destroys a target and builds another at the same address, where references to the first must
 * stay lost.
 */
#include "engine/core/weak.h"

#include <gtest/gtest.h>
#include <memory>
#include <optional>

namespace {
struct Named {
    int name = 7;
};
// The weak base comes second, so a reference can't take its address for that of the whole target.
struct Target : Named, WeakTarget {};
} // namespace

TEST(Weak, DeadTargetAnswersNullEvenWhenItsPlaceIsTakenAgain) {
    std::optional<Target> place(std::in_place);
    const WeakReference<Target> first = &*place;
    const WeakReference<Target> copy = first;
    EXPECT_EQ(copy->name, 7);

    place.reset();
    place.emplace();
    const WeakReference<Target> second = &*place;
    EXPECT_EQ(first.Get(), nullptr);
    EXPECT_TRUE(copy.IsLost());
    EXPECT_EQ(second.Get(), &*place);
    EXPECT_FALSE(WeakReference<Target>().IsLost());
}
