/*
 * Checks the calculations behind marks, captions, arrows and part selection with plain numbers;
 * nothing is drawn. Places are fractions of the screen, from 0 to 1, with the top left corner at
 * 0, while directions to the border are offsets from the middle. Squares and arrows are added one
 * by one to a vector that merges or appends them, so the order of the calls decides what a later
 * one meets. The selected point is shared world state and is cleared by the test that sets it.
 */
#include "hudmenus/arrow_ring.h"
#include "hudmenus/captions.h"
#include "hudmenus/hud_modes.h"
#include "objects/multitarget_object.h"
#include "player/aimed_part.h"
#include "player/marks.h"
#include "world/selection.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <vector>

TEST(Marks, SayHowFarAwayThingsAre) {
    UnitTexts units;
    units.metres = "m";
    units.kilometres = "km";
    // Digits are cut off, not rounded: 9999 m gives 9.9 km. Very far distances are stretched: 550
    // km is shown 5.5 times as far, as 3025 km, and 2000 km ten times as far, as 20000 km.
    const std::pair<float, const char*> texts[] = {{999.5f, "999 m"},    {1234, "1.2 km"},
                                                   {9999, "9.9 km"},     {12345, "12 km"},
                                                   {550000, "3025 km"}, // far is farther
                                                   {2000000, "20000 km"}};
    for (const auto& [metres, text] : texts)
        EXPECT_EQ(FormatDistance(metres, units), text);
    EXPECT_EQ(FormatHeight(9999, units), "9999 m") << "to land by";
    EXPECT_EQ(FormatHeight(12345, units), "12 km");
    EXPECT_EQ(HudAlphaForDistance(3000), 255);
    // 191 is the middle between 255 and 127, so a mark fades gradually instead of in one step.
    EXPECT_EQ(HudAlphaForDistance(26500), 191);
    EXPECT_EQ(HudAlphaForDistance(60000), 127);
}

TEST(Marks, BecomeOneWhenTheyLieTogether) {
    const auto square = [](float x, float distance) {
        Square made;
        made.x = x;
        made.y = 0.5f;
        made.width = made.height = 0.1f;
        made.distanceSum = distance;
        made.side = 1;
        return made;
    };
    std::vector<Square> squares;
    AddSquare(squares, square(0.50f, 1000));
    AddSquare(squares, square(0.54f, 1050));
    ASSERT_EQ(squares.size(), 1u);
    EXPECT_EQ(squares[0].count, 2);
    // The merged square spans both: 0.04 between them plus a width of 0.1 gives 0.14. GetDistance
    // divides the sum by the count, 2050 / 2 = 1025.
    EXPECT_FLOAT_EQ(squares[0].width, 0.14f);
    EXPECT_FLOAT_EQ(squares[0].GetDistance(), 1025);

    // Three squares stand after these two calls: the pair, the farther one and the one beside
    // them. A distance of 1050 joined 1000, but 1200 does not join the pair's 1025.
    AddSquare(squares, square(0.51f, 1200)); // farther
    AddSquare(squares, square(0.70f, 1000)); // beside them
    // Each of the three lies within reach of the pair and differs from it in one respect only: its
    // side, its mission mark or its sort. That makes 3 + 3 = 6 squares.
    Square enemy = square(0.51f, 1000), selected = enemy, part = enemy;
    enemy.side = 2;
    selected.side = part.side = 1;
    selected.marked = true;
    part.sort = Mark::ChosenPart;
    for (const Square& other : {enemy, selected, part})
        AddSquare(squares, other);
    EXPECT_EQ(squares.size(), 6u);
    AddSquare(squares, selected); // marked by a mission, as the first one
    EXPECT_EQ(squares.size(), 6u);
    selected.selected = true;
    AddSquare(squares, selected);
    EXPECT_EQ(squares.size(), 7u) << "the player's own target stands alone";
}

// A race's next gate, or a place that a mission shows.
TEST(Captions, NameThePointThatIsSelected) {
    // The square below carries no name of its own, so the caption has to come from the current
    // selection.
    SelectWorldPoint({}, 300, "Finish", 1);
    std::vector<Square> squares(1);
    squares[0].selected = true;
    EXPECT_EQ(GetCaption(squares, 0, Names, {}), "Finish");
    SelectWorldObject(nullptr);
}

TEST(Captions, NameOnlyTheFirstOfThoseAtTheSameSpot) {
    UnitTexts units;
    units.metres = "m";
    // The order matters, as a mark is compared with those before it. The second lies 0.01 from the
    // first and stays silent; the third has the same place but five times the width, and the
    // fourth is a whole width away. The last keeps its caption because it is selected, though it
    // lies exactly on the fourth.
    const struct {
        float x, width;
        bool selected;
        const char* caption;
    } marks[] = {{0.5f, 0.06f, true, "900 m"},
                 {0.51f, 0.06f, false, ""},
                 {0.5f, 0.3f, false, "900 m"}, // a station behind it
                 {0.56f, 0.06f, false, "900 m"},
                 {0.56f, 0.06f, true, "900 m"}};
    std::vector<Square> squares;
    for (const auto& mark : marks) {
        Square& square = squares.emplace_back();
        square.x = mark.x;
        square.width = square.height = mark.width;
        square.distanceSum = 900;
        square.selected = mark.selected;
    }
    for (std::size_t i = 0; i < squares.size(); ++i)
        EXPECT_EQ(GetCaption(squares, i, Distances, units), marks[i].caption) << i;
}

TEST(Captions, StandBelowEachOther) {
    const std::vector<CaptionPlace> others{{0.5f, 0.6f, 0.1f, 0.05f}, {0.45f, 0.55f, 0.1f, 0.05f}};
    // One push is not enough here: the caption at 0.56 meets the second place, which ends at 0.6,
    // and there it meets the first, which ends at 0.65. Going through the list just once in its
    // given order would miss that.
    EXPECT_FLOAT_EQ(FindFreeTop({0.5f, 0.56f, 0.1f, 0.05f}, others), 0.65f);
    EXPECT_FLOAT_EQ(FindFreeTop({0.5f, 0.5f, 0.1f, 0.04f}, others), 0.5f);
    EXPECT_FLOAT_EQ(FindFreeTop({0.7f, 0.56f, 0.1f, 0.05f}, others), 0.56f);
    // Below the other caption it would reach from 0.97 to 1.02, so it goes above instead: 0.92 -
    // 0.05 = 0.87.
    EXPECT_NEAR(FindFreeTop({0.5f, 0.93f, 0.1f, 0.05f}, {{0.5f, 0.92f, 0.1f, 0.05f}}), 0.87f, 0.001f)
        << "nobody reads below the screen";
}

// However far away it is: whoever has friends on both sides sees two arrows.
TEST(Arrows, BecomeOneWhenTheyPointTheSameWay) {
    // The limit lies between 10 and 12 degrees. The opposite direction is tested too, because a
    // measure such as the sine alone would take 180 degrees for 0.
    const std::pair<float, std::size_t> angles[] = {{10, 1}, {12, 2}, {180, 2}};
    for (const auto& [degrees, count] : angles) {
        const float angle = degrees * std::numbers::pi_v<float> / 180;
        Arrow first, second;
        first.way = {4000, 0, 0};
        second.way = {3000 * std::cos(angle), 3000 * std::sin(angle), 0};
        std::vector<Arrow> arrows;
        AddArrow(arrows, first);
        AddArrow(arrows, second);
        EXPECT_EQ(arrows.size(), count) << degrees;
    }
}

TEST(Arrows, StayClearOfInstruments) {
    const std::vector<CaptionPlace> others{
        {0, 0.8f, 0.13f, 0.2f}, {0.14f, 0.8f, 0.13f, 0.2f}, {0.3f, 0, 0.4f, 0.1f}};
    const struct {
        float x, y; // of the way from the middle to the border
        bool moves;
    } ways[] = {{-0.475f, 0.4f, true},
                {-0.3f, 0.475f, true},
                {0.1f, -0.475f, true},
                {0.475f, 0.4f, false},
                {-0.475f, 0, false}};
    constexpr float size = 0.05f;
    for (const auto& [x, y, moves] : ways) {
        // A reach of 1 leaves the arrow at the border, and less draws it towards the middle along
        // its own direction. For (-0.475, 0.4) the lower edge is 0.5 + 0.4 * reach + 0.025, which
        // clears the instruments' top at 0.8 only from 0.6875 downwards.
        const float reach = FindFreeReach(x, y, 1, size, size, others);
        EXPECT_EQ(reach < 1, moves) << x << ", " << y;
        EXPECT_GT(reach, 0.5f) << "it still stands at the side to which it points";
        const CaptionPlace place{0.5f + x * reach - size / 2, 0.5f + y * reach - size / 2, size, size};
        // FindFreeTop serves as the overlap check: it returns the top unchanged only if the place
        // is free.
        EXPECT_FLOAT_EQ(FindFreeTop(place, others), place.top) << x << ", " << y;
    }
}

// Whoever flies evenly round the player: his arrow is never lost, and leaps only where there is no way round.
TEST(Arrows, StandBesideWhatMayNotBeCovered) {
    const std::vector<CaptionPlace> messages{{0.25f, 0, 0.5f, 0.085f}},
        call{{0.03f, 0.02f, 0.09f, 0.12f}, {0.025f, 0.135f, 0.29f, 0.23f}},
        damage{{0.29f, 0.82f, 0.42f, 0.18f}, {0, 0.8f, 0.13f, 0.18f}, {0.84f, 0.93f, 0.15f, 0.06f}},
        cockpit{{0, 0.72f, 1, 0.28f}}, nearSight{{0.27f, 0.41f, 0.05f, 0.2f}};
    // The cockpit begins at 0.72, so the middle has to end higher there. From 0.62 to 0.72 remains
    // a strip of 0.1, just the height of the larger arrow, 0.075 * 4 / 3.
    constexpr CaptionPlace round{0.25f, 0.2f, 0.5f, 0.62f}, inCockpit{0.25f, 0.2f, 0.5f, 0.42f};
    const struct {
        const char* name;
        CaptionPlace middle;
        std::vector<const std::vector<CaptionPlace>*> covers;
        int leaps;
    } pictures[] = {{"calm", round, {&messages, &nearSight}, 0},
                    {"call", round, {&messages, &call}, 1},
                    {"damage", round, {&messages, &damage}, 1},
                    {"cockpit", inCockpit, {&messages, &cockpit, &nearSight}, 0},
                    {"all", round, {&messages, &call, &damage}, 2}};
    const auto overlap = [](const CaptionPlace& one, const CaptionPlace& other) {
        // Strict comparisons let edges touch without overlapping. A rectangle without size acts as
        // a point, which is how the arrow's centre is tested against the middle below.
        return one.left < other.left + other.width && other.left < one.left + one.width &&
               one.top < other.top + other.height && other.top < one.top + one.height;
    };
    for (const auto& [name, middle, groups, most] : pictures)
        for (const auto& [size, border] : {std::pair{0.05f, 0.475f}, {0.075f, 0.456f}}) {
            SCOPED_TRACE(name);
            std::vector<CaptionPlace> covers;
            for (const auto* group : groups)
                covers.insert(covers.end(), group->begin(), group->end());
            ArrowRing ring(size, border);
            // The ring has to know the covers and the middle before it is asked for points.
            ring.Avoid(covers, middle);
            int leaps = 0;
            ArrowRing::Point last = ring.Find(1, 0);
            // Going on to 360 closes the circle, so a leap between the last degree and the first
            // is counted as well.
            for (int degrees = 0; degrees <= 360; ++degrees) {
                const float angle = static_cast<float>(degrees) * std::numbers::pi_v<float> / 180;
                const auto [x, y] = ring.Find(std::cos(angle), std::sin(angle));
                // The arrow is made slightly smaller than it is, so that rounding does not turn
                // touching a cover into covering it.
                constexpr float touch = 0.002f;
                const float width = size - touch, height = size * 4 / 3 - touch;
                const CaptionPlace arrow{0.5f + x - width / 2, 0.5f + y - height / 2, width, height};
                for (const CaptionPlace& cover : covers)
                    EXPECT_FALSE(overlap(arrow, cover)) << degrees;
                EXPECT_FALSE(overlap({0.5f + x, 0.5f + y, 0, 0}, middle)) << degrees;
                EXPECT_TRUE(overlap(arrow, {0, 0, 1, 1}) && std::max(std::abs(x), std::abs(y)) < 0.48f);
                constexpr float leap = 0.06f; // for a degree
                // The comparison adds 0 or 1. Even in a corner of the border an even flight moves
                // the arrow by only about 0.017 in a degree, so 0.06 leaves room for detours.
                leaps += std::hypot(x - last.x, y - last.y) > leap;
                last = {x, y};
            }
            EXPECT_LE(leaps, most);
        }
}

TEST(Captions, StayOnTheScreenHoweverLargeTheObjectIs) {
    for (const float size : {0.06f, 0.6f, 1.3f})
        for (const float x : {-0.2f, 0.5f, 1.2f})
            for (const float y : {-0.2f, 0.5f, 1.2f}) {
                // A width is a fraction of the screen's width and a height one of its height; 4 /
                // 3 makes the object square on a 4:3 screen.
                const float tall = size * 4 / 3;
                const CaptionPlace place =
                    PlaceCaption({x - size / 2, y - tall / 2, size, tall}, 0.1f, 0.05f, {});
                EXPECT_TRUE(place.left >= 0 && place.left <= 0.9f && place.top >= 0 && place.top <= 0.95f)
                    << size << " at " << x << ", " << y;
            }
    // On the right the caption would begin beyond 0.96 and end beyond the screen. On the left it
    // ends 0.015 before the object: 0.9 - 0.1 - 0.015 = 0.785.
    EXPECT_FLOAT_EQ(PlaceCaption({0.9f, 0.5f, 0.06f, 0.08f}, 0.1f, 0.05f, {}).left, 0.785f) << "on its left";
}

TEST(HudModes, NameTheShipsOwnInstrumentsAlsoWithoutARadar) {
    HudModes modes;
    modes.framesOnly = true;
    EXPECT_EQ(modes.Get(Enemy), Frames);
    EXPECT_TRUE(modes.NamesInstruments());
    modes.Change(1, false);
    EXPECT_FALSE(modes.NamesInstruments()) << "the player wants to read less";
}

// A cruiser with two decks; the second one has three turrets.
TEST(Parts, AreReachedByKeys) {
    struct Cruiser : MultitargetObject {
        int GetTargetCount() const override { return 5; }
        int GetTargetGroup(int) const override { return 0; }
        int GetTargetGroupByName(std::string_view) const override { return None; }
        TargetPoint GetTargetPoint(int) const override { return {}; }
        // Parts 0 and 1 belong to no other part and are the decks; 2, 3 and 4 belong to part 1 and
        // are its turrets.
        int GetTargetSystem(int index) const override { return index < 2 ? None : 1; }
    } cruiser;
    using enum PartStep;
    int part = MultitargetObject::None;
    // Every step starts from the result of the one before. Next does nothing until Inner has
    // chosen a part, and Inner stays on deck 0, which has no turrets. Next and Previous go round
    // among parts of the same owner: 4 is followed by 2, not by a deck.
    const std::pair<PartStep, int> steps[] = {{Next, -1},    {Inner, 0}, {Inner, 0}, {Next, 1}, {Next, 0},
                                              {Previous, 1}, {Inner, 2}, {Next, 3},  {Next, 4}, {Next, 2},
                                              {Previous, 4}, {Outer, 1}, {Outer, -1}};
    for (const auto& [step, expected] : steps) {
        part = FindPart(cruiser, part, step);
        EXPECT_EQ(part, expected);
    }
}
