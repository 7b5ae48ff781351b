/*
 * Draws cockpits and the radar into pictures and judges them by the colours of their pixels. For
 * the cockpit a model of white plates in a grid is written with one plate left out at a time, and
 * the place of each plate is then looked up in the picture. FindPlate serves both the writing and
 * the looking up, so the two can't drift apart. For the radar, a picture with another ship near is
 * compared with one where it is far away.
 */
#include "content/make/model_writer.h"
#include "engine/render/scene_lights.h"
#include "objects/physics/body_frame.h"
#include "player/hologram_cabin.h"
#include "player/radar.h"
#include "tests/effects/stage.h"
#include "world/ship.h"

#include <array>
#include <set>

namespace {

// What a pilot sees whose eyes are in the middle.
class Instruments : public Stage {
protected:
    Instruments()
        : Stage(640, 480) {
        view = {};
    }
    void SetUp() override {
        Stage::SetUp();
        ship->SetPosition({0, 7'000'000, 0}); // the ground is below
    }

    // The drawing has to happen between the beginning and the end of the picture. The ambient
    // light is full, so that white plates come out bright without any lamp.
    Picture Photograph(const std::function<void()>& draw) {
        BeginPicture(0, 0);
        SetAmbientColor(1, 1, 1, 1);
        draw();
        return EndPicture();
    }
};

// ---- Cockpits of white plates, each of which is named like an instrument

constexpr const char* plates[] = {
    "hull",    "Panel",      "Kolt",         "Plane07",    "Plane05", "Plane08",  "P",
    "P01",     "Geo",        "Plane30",      "Plane16",    "Plane28", "Plane12",  "Plane15",
    "Plane19", "Plane22",    "Radar02",      "Plane27",    "Plane23", "Klavishi", "connection",
    "geopan",  "loadpan",    "par",          "sh",         "ovl",     "ovr",      "razg",
    "per",     "Danger",     "clik02",       "clik03",     "Damage",  "lon",      "lon01",
    "Roll",    "Tang",       "Cifra",        "Cifra03",    "Km/s",    "Cifra07",  "Km",
    "ln07",    "w",          "lt07",         "w01",        "Power",   "Power L",  "Energy",
    "Fuel",    "Oxy",        "Shield",       "Gologramma", "Radar",   "shar",     "tre",
    "vek",     "Shnur+Elka", "Shnur+Cherep", "Luchi01",    "Luchi02", "Sphere01", "Sphere03",
    "Or",      "Or01",       "Oreol",        "TV"};
constexpr int columns = 10;

// Ten plates in a row, 0.1 apart, with the rows going down from 0.3, all at a depth of 1. Number
// 23 is in column 3 and row 2, so it stands at x = -0.15 and y = 0.1. The row needs the division
// of whole numbers, before the cast.
N5mVector FindPlate(std::size_t number) {
    return {static_cast<float>(number % columns) * 0.1f - 0.45f,
            0.3f - static_cast<float>(number / columns) * 0.1f, 1};
}

// Each plate has a group for its place, or stands there by itself.
void WriteSeat(const std::string& without, bool hasGroups) {
    ModelWriter model(ModelWriter::Text);
    model.Open("MDLS", "seat", N5mVector(), 2.0f, 0);
    for (std::size_t i = 0; i < std::size(plates); ++i) {
        // The plate left out keeps its number, so the others don't move up and are still found at
        // their own places.
        if (plates[i] == without)
            continue;
        constexpr float half = 0.02f;
        const std::string_view name = plates[i];
        // With groups the matrix of the group holds the place and the mesh stays at its origin.
        // Without them the corners hold it. Both together would move the plate twice.
        const N5mVector place = hasGroups ? N5mVector() : FindPlate(i);
        if (hasGroups)
            model.Open("GROP", plates[i], N5mVector(), half,
                       N5mMatrix{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, FindPlate(i)});
        model.Open("OBJI", hasGroups ? "plate" : plates[i], place, half, "DEFAULT", 5,
                   ModelColour{255, 255, 255, 255}, ModelColour{255, 255, 255, 255}, 0, 1 | 2 | 16, 4, 6, 4);
        for (const auto& [x, y] : {std::pair{-half, half}, {half, half}, {half, -half}, {-half, -half}}) {
            // All corners of Radar fall on one point, so that plate has no area and draws nothing.
            // Light at its place must come from the ball.
            const N5mVector corner = name == "Radar"  ? N5mVector()        // only the place of the ball
                                     : name == "shar" ? N5mVector{x, 0, y} // whose poles are on Z
                                                      : N5mVector{x, y, 0};
            model.Add(corner + place, N5mVector{0, 0, -1}, 0.5f, 0.5f);
        }
        // Two triangles that share the diagonal from corner 0 to corner 2.
        for (const int corner : {0, 2, 1, 0, 3, 2})
            model.Add(static_cast<std::int16_t>(corner));
        // What was opened last is closed first: the mesh, then its group if there is one, and the
        // seat after the loop.
        model.Close();
        if (hasGroups)
            model.Close();
    }
    model.Close();
    ASSERT_TRUE(WriteWholeFile("seat.n5t", model.Finish()));
}

} // namespace

TEST_F(Instruments, AreThoseThatTheModelHas) {
    // Returns the names of the plates that are lit. Every call writes the same file anew, so the
    // cabin has to be made after the writing.
    const auto findLit = [&](const std::string& without, bool hasRadar = true, bool hasGroups = true) {
        WriteSeat(without, hasGroups);
        CabinaGolo cabin(*ship, {"seat.n5t", "nowhere", hasRadar});
        const Picture picture = Photograph([&] { cabin.Draw(); });
        if (without.empty())
            picture.SavePng(hasRadar ? "seat.png" : "seat_without_radar.png");
        std::set<std::string> lit;
        for (std::size_t i = 0; i < std::size(plates); ++i) {
            // Turns the grid into pixels for a view that is 1 radian wide. With a width of 640 the
            // factor is 320 / tan(0.5), about 586, so neighbouring plates are some 59 pixels
            // apart. The height uses the same factor, as pixels are square, but y is subtracted
            // because rows count downwards.
            const N5mVector place = FindPlate(i) * (float(Width) / 2 / std::tan(0.5f));
            // Only the lowest byte is read, which is blue. For white plates one channel is enough.
            if ((picture.At(UINT(float(Width) / 2 + place.x), UINT(float(Height) / 2 - place.y)) & 255) > 60)
                lit.insert(plates[i]);
        }
        return lit;
    };
    // The whole cockpit is the measure for the others: leaving out one plate must darken that
    // plate and nothing else.
    const std::set<std::string> all = findLit("");
    EXPECT_GT(all.size(), 40u);
    EXPECT_TRUE(all.contains("hull"));
    for (const char* const ray : {"Luchi01", "Luchi02", "Sphere01", "Sphere03", "Or", "Or01", "Oreol", "TV"})
        EXPECT_FALSE(all.contains(ray)) << ray << " would stand before the pilot's eyes";
    EXPECT_TRUE(all.contains("Radar")) << "its ball";
    for (const char* const plate : plates) {
        std::set<std::string> others = all;
        // The ball is made of shar but shines at the place of Radar, so without shar it is Radar
        // that goes dark. Erasing a name that was never lit, such as a ray, changes nothing.
        others.erase(std::string_view(plate) == "shar" ? "Radar" : plate);
        EXPECT_EQ(findLit(plate), others) << "without " << plate;
    }
    EXPECT_EQ(findLit("", true, false), all) << "as meshes alone";
    std::set<std::string> plain = all;
    plain.erase("Radar");
    EXPECT_EQ(findLit("", false), plain) << "nothing of a radar that the cockpit doesn't have";
}

// Wherever he looks, he sees no stars below the window.
TEST_F(Instruments, StandInAWholeCockpit) {
    // The picture starts in this colour, so a pixel that still has it was covered by nothing.
    constexpr D3DCOLOR stars = 0xFFFFFF;
    for (const std::string model : {"Cabin", "Buttons"}) {
        CabinaGolo cabin(*ship, {"Models\\Cabin\\" + model + ".n5t", "nowhere", false});
        // About 86 and 40 degrees to either side, level and tilted, and for each view three points
        // near the lower edge: left, middle and right.
        for (const float yaw : {-1.5f, -0.7f, 0.7f, 1.5f})
            for (const float pitch : {0.0f, -0.5f}) {
                N5mMatrix aside, down, lens;
                view = aside.RotationY(yaw) * down.RotationX(pitch);
                BeginPicture(stars, stars);
                DevSetTransform(TransformProjection, N5mMatrix::PerspectiveFov(lens, 1, 4. / 3, 0.3, 9), 1);
                cabin.Draw();
                const Picture picture = EndPicture();
                for (const UINT x : {1u, Width / 2, Width - 2})
                    EXPECT_NE(picture.At(x, Height - 2), stars) << model << " " << yaw << " " << pitch;
            }
    }
}

// By their colours, and above or below the ship at a glance.
TEST_F(Instruments, TellFriendsFromEnemiesAndAboveFromBelow) {
    dmShipInfo type;
    dmShip record;
    record.typeRecord = &type;
    record.ShowInHud = true;
    auto* const other = new Ship(*game);
    game->AddTask(other);
    other->InitFromDescription(&record);
    const Radar radar;
    struct Spot {
        int count = 0;
        float y = 0; // of its middle, in pixels
    };
    // The place is counted from the player's ship and set before each drawing, so one other ship
    // serves for all pictures.
    const auto photograph = [&](const N5mVector& place) {
        return Photograph([&] {
            other->SetPosition(ship->GetPosition() + Widen(place));
            radar.Draw(*ship, 0.5f, 0.5f, 0.7f);
        });
    };
    // The order must match the numbers of the sides, because find uses the side as an index. The
    // colour {200, 200, 40} is yellow, since 200 > 40 + 50, but not green, since 200 isn't above
    // 200 + 50.
    const auto isOfSide = [](D3DCOLOR colour) { // yellow, green, red
        const int r = int(colour >> 16 & 255), g = int(colour >> 8 & 255), b = int(colour & 255), clear = 50;
        return std::array{std::min(r, g) > b + clear, g > std::max(r, b) + clear, r > std::max(g, b) + clear};
    };
    const auto find = [&](int side, float up) {
        record.Hostility = side;
        // A million away the other ship is taken as gone. What the radar itself draws is in both
        // pictures, so the difference is the mark.
        const Picture empty = photograph({0, 0, 1e6f}), shown = photograph({1000, up, 0});
        shown.SavePng("radar" + std::to_string(side) + (up > 0 ? "_above.png" : "_below.png"));
        Spot spot;
        // A pixel counts if it has changed and also has the colour of the side, so a mark in a
        // wrong colour leaves the count too low.
        for (UINT y = 0; y < Height; ++y)
            for (UINT x = 0; x < Width; ++x)
                if (shown.At(x, y) != empty.At(x, y) && isOfSide(shown.At(x, y))[std::size_t(side)]) {
                    ++spot.count;
                    spot.y += float(y);
                }
        // Dividing by at least 1 gives 0 for a mark that wasn't found, and no division by zero.
        spot.y /= float(std::max(spot.count, 1));
        return spot;
    };
    for (const int side : {Neutral, Friend, Enemy}) {
        const Spot above = find(side, 1000), below = find(side, -1000);
        EXPECT_GT(above.count, 100) << side;
        EXPECT_GT(below.count, 100) << side;
        // Rows count downwards, so what flies above has the smaller y. The middles of the two
        // marks must be more than 50 rows apart.
        EXPECT_LT(above.y, below.y - 50) << side;
    }
}
