#include "tests/support/drawing.h"

namespace {

TEST_F(Drawing, ClearsInTheEnginesColours) {
    DevClear(ClearTarget | ClearDepth, DevMakeColor(0x10, 0x20, 0x30, 0));
    EXPECT_EQ(Read().At(5, 5), 0x102030u);
}

} // namespace
