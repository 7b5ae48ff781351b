/*
 * Builds two outposts from parts that are put together out of lathed profiles and boxes. Small
 * functions make a pad, a hut, a mast and a dish, already moved to their place in the outpost, and
 * ListeningPost and IceWorks gather them. Each of these parts carries its detailed shapes by
 * surface and, apart from them, one much plainer shape that has to be moved along with them.
 * Profiles are pairs of a place along the axis and a radius.
 */
#include "content/make/models.h"

using namespace surfaces;

// Where people live far from everybody: on a moon, and in the snow. Z is up, and the ground is at 0; what
// stands there reaches into slopes.

namespace {

constexpr float tile = 12;
const Surface striped{"COVERING", {"stripes.txb", "plates_bumps.txb"}};

ModelPart LandingPad() {
    constexpr float radius = 32, x = 62, y = -24;
    // The side widens from 32 at the top to 40 at 26 below the ground, which fills the gap on a
    // slope. The ring in the middle rises 0.2 above the deck, so the two surfaces don't lie in one
    // plane.
    const Shape pad = Lathe({{-26, radius + 8}, {1.6f, radius}, {2, radius - 1}, {2, 0.1f}}, 24, tile),
                middle = Lathe({{2, 9}, {2.2f, 8.8f}, {2.2f, 7}, {2, 6.8f}}, 24, tile),
                lights = RoundIt(Box(0.9f, 2.2f, 0.9f, 1).Moved(radius - 1.6f, 0, 2.3f), 12);
    return {
        "pad",
        {{hull, pad.Moved(x, y, 0)}, {striped, middle.Moved(x, y, 0)}, {yellowNeon, lights.Moved(x, y, 0)}},
        {},
        Lathe({{-26, radius + 8}, {2, radius}}, 16, tile).Moved(x, y, 0),
        {}};
}

// A cabin with rounded ends along X.
ModelPart Hut(const char* name, float length, float x, float y) {
    // The axis lies 4 above the ground with a radius of 7, so the cabin sinks in by 3 and its roof
    // is at 11.
    const Shape cabin =
        Lathe({{-length / 2, 3}, {-length / 2 + 3, 7}, {length / 2 - 3, 7}, {length / 2, 3}}, 20, tile)
            .Turned('y', 90)
            .Moved(x, y, 4);
    Shape ribs, lights = Box(0.8f, 0.8f, 0.8f, 1).Moved(x, y, 11.6f);
    // Ribs belong on the straight part, which ends 3 before each end. At 0.3 of the length that
    // holds above about 17.5: a cabin of 26 has its ribs at 7.8 and is straight up to 10.
    for (const float along : {-0.3f, 0.0f, 0.3f})
        ribs.Add(Lathe({{-0.5f, 6.5f}, {-0.4f, 7.5f}, {0.4f, 7.5f}, {0.5f, 6.5f}}, 20, tile)
                     .Turned('y', 90)
                     .Moved(x + along * length, y, 4));
    // A base from 1 above the ground to 23 below it, for ground that falls away.
    ribs.Add(Box(length * 0.8f, 10, 24, tile).Moved(x, y, -11));
    // These lamps sit on the middle rib. At this height the wall is only 6.7 from the axis, and
    // they would float in front of it.
    lights.Add(Box(3, 0.5f, 0.5f, 1).Moved(x, y + 7.4f, 6)).Add(Box(3, 0.5f, 0.5f, 1).Moved(x, y - 7.4f, 6));
    return {name,
            {{inhabited, cabin}, {machinery, ribs}, {lamps, lights}},
            {},
            Box(length, 14, 26, tile).Moved(x, y, -2),
            {}};
}

ModelPart Mast(float x, float y, float height) {
    Shape mast;
    // The posts begin 20 below the ground and end at the given height, where the red light sits.
    for (const float side : {-0.9f, 0.9f})
        mast.Add(Box(0.5f, 0.5f, height + 20, tile).Moved(x + side, y, height / 2 - 10));
    // Rungs at 3, 7, 11 and so on: a mast of 22 has five.
    for (float at = 3; at < height; at += 4)
        mast.Add(Box(2.2f, 0.4f, 0.4f, tile).Moved(x, y, at));
    return {"mast",
            {{machinery, mast}, {redNeon, Box(2.6f, 1.4f, 1.4f, 1).Moved(x, y, height + 0.6f)}},
            {},
            Box(4, 4, height + 20, tile).Moved(x, y, height / 2 - 10),
            {}};
}

// Looks along Y, and up.
ModelPart Dish() {
    constexpr float height = 50, tilt = -74;
    // Turns first and moves then, so the dish tips about its own middle and not about the ground.
    // With 74 degrees from upright it looks 16 degrees above the horizon.
    const auto aim = [](const Shape& shape) { return shape.Turned('x', tilt).Moved(0, 0, height); };
    // The profile runs up the back to the rim at 43 and returns along the inside, which leaves a
    // wall of 1.6 near the middle and 0.8 at the rim.
    const Shape bowl = Lathe({{-3, 3},
                              {0, 9},
                              {4, 20},
                              {11, 32},
                              {21, 43},
                              {21.8f, 43},
                              {12.2f, 32},
                              {5.4f, 20},
                              {1.6f, 9},
                              {0.8f, 0.1f}},
                             40, tile);
    Shape feed = Lathe({{30, 0.4f}, {30.4f, 2.6f}, {34, 2.6f}, {34.6f, 0.4f}}, 14, tile);
    feed.Add(Lathe({{0, 0.7f}, {31, 0.5f}}, 8, tile))
        .Add(Lathe({{-9, 4}, {-8, 6}, {-2, 6}, {-1, 4}}, 16, tile));
    // Stays upright, as it is added after the rest has been aimed. It ends at 45, where the drum
    // behind the bowl reaches down to it.
    const Shape foot = Lathe({{-26, 17}, {0, 13}, {3, 9}, {30, 6}, {44, 5}, {45, 3}}, 20, tile);
    return {"dish",
            {{hull, aim(bowl)}, {machinery, aim(feed).Add(foot)}},
            {},
            aim(Lathe({{-3, 9}, {21, 43}}, 12, tile)).Add(Lathe({{-26, 17}, {45, 5}}, 8, tile)),
            {}};
}

} // namespace

ModelPart ListeningPost() {
    return {"ListeningPost", {}, {Dish(), Hut("hut", 30, -36, 8), Mast(-36, -14, 22), LandingPad()}, {}, {}};
}

// Ice is sawn, stacked and sent away.
ModelPart IceWorks() {
    Shape blocks, frame, saw = Lathe({{-0.5f, 0.4f}, {-0.4f, 13}, {0.4f, 13}, {0.5f, 0.4f}}, 40, tile);
    // Five in a row, two rows, then a second layer: block 13 is column 3, row 0, layer 1. The turn
    // is a fixed mix from -5 to 5 degrees. A block of 8.6 turned by 5 takes 9.3, so steps of 9.4
    // keep neighbours apart.
    for (int i = 0; i < 14; ++i)
        blocks.Add(Box(8.6f, 8.6f, 5.6f, tile, 0.4f)
                       .Turned('z', i * 37 % 11 - 5)
                       .Moved(-44 + 9.4f * static_cast<float>(i % 5),
                              34 + 9.4f * static_cast<float>(i / 5 % 2),
                              2.4f + 5.7f * static_cast<float>(i / 10)));
    // 24 teeth on the rim of the blade, added while it still lies flat, so that they are turned
    // upright with it.
    saw.Add(RoundIt(Box(2.4f, 1.4f, 1, tile).Moved(13, 0, 0), 24));
    // A post on either side of the blade, reaching from 26 below the ground to 18 above it.
    for (const float side : {-5.0f, 5.0f})
        frame.Add(Box(1.6f, 1.6f, 44, tile).Moved(14, 34 + side, -4));
    frame.Add(Box(3, 14, 3, tile, 0.5f).Moved(14, 34, 16));
    return {"IceWorks",
            {},
            {{"saw",
              {{steel, saw.Turned('x', 90).Moved(14, 34, 10)}, {striped, frame}},
              {},
              Box(26, 12, 26, tile).Moved(14, 34, 8),
              {}},
             {"ice", {{teal, blocks}}, {}, Box(48, 19, 14, tile).Moved(-25, 39, 4), {}},
             Hut("hall", 58, -16, 8),
             Hut("cabin", 26, -30, -14),
             Mast(20, 8, 34),
             LandingPad()},
            {},
            {}};
}
