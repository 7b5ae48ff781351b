/*
 * Tests the ground of planets and moons, both as ships collide with it and as it is drawn. The
 * fixture holds a PlanetGround and a Landscape built on that ground's map, so both show the same
 * hills. Tests that draw call Follow with the camera first, then Draw, and read the picture back,
 * where leftover magenta means a hole. The PlanetNumbers tests need no picture: they build grounds
 * from folders, some with odd values or files, and check the heights and hits. Collision works in
 * metres, cameras and the landscape in kilometres.
 */
#include "planets/ground_shadows.h"

#include "engine/core/spherical.h"
#include "engine/render/state_scope.h"
#include "planets/landscape.h"
#include "platform/files.h"
#include "tests/universe/stage.h"

#include <algorithm>
#include <numbers>

// The ground as it is drawn from near by.

namespace {

class DrawnGround : public Stage {
protected:
    void SetUp() override {
        // The stage comes first and goes last, so that it is there for as long as the ground and
        // the landscape are.
        Stage::SetUp();
        ground.emplace(folder, TernaRadius * 1000);
        landscape.emplace(Landscape::Earth, folder, ground->GetMap(), TernaRadius);
    }
    void GoToMoon() {
        constexpr double radius = 900;
        const std::string moon = "Universe\\Alba\\Pebble\\";
        // The landscape was built on the old ground's map, and emplace destroys that ground. So it
        // goes first and is made anew afterwards.
        landscape.reset();
        ground.emplace(moon, radius * 1000, 0, GroundMap::Rock);
        landscape.emplace(Landscape::Rock, moon, ground->GetMap(), radius);
    }
    void TearDown() override {
        landscape.reset();
        ground.reset();
        Stage::TearDown();
    }

    // Away from the poles, all round the planet.
    static TVector<double> WayTo(int place) {
        // The sine keeps the latitude within 1.3 radians, about 74 degrees, whatever the number.
        // Place 0 is {1, 0, 0}, and y is the axis through the poles.
        const double latitude = std::sin(place * 1.7) * 1.3, longitude = place * 2.4;
        return {std::cos(latitude) * std::cos(longitude), std::sin(latitude),
                std::cos(latitude) * std::sin(longitude)};
    }

    // On a colour that the ground hasn't got. The look is steep enough to show nothing but ground.
    void Draw(const TVector<double>& camera, const TVector<double>& look, double nearPlane,
              bool isReflection = false) {
        BodyView view;
        view.isReflection = isReflection;
        view.camera = camera;
        view.toEye = LookTo(look.ToFloat(), {0.2f, 0.9f, 0.4f});
        view.projection = Lens(nearPlane, 4e6);
        // Straight above the camera, so that the ground below it is lit at every place.
        view.towardsSun = N5mVector::Normalize(view.towardsSun, camera.ToFloat());
        view.ambient = {0.2f, 0.2f, 0.2f, 1};
        DevBeginScene();
        // This magenta is what the tests look for: a pixel that still has it was covered by no
        // ground.
        DevClear(ClearTarget | ClearDepth, DevMakeColor(255, 0, 255, 255));
        landscape->Draw(view);
        DevEndScene();
    }

    const std::string folder = "Universe\\Alba\\Terna\\";
    // Both are optional so that a test can replace them, as GoToMoon does.
    std::optional<PlanetGround> ground;
    std::optional<Landscape> landscape;
};

} // namespace

TEST_F(DrawnGround, IsWhereShipsTouchIt) {
    // The squares cover 1 metre on either side of the ground, in 80 steps of 2.5 centimetres.
    // Being 0.2 metres off is allowed, which is 8 steps.
    constexpr double above = 40, reach = 1, apart = 0.2; // metres
    constexpr int steps = 80;
    const auto expectTouched = [&](const TVector<double>& spot) {
        landscape->Follow(spot * ((ground->GetRadius() + 10000) * 0.001), 100);
        // Between the corners of the cells, too.
        TVector<double> up = spot + TVector<double>{0.31, -0.23, 0.19} * (700 / ground->GetRadius());
        // Normalize changes up itself, and the camera and the look below rely on its length being
        // 1.
        const double height = ground->OnGround(up.Normalize()).Length();
        const TVector<double> camera = up * ((height + above) * 0.001);
        landscape->Follow(camera, 100);
        constexpr double nearPlane = 0.005;
        Draw(camera, -up, nearPlane);
        // Lower and lower squares in the middle of the picture: the last one that is seen lies on the ground.
        DevBeginScene();
        {
            StateScope states;
            states.SetDepth(StateScope::DepthTested);
            states.Render(D3DRS_CULLMODE, D3DCULL_NONE);
            states.Render(D3DRS_ALPHABLENDENABLE, 0);
            for (int step = 0; step < steps; ++step) {
                // From 39 metres below the camera to almost 41. Step 40 is at 40 metres, just
                // where the ground should be.
                const double distance = (above - reach + 2 * reach * step / steps) * 0.001;
                // The far plane is so distant that it drops out of the formula. At 0.04 kilometres
                // the depth is 1 - 0.005 / 0.04 = 0.875.
                const float depth = static_cast<float>(1 - nearPlane / distance),
                            x = static_cast<float>(Width) / 2, y = static_cast<float>(Height) / 2;
                // The lowest bits carry the number of the step, so the colour that is left tells
                // which square was seen last.
                const D3DCOLOR colour = 0xFF000000u + static_cast<D3DCOLOR>(step);
                Drawing::Draw<ScreenVertex>(ScreenVertex::format, {{x - 2, y - 2, depth, 1, colour, 0, 0},
                                                                   {x + 2, y - 2, depth, 1, colour, 1, 0},
                                                                   {x - 2, y + 2, depth, 1, colour, 0, 1},
                                                                   {x + 2, y + 2, depth, 1, colour, 1, 1}});
            }
        }
        DevEndScene();
        const D3DCOLOR seen = Read().At(Width / 2, Height / 2);
        EXPECT_NEAR(reach - 2 * reach * seen / steps, 0, apart) << height - ground->GetRadius() << " high";
    };
    // The first five places at sea are tested and later ones skipped. Since a sea raises place and
    // seas alike, the loop ends after 60 places on land.
    for (int place = 0, seas = 0; place - seas < 60; ++place) {
        SCOPED_TRACE(place);
        const TVector<double> spot = WayTo(place);
        if (ground->OnGround(spot).Length() < ground->GetRadius() + 1 && ++seas > 5) // most of the planet
            continue;
        expectTouched(spot);
    }
    GoToMoon();
    for (int place = 0; place < 30; ++place) {
        SCOPED_TRACE("moon " + std::to_string(place));
        expectTouched(WayTo(place));
    }
    // Still on the moon: both poles, and both ends of the x axis.
    for (const TVector<double>& edge : {TVector<double>{0, 1, 0}, {0, -1, 0}, {-1, 0, 0}, {1, 0, 0}})
        expectTouched(edge);
}

// With far fewer triangles, whose edges differ from one grid to the next.
TEST_F(DrawnGround, HasNoGapsInReflections) {
    // Triangles without and with reflection, the flag being the index.
    DWORD drawn[2] = {};
    int mountains = 0;
    // Looks for twelve places more than 1500 metres high among the first 300. The count is checked
    // after the loop, so that too few mountains don't pass unnoticed.
    for (int place = 0; place < 300 && mountains < 12; ++place) {
        const TVector<double> way = WayTo(place), spot = ground->OnGround(way);
        if (spot.Length() < ground->GetRadius() + 1500)
            continue;
        ++mountains;
        const TVector<double> camera = spot * 0.001 + way * 1.5;
        landscape->Follow(camera, 100);
        TVector<double> aside;
        TVector<double>{0, 1, 0}.Cross(aside, way).Normalize();
        for (const bool isReflection : {false, true}) {
            const DWORD before = DevGetPrimitiveCount();
            // Both vectors have length 1 and are at right angles, so the look goes 45 degrees
            // down.
            Draw(camera, (aside - way).Normalize(), 0.005, isReflection);
            drawn[isReflection] += DevGetPrimitiveCount() - before;
            EXPECT_EQ(std::ranges::count(Read().pixels, 0xFFFF00FF), 0) << place << ' ' << isReflection;
        }
    }
    EXPECT_EQ(mountains, 12);
    // Summed over the same twelve views, so the two numbers can be compared.
    EXPECT_LT(drawn[true], drawn[false] / 2);
    // Beside a pole, where the map begins anew in the middle of the larger triangles.
    GoToMoon();
    for (int place = 0; place < 12; ++place) {
        // From the pole itself to 0.0088 radians away, which is about 8 kilometres on this moon.
        const double aside = place * 0.0008;
        const TVector<double> way = SphericalToDirection({aside, place * 2.4});
        const TVector<double> camera = ground->OnGround(way) * 0.001 + way * 2.2;
        landscape->Follow(camera, 100);
        Draw(camera, TVector<double>{0.8, 0, 0.3} - way, 0.2, true);
        EXPECT_EQ(std::ranges::count(Read().pixels, 0xFFFF00FF), 0) << "pole " << place;
    }
}

// Shadows fall on a part of it, on mountains as well as by the sea.
TEST_F(DrawnGround, IsFoundWhereSomethingDarkensIt) {
    const ShaderPair shaders =
        ShaderPair::FromFiles("vsh\\land_shadow.vsh", "psh\\land_shadow.psh", LandVertexLayout);
    int mountains = 0;
    for (int place = 0; place < 200 && mountains < 3; ++place) {
        const TVector<double> spot = ground->OnGround(WayTo(place));
        const double height = spot.Length() - ground->GetRadius();
        // The first five places are taken at any height, later ones only from 2000 metres up. The
        // loop stops at the third mountain.
        if (place > 4 && height < 2000)
            continue;
        mountains += height >= 2000;
        BodyView view;
        view.camera = spot * 0.001 + WayTo(place) * 0.1;
        view.toEye = LookTo(-WayTo(place).ToFloat(), {0.2f, 0.9f, 0.4f});
        view.projection = Lens(0.01, 4e6);
        landscape->Follow(view.camera, 100);
        DevBeginScene();
        shaders.Bind();
        const DWORD before = DevGetPrimitiveCount();
        // The spot is in metres while the camera is in kilometres. The test only asks that some
        // triangles are drawn there.
        landscape->DrawAgain(view, spot, 30);
        EXPECT_GT(DevGetPrimitiveCount(), before) << height << " metres high";
        ShaderPair::Unbind();
        DevEndScene();
    }
    EXPECT_EQ(mountains, 3);
}

// Down slopes and behind ridges, too, where it lies much farther away than on level ground.
TEST_F(DrawnGround, HasShadowsWhereverTheyFall) {
    constexpr float radius = 15;
    // Counts the rays whose first hit lies outside the stretch that FindWay gives for the same
    // position and light.
    const auto countLost = [&] {
        int lost = 0;
        for (int place = 0; place < 2000; ++place) {
            const TVector<double> up = WayTo(place);
            TVector<double> aside;
            TVector<double>{0, 1, 0}.Cross(aside, up).Normalize();
            // Between 0 and 360 metres higher than a ball of this radius would lie on the ground.
            const TVector<double> position = ground->OnGround(up) + up * (radius + place % 10 * 40);
            // The light falls at about 17, 31 or 42 degrees below level, in turn.
            const TVector<double> light = (aside - up * (0.3 + place % 3 * 0.3)).Normalize();
            RayHit hit;
            // What hits no ground within 8 kilometres has no shadow to lose.
            if (!ground->TestSegment(position, position + light * 8000, hit, AllCollisionKinds))
                continue;
            const double way = (hit.point - position).Length();
            const auto [begin, end] = GroundShadows::FindWay(*ground, position, radius, light.ToFloat());
            lost += way < begin || way > end;
        }
        return lost;
    };
    EXPECT_LT(countLost(), 5);
    GoToMoon();
    EXPECT_LT(countLost(), 20);
}

// Also while it turns: floats would make it tremble below whoever stands on it.
TEST_F(DrawnGround, TurnsWithWhatShipsTouch) {
    BodyView view;
    view.camera = WayTo(4) * (TernaRadius + 0.5);
    for (int i = 0; i < 100; ++i) {
        // A millionth of a radian is about 6 metres at a radius of 6000 kilometres. Floats of that
        // size are half a metre apart, far more than the millimetre allowed below.
        const double angle = 1 + i * 1e-6;
        // The ground turns by its own state, the view by the angle it is handed. Both have to come
        // to the same point.
        ground->SetTurn(angle);
        const TVector<double> touched = ground->ToGround(view.camera * 1000);
        EXPECT_LT((view.Turned(angle).camera * 1000 - touched).Length(), 0.001) << angle;
    }
}

// Pieces of ships sink, everybody else is held by the sea.
TEST_F(DrawnGround, HasABedBelowItsSea) {
    int seas = 0;
    for (int place = 0; place < 60; ++place) {
        const TVector<double> way = WayTo(place);
        // Goes straight down from 20 kilometres above the radius to 20 below it and returns the
        // height of the first hit, which is negative below the radius.
        const auto fall = [&](CollisionKinds kinds) {
            RayHit hit;
            EXPECT_TRUE(ground->TestSegment(way * (TernaRadius * 1000 + 20000),
                                            way * (TernaRadius * 1000 - 20000), hit, kinds));
            return hit.point.Length() - TernaRadius * 1000;
        };
        // The second fall leaves only the water out, so it goes on to the bed.
        const double held = fall(AllCollisionKinds), sunk = fall(AllCollisionKinds & ~CollidesAsWater);
        // On land both falls have to end at the same height. Elsewhere a place counts as sea only
        // if its bed is more than 10 metres down.
        if (held > 0.01)
            EXPECT_NEAR(sunk, held, 0.01);
        else
            seas += sunk < -10;
    }
    EXPECT_GT(seas, 3);
}

// The map is stretched there: on it hills would be drawn out into streaks to the north.
TEST_F(DrawnGround, HasHillsInTheirShapeRoundThePoles) {
    constexpr double degree = std::numbers::pi / 180, apart = 0.01 * degree;
    double toEast = 0, toNorth = 0;
    for (double latitude = 70 * degree; latitude < 76 * degree; latitude += 0.1 * degree)
        for (double longitude = 120 * degree; longitude < 145 * degree; longitude += 0.5 * degree) {
            const auto heightAt = [&](double north, double east) {
                // Circles of longitude shrink towards the poles. Dividing by the cosine keeps a
                // step east as long as one north: at 70 degrees, 0.01 becomes about 0.029 degrees
                // of longitude.
                const double there = latitude + north, around = longitude + east / std::cos(latitude);
                return ground->GetMap().HeightAt(
                    GroundMap::PlaceOf({std::cos(there) * std::cos(around), std::sin(there),
                                        std::cos(there) * std::sin(around)}));
            };
            // Sums up how much the height changes over equal steps. Streaks to the north would
            // leave toNorth small and push the ratio well above 1.
            toEast += std::abs(heightAt(0, apart) - heightAt(0, 0));
            toNorth += std::abs(heightAt(apart, 0) - heightAt(0, 0));
        }
    // Also keeps the division below from resting on flat ground.
    EXPECT_GT(toNorth, 10000) << "there are hills";
    EXPECT_NEAR(toEast / toNorth, 1, 0.3);
}

// Hills are repeated. Whoever looks north along a row of them would see a line up to the horizon.
TEST_F(DrawnGround, HasNoRowsOfHills) {
    const GroundMap& map = ground->GetMap();
    // The part of the map after which the first hills come again.
    const double repeat = 1 / map.GetHills()[0].repeats;
    constexpr int columns = 64, rows = 600, repeats = 6;
    double all = 0, allSquares = 0, rowSquares = 0;
    for (int x = 0; x < columns; ++x) {
        double row = 0;
        // Follows one line north over six repeats with 100 samples in each, while x goes through a
        // single repeat.
        for (int y = 0; y < rows; ++y) {
            const double height =
                map.HillsAt({0.3 + x * repeat / columns, 0.42 + y * repeat * repeats / rows, 0.3}, 2000);
            row += height / rows;
            allSquares += height * height / (rows * columns);
        }
        all += row / columns;
        rowSquares += row * row / columns;
    }
    // Variance as the mean of the squares less the square of the mean: once for all samples, once
    // for the means of the lines. If each line kept one height throughout, both would be equal and
    // the ratio 1.
    const double spread = allSquares - all * all, between = rowSquares - all * all;
    EXPECT_GT(spread, 0);
    EXPECT_LT(between / spread, 0.05);
}

// As it is flown over at twenty frames a second, and from higher and higher up.
TEST_F(DrawnGround, DoesWithoutADamagedPictureOfItsGrain) {
    const std::string damaged = (start / "grain").string() + '/';
    // A file left by an earlier run would already be there for the first picture.
    std::filesystem::remove_all(damaged);
    std::filesystem::create_directories(damaged);
    const TVector<double> up = WayTo(3), camera = ground->OnGround(up) * 0.001 + up * 0.05;
    Picture pictures[2]; // before the file is there, and with it
    for (Picture& picture : pictures) {
        // Built anew for each picture, so that the second landscape meets the file written at the
        // end of the first round.
        landscape.emplace(Landscape::Earth, damaged, ground->GetMap(), TernaRadius);
        landscape->Follow(camera, 100);
        Draw(camera, -up, 0.005);
        picture = Read();
        WriteWholeFile(damaged + "ring.dds", "cut off");
    }
    EXPECT_TRUE(pictures[0] == pictures[1]);
}

TEST_F(DrawnGround, HasNoHoles) {
    const TVector<double> start = WayTo(4);
    TVector<double> ahead;
    // Level and at right angles to start, so that cosine and sine of one angle lead along a great
    // circle with length 1.
    TVector<double>{0, 1, 0}.Cross(ahead, start).Normalize();
    int frame = 0;
    double way = 0; // kilometres
    // From 100 metres to 50 kilometres in 45 frames, each 15 percent higher than the last.
    for (double height = 0.1; height < 50; height *= 1.15, ++frame) {
        way += height * 0.2;
        const double angle = way / TernaRadius;
        const TVector<double> up = start * std::cos(angle) + ahead * std::sin(angle);
        const TVector<double> camera = up * (ground->OnGround(up).Length() * 0.001 + height);
        // Only the first frame gets 100. The later ones have to do with 2.
        landscape->Follow(camera, frame ? 2 : 100);
        // The near plane is a tenth of the height, 10 metres at first, so it doesn't cut away the
        // ground below.
        Draw(camera, ahead * 0.7 - up, height * 0.1);
        const Picture picture = Read();
        const auto holes = std::count_if(picture.pixels.begin(), picture.pixels.end(),
                                         [](D3DCOLOR colour) { return (colour & 0xFFFFFF) == 0xFF00FF; });
        EXPECT_EQ(holes, 0) << height << " kilometres up";
    }
}

// The lattice is laid anew on the way, and nobody sees it.
TEST_F(DrawnGround, GoesOnForWhoeverFliesFar) {
    const TVector<double> start = WayTo(4);
    TVector<double> ahead;
    TVector<double>{0, 1, 0}.Cross(ahead, start).Normalize();
    // The origin is noted before the flight, to be compared with the one at its end.
    const TVector<double> before = [&] {
        landscape->Follow(start * (TernaRadius + 5), 100);
        return landscape->GetOrigin();
    }();
    for (int frame = 0; frame < 400; ++frame) {
        const double angle = frame * 0.5 / TernaRadius; // half a kilometre a frame
        const TVector<double> up = start * std::cos(angle) + ahead * std::sin(angle);
        const TVector<double> camera = up * (ground->OnGround(up).Length() * 0.001 + 5);
        landscape->Follow(camera);
        // Asked in every frame, while a picture is taken only in every twentieth.
        ASSERT_TRUE(landscape->IsReady()) << frame;
        if (frame % 20 > 0)
            continue;
        Draw(camera, ahead * 0.7 - up, 1);
        const Picture picture = Read();
        const auto holes = std::ranges::count_if(
            picture.pixels, [](D3DCOLOR colour) { return (colour & 0xFFFFFF) == 0xFF00FF; });
        EXPECT_EQ(holes, 0) << frame;
    }
    // The flight is almost 200 kilometres long, so the origin has to move by more than half of
    // that.
    EXPECT_GT((landscape->GetOrigin() - before).Length(), 100000) << "it lies below the camera again";
}

// Whoever dives fast doesn't see the globe in between, while finer ground is still to come.
TEST_F(DrawnGround, StaysThereOnTheWayDown) {
    const TVector<double> start = WayTo(4);
    TVector<double> ahead;
    TVector<double>{0, 1, 0}.Cross(ahead, start).Normalize();
    double angle = 0;
    // Each frame is 3 percent lower than the last, which makes over 200 frames from 90 kilometres
    // down to 100 metres.
    for (double height = 90; height > 0.1; height *= 0.97) {
        const TVector<double> up = start * std::cos(angle) + ahead * std::sin(angle);
        landscape->Follow(up * (ground->OnGround(up).Length() * 0.001 + height));
        EXPECT_TRUE(landscape->IsReady()) << height << " kilometres up";
        // Sideways by a twentieth of the height, 4.5 kilometres at first, so new ground keeps
        // coming into view on the way down.
        angle += height * 0.05 / TernaRadius;
    }
}

// Somebody's own planet, with a slip of the pen.
TEST(PlanetNumbers, MakeSenseWhateverIsWritten) {
    const std::string folder = (std::filesystem::current_path() / "planet").string() + '/';
    std::filesystem::create_directories(folder);
    std::filesystem::copy_file(GAME_FOLDER "/Universe/Alba/Terna/GlobalInfoMap.tga",
                               folder + "GlobalInfoMap.tga",
                               std::filesystem::copy_options::overwrite_existing);
    const std::string noise = GAME_FOLDER "/Universe/Alba/Terna/bumps.tga",
                      relief = GAME_FOLDER "/Universe/Alba/Terna/springs_relief.tga";
    for (const char* number : {"nan", "inf", "-1e300", "1e300", "", "many"}) {
        const std::string ini = folder + "planet.ini";
        // Each round writes the same keys again, so the file holds the current number only.
        WriteProfileString(ini, "COMMON", "NoiseTex", noise);
        WriteProfileString(ini, "COMMON", "amplitude", number);
        WriteProfileString(ini, "SPECIAL LOCATIONS", "Location0_Type", "SpecialArea");
        WriteProfileString(ini, "SPECIAL LOCATIONS", "Location0_Size", "20");
        WriteProfileString(ini, "SPECIAL LOCATIONS", "Location0_HeightMap", relief);
        for (const char* key : {"Latitude", "Longitude", "Height", "Amplitude"})
            WriteProfileString(ini, "SPECIAL LOCATIONS", std::string("Location0_") + key, number);
        const PlanetGround ground(folder, 6000000);
        for (const TVector<double>& up : {TVector<double>{1, 0, 0}, {0, 1, 0}, {0.6, 0, -0.8}}) {
            const double height = ground.OnGround(up).Length() - 6000000;
            // A height that isn't a number fails as well, since both comparisons are false for it.
            EXPECT_TRUE(height >= 0 && height <= ground.GetMap().GetHighest()) << number << ": " << height;
            // The map's own highest point may follow from the number that was written, so a fixed
            // limit is needed too.
            EXPECT_LE(height, 200000) << number;
        }
    }
}

// Its globe and its ground are in one place, whatever its craters' picture is like.
TEST(PlanetNumbers, MakeSenseWithoutAMoonsCraters) {
    const std::filesystem::path pebble = GAME_FOLDER "/Universe/Alba/Pebble";
    const std::string folder = (std::filesystem::current_path() / "moon").string() + '/';
    std::filesystem::create_directories(folder);
    std::filesystem::copy_file(pebble / "GlobalInfoMap.tga", folder + "GlobalInfoMap.tga",
                               std::filesystem::copy_options::overwrite_existing);
    std::string low = *ReadWholeFile((pebble / "craters.tga").string()); // half as high as it is wide
    // In a TGA header this is the high byte of the height, so 1 means 256 rows plus whatever the
    // low byte holds.
    low[15] = 1;
    const struct {
        // An empty file, one cut off after 3000 bytes, and the whole picture with its changed
        // height.
        std::string picture;
        bool hasCraters;
    } rows[] = {{"", false}, {low.substr(0, 3000), false}, {low, true}};
    for (const auto& [picture, hasCraters] : rows) {
        WriteWholeFile(folder + "craters.tga", picture);
        WriteProfileString(folder + "planet.ini", "COMMON", "GlobalHeightMap", folder + "craters.tga");
        constexpr double radius = 900000;
        const PlanetGround ground(folder, radius, 0, GroundMap::Rock);
        double sum = 0, rough = 0;
        constexpr int places = 2000;
        for (int i = 0; i < places; ++i) {
            // Even steps in the cosine give each part of the sphere its fair share of places. Even
            // steps in the angle would crowd them at the poles.
            const TVector<double> up = SphericalToDirection({std::acos(1 - (i + 0.5) / places * 2), i * 2.4});
            const double height = ground.OnGround(up).Length();
            // At most about 156 metres away on this moon, near enough to tell craters from smooth
            // ground.
            TVector<double> beside = up + TVector<double>{0.0001, 0.0001, 0.0001};
            sum += height - radius;
            rough += std::abs(ground.OnGround(beside.Normalize()).Length() - height);
        }
        // The mean height has to stay near the map's middle with craters and without them.
        EXPECT_NEAR(sum / places, ground.GetMap().GetMiddle(), 150) << picture.size();
        // Rough means more than 20 metres of difference on average between neighbours, and only
        // the readable picture may cause that.
        EXPECT_EQ(rough / places > 20, hasCraters) << picture.size() << ": " << rough / places;
    }
}

// A ship that came down there was wedged between spikes.
TEST(PlanetNumbers, LeaveAMoonsPolesLevel) {
    // Five metres from the pole, as an angle.
    constexpr double radius = 900000, aside = 5 / radius;
    const PlanetGround ground(GAME_FOLDER "/Universe/Alba/Pebble/", radius, 0, GroundMap::Rock);
    for (const double pole : {1.0, -1.0}) {
        double lowest = 1e9, highest = 0;
        // Sixty steps of 6 degrees make one round about the pole.
        for (int i = 0; i < 60; ++i) {
            TVector<double> up{aside * std::cos(i * 0.1047), pole, aside * std::sin(i * 0.1047)};
            const double height = ground.OnGround(up.Normalize()).Length();
            lowest = std::min(lowest, height);
            highest = std::max(highest, height);
        }
        EXPECT_LT(highest - lowest, 3) << pole;
    }
}

// Who was pushed into it was wedged there.
TEST(PlanetNumbers, PushNobodyIntoTheGround) {
    const std::filesystem::path pebble = GAME_FOLDER "/Universe/Alba/Pebble";
    const std::string folder = (std::filesystem::current_path() / "steep").string() + '/';
    std::filesystem::create_directories(folder);
    std::filesystem::copy_file(pebble / "GlobalInfoMap.tga", folder + "GlobalInfoMap.tga",
                               std::filesystem::copy_options::overwrite_existing);
    const auto write = [&](const char* key, const std::string& value) {
        WriteProfileString(folder + "planet.ini", "COMMON", key, value);
    };
    // All of this is written before the ground is built from the folder.
    write("GlobalHeightMap", (pebble / "craters.tga").string());
    write("Width", "500");
    write("Amplitude", "1000");
    PlanetGround ground(folder, 900000, 0, GroundMap::Rock);
    constexpr int ways = 100000;
    int hits = 0;
    for (int i = 0; i < ways; ++i) {
        const TVector<double> up = SphericalToDirection({std::acos(1 - (i + 0.5) / ways * 2), i * 2.4});
        // From the ground itself up to 0.6 metres above it, since a start right on the surface is
        // the delicate case.
        const TVector<double> start = ground.OnGround(up) + up * (i % 7 * 0.1);
        // Each part is between -1 and 1, so the segment goes in all directions and is at most
        // about 8.7 metres long.
        const TVector<double> way{std::sin(i * 1.7), std::sin(i * 2.9), std::sin(i * 4.3)};
        RayHit hit;
        if (ground.TestSegment(start, start + way * 5, hit, AllCollisionKinds)) {
            ++hits;
            // The normal has to face whoever comes. Along the way it would push them farther in: a
            // way of {0, -1, 0} needs a normal whose y isn't negative.
            EXPECT_LE(Widen(hit.normal).DotWith(way), 0) << i;
        }
    }
    // With few hits the check above would hardly have been made.
    EXPECT_GT(hits, ways / 4);
}

// From high up smoother ones are drawn there, and nowhere else.
TEST_F(DrawnGround, KnowsInWhichCellsCoastsAre) {
    const GroundMap& map = ground->GetMap();
    const auto isWater = [&](const TVector<double>& way) {
        return map.LandAt(GroundMap::PlaceOf(way), 100).coast < 0;
    };
    int coasts = 0, missing = 0, known = 0, all = 0;
    for (int place = 0; place < 6; ++place) {
        LandLattice lattice({true, true, 1}, map, TernaRadius * 1000, WayTo(place));
        lattice.Follow(WayTo(place), 35000, 100);
        for (const auto& grid : lattice.GetGrids())
            for (int cell = 0; cell < LandLattice::Cells * LandLattice::Cells; ++cell, ++all) {
                constexpr int row = LandLattice::Points + 2;
                // The samples have a border of one point on all sides, hence the 2 more in a row
                // and the 1 added to row and column. Cell 0 begins at row + 1.
                const int first = (cell / LandLattice::Cells + 1) * row + cell % LandLattice::Cells + 1;
                int water = 0; // corners of the cell
                for (const int corner : {first, first + 1, first + row, first + row + 1})
                    water += isWater(grid->samples[std::size_t(corner)].up);
                // A coast runs through a cell whose corners are partly water, one to three of the
                // four.
                const bool isKnown = grid->coasts[std::size_t(cell)], isCoast = water > 0 && water < 4;
                coasts += isCoast;
                known += isKnown;
                missing += isCoast && !isKnown;
            }
    }
    EXPECT_GT(coasts, 500);
    // A marked cell without a coast is allowed, a coast without a mark isn't.
    EXPECT_EQ(missing, 0);
    // Marking every cell would leave none missing, so the marks have to stay below a quarter.
    EXPECT_LT(known, all / 4);
}
