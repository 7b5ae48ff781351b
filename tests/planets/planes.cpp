/*
 * Compares what is painted for a planet with the planet's ground, from single squares of pixels up
 * to whole pictures of the game. The tests on Painted call the painters, the global texture and
 * the store of kept squares directly, and two of them give PlanetPlanes a painter of their own
 * that paints nothing, so that only the choice and the timing of squares count. Those on Planes
 * draw through the star system: PrepareSurfaceAt makes the surface ready for a place, then frames
 * are drawn and pictures compared. Painting goes on in other threads, so loops that follow a
 * camera have to leave them time.
 */
#include "planets/global_texture.h"
#include "planets/globe_colours.h"
#include "planets/ground.h"
#include "planets/painted_squares.h"
#include "planets/planet_painter.h"
#include "planets/planet_planes.h"
#include "platform/files.h"
#include "tests/universe/system_stage.h"
#include "world/position.h"

#include <chrono>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <numbers>
#include <thread>

// How a planet is painted for those who are above it.

namespace {

const std::string Terna = "Universe\\Alba\\Terna\\";
class Painted : public Stage {};

class Planes : public SystemStage {
protected:
    void SetUp() override {
        SystemStage::SetUp();
        game->UpdateLight(); // as a game does before it shows its first place
    }
    // Both bytes become int before they are subtracted, as unsigned numbers would wrap round: 10
    // and 12 give 2, not four thousand millions.
    static int Difference(std::uint32_t a, std::uint32_t b) { // of the green
        return std::abs(int(a >> 8 & 255) - int(b >> 8 & 255));
    }
};

} // namespace

// The painter and the ground are asked about the same directions and must agree on what is sea.
// The picture is drawn from straight above, with the sun overhead.
TEST_F(Painted, CoastsLieWhereShipsFindWater) {
    const PlanetGround ground(Terna, TernaRadius * 1000);
    const PlanetPainter painter(Terna, ground.GetMap(), TernaRadius);
    PlanetPainter::Square square;
    square.frame = {{0, 0, 1}, {1, 0, 0}, {0, 1, 0}};
    square.height = 0.3;
    square.size = 256;
    square.towardsSun = {0, 0, 1};
    std::vector<std::uint32_t> pixels(256 * 256);
    // Paint takes its strips from this counter, so each picture needs a new one that begins at 0.
    // The flag beside it would stop the work and stays false here.
    std::atomic<int> strip{0};
    painter.Paint(square, pixels, strip, std::atomic<bool>(false));
    int water = 0, wrong = 0;
    // Every third pixel both ways gives at most 86 * 86 = 7396 samples. The limits below refer to
    // these: water between 1000 and 6500 proves that sea and land are both in sight, since a
    // picture of one kind could hardly be wrong.
    for (int y = 0; y < 256; y += 3)
        for (int x = 0; x < 256; x += 3) {
            if (!square.Shows(x, y))
                continue;
            // OnGround answers in metres from the planet's middle, and TernaRadius is in
            // kilometres. Whatever rises less than a metre above the radius counts as sea.
            const bool isSea = ground.OnGround(square.At(x, y).up).Length() < TernaRadius * 1000 + 1;
            water += isSea;
            // The highest byte of a pixel tells how much of it is water. Its top bit is set from
            // 128 on, so a pixel counts as sea when at least half of it is.
            wrong += isSea != (pixels[static_cast<std::size_t>(y * 256 + x)] >> 31 != 0);
        }
    EXPECT_GT(water, 1000);
    EXPECT_LT(water, 6500);
    EXPECT_LT(wrong, 150) << "only pixels that a coast runs through may differ";
}

// Works on a copy of the planet's settings in a folder of its own, because GlobalTex is pointed at
// other files again and again and PrepareGlobalTexture writes to them.
TEST_F(Painted, GlobesAreMadeOfLayersWhenTheSettingsWantIt) {
    const std::string folder = (start / "layers").string() + '/', picture = folder + "globe.tga";
    std::filesystem::create_directories(folder);
    const std::string all = *ReadWholeFile(Terna + "planet.ini");
    WriteWholeFile(folder + "planet.ini", all);
    WriteProfileString(folder + "planet.ini", "COMMON", "GlobalTex", picture);
    std::filesystem::copy_file(GAME_FOLDER "/Universe/Alba/Terna/GlobalInfoMap.tga",
                               folder + "GlobalInfoMap.tga",
                               std::filesystem::copy_options::overwrite_existing);
    const GroundMap map(folder, TernaRadius * 1000);
    // The picture that is there is 64 wide. Mode 1 replaces it when 128 is wanted but not when 64
    // is, mode 2 replaces it even at its own size, and modes 0 and 3 leave it alone.
    const struct {
        int mode, size;
        bool isPainted;
    } rows[] = {{0, 128, false}, {1, 64, false}, {1, 128, true}, {2, 64, true}, {3, 128, false}};
    for (const auto& row : rows) {
        // Each row needs the old picture back, as the row before may have painted over it. Its
        // lowest byte, 0x78, is the first one after loading, so finding it there shows that
        // nothing was painted.
        WriteTga(picture, 64, 64, std::vector<std::uint32_t>(64 * 64, 0x12345678));
        PrepareGlobalTexture({row.mode, row.size}, folder, map, TernaRadius);
        TextureImage image;
        ASSERT_TRUE(image.LoadFile(picture.c_str()) && image.Convert(ImageWork)) << row.mode;
        EXPECT_EQ(image.width, row.isPainted ? unsigned(row.size) : 64u) << row.mode;
        EXPECT_EQ(image.pixels[0] != 0x78, row.isPainted) << row.mode;
    }
    // Mode 0 leaves a picture alone, but when there is none at all it has to make one.
    std::filesystem::remove(picture);
    PrepareGlobalTexture({0, 64}, folder, map, TernaRadius);
    EXPECT_TRUE(FileExists(picture)) << "else the planet would be black";
    const std::string other = folder + "globe.jpg";
    WriteWholeFile(other, "somebody's work");
    WriteProfileString(folder + "planet.ini", "COMMON", "GlobalTex", other);
    PrepareGlobalTexture({2, 64}, folder, map, TernaRadius);
    EXPECT_EQ(*ReadWholeFile(other), "somebody's work") << "what is painted is no picture of that kind";
    // The folder "nowhere" is never made, so the picture can't be written. GlobeColours must still
    // give a colour for a direction.
    WriteProfileString(folder + "planet.ini", "COMMON", "GlobalTex", folder + "nowhere/globe.tga");
    PrepareGlobalTexture({0, 64}, folder, map, TernaRadius);
    EXPECT_FALSE(FileExists(folder + "nowhere/globe.tga"));
    EXPECT_NE(GlobeColours(folder, map).At({0.5, 0.5, 0}), GlobeColours::Missing)
        << "the ground near by has its colours where they can't be written, too";
}

// A game finds what an earlier one has painted of the same planet.
TEST_F(Painted, SquaresAreForgottenWhenTheirPlanetChanges) {
    // The layer lies beside the folder and not in it, so a change to it is noticed by following
    // the path that the settings name in Plain0.
    const std::string folder = (start / "kept").string() + '/', settings = folder + "planet.ini",
                      layer = (start / "kept_layer.tga").string();
    // Files from an earlier run, such as tert.tga, would make a change below no change at all.
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    WriteWholeFile(layer, "grass");
    WriteProfileString(settings, "COMMON", "Plain0", layer);
    int number = 1;
    double radius = TernaRadius;
    // Reads the map and the settings anew at each call and takes number and radius by reference,
    // so it describes the planet as the last change has left it.
    const auto describe = [&] {
        return DescribePainted(folder, GroundMap(folder, radius * 1000, GroundMap::Ground, number), radius);
    };
    PlanetPainter::Square square;
    // The changes add up, since none is taken back. That does no harm, because the loop keeps the
    // square again under the present description before it makes the next one.
    const std::function<void()> changes[] = {
        [&] { WriteWholeFile(layer, "green grass"); },
        [&] { WriteProfileString(settings, "COMMON", "AngularSize", "40"); },
        [&] { WriteWholeFile(folder + "tert.tga", "earth"); },
        [&] { number = 2; },
        [&] { radius = 5000; },
        [&] { square.height = 0.125; },
    };
    for (const auto& change : changes) {
        KeepPaintedSquare(describe(), square, {1, 2, 3});
        EXPECT_TRUE(FindPaintedSquare(describe(), square));
        change();
        // The number in the message is the place of the change in the list, counted from 0.
        EXPECT_FALSE(FindPaintedSquare(describe(), square)) << &change - changes;
    }
}

// Below the height from which the ground is drawn itself nothing else is seen of them.
TEST_F(Painted, SquaresOfCoastsHaveTheSameCoasts) {
    // Paints each square twice, whole and with coasts only, and compares the two pixel by pixel.
    // Water and coasts must be the same to the last bit, while land may differ as long as it is
    // equally light on the whole.
    const PlanetGround ground(Terna, TernaRadius * 1000);
    const PlanetPainter painter(Terna, ground.GetMap(), TernaRadius);
    constexpr int size = 512;
    const struct {
        const char* what;
        TVector<double> up;
        double height, horizon; // of the square's size from its middle
    } rows[] = {{"coasts", {0, 0, 1}, 0.05, 0.45},
                {"islands far away", {0.432, 0.517, -0.739}, 0.0073, 0.474},
                {"mountains", {0.751, 0.498, -0.433}, 0.0073, 0.474}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        PlanetPainter::Square square;
        // These names refer to the square's own frame, so the lines below fill it in. For up = (0,
        // 0, 1) they give right = (1, 0, 0) and ahead = (0, 1, 0). An up along the y axis wouldn't
        // do, as the first product would be zero.
        auto& [up, right, ahead] = square.frame;
        up = TVector<double>(row.up).Normalize();
        TVector<double>{0, 1, 0}.Cross(right, up).Normalize();
        up.Cross(ahead, right);
        square.height = row.height;
        square.size = size;
        square.towardsSun = up.ToFloat();
        // Changes nothing but coastsOnly between the two pictures, so any difference comes from
        // that alone.
        const auto paint = [&](bool coastsOnly) {
            square.coastsOnly = coastsOnly;
            std::vector<std::uint32_t> pixels(size * size);
            std::atomic<int> strip{0};
            painter.Paint(square, pixels, strip, std::atomic<bool>(false));
            return pixels;
        };
        const std::vector<std::uint32_t> whole = paint(false), coasts = paint(true);
        int others = 0, onCoasts = 0, blurred = 0, land = 0;
        double lighter = 0;
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x) {
                // With 0.45 and a size of 512, pixels more than 230.4 from the middle are left
                // out.
                if (std::hypot(x - size / 2, y - size / 2) > row.horizon * size)
                    continue; // behind the horizon
                const auto i = static_cast<std::size_t>(y * size + x);
                others += whole[i] >> 24 != coasts[i] >> 24;
                const std::uint32_t water = whole[i] >> 24;
                // A share of water between 1 and 254 means that a coast runs through the pixel.
                // There the colour has to be equal too, not just the share.
                if (water > 0 && water < 255) {
                    ++onCoasts;
                    blurred += whole[i] != coasts[i];
                } else if (water == 0) {
                    ++land;
                    // The sign is kept so that lighter and darker pixels cancel out: only a shift
                    // of all the land counts. A square without land would give 0 / 0, which isn't
                    // near anything, and the test would fail.
                    lighter += int(whole[i] >> 8 & 255) - int(coasts[i] >> 8 & 255);
                }
            }
        EXPECT_GT(onCoasts, 0);
        EXPECT_EQ(blurred, 0);
        EXPECT_EQ(others, 0);
        EXPECT_NEAR(lighter / land, 0, 2) << "whoever rises fast sees the land between them for a while";
    }
}

// A descent leaves one finished whole square behind, and all later whole ones hang. The way up
// then shows whether the planes go back to the finished one: they should at the same place under
// the same sun, but not far away or when the sun has moved.
TEST_F(Painted, WhoeverRisesFindsAWholeSquareWhereTheGroundGivesWay) {
    struct Blank : SquarePainter {
        explicit Blank(std::atomic<int>& wholes)
            : wholes(wholes) {}
        void Paint(const Square& square, std::span<std::uint32_t>, std::atomic<int>& nextStrip,
                   const std::atomic<bool>& stop) const override {
            // The count goes up only for whole squares, as && stops at coastsOnly. The first one
            // is done at once. Each later one waits until it is told to stop.
            const bool isSlow = !square.coastsOnly && wholes++ > 0;
            while (isSlow && !stop)
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            // A number past the last strip says that the square is done. One that was stopped
            // leaves 0, as nothing of it was painted.
            nextStrip = isSlow ? 0 : square.size / StripHeight + 1;
        }
        std::atomic<int>& wholes;
    };
    const struct {
        const char* after;
        double aside, sun; // radians
        bool isOldOneBetter;
    } rows[] = {{"at once", 0, 0, true}, {"far from there", 0.05, 0, false}, {"later", 0, 0.1, false}};
    for (const auto& [after, aside, sun, isOldOneBetter] : rows) {
        SCOPED_TRACE(after);
        // Stands before planes so that it outlives the painters, which count in it from other
        // threads.
        std::atomic<int> wholes{0};
        PlanetPlanes planes({[&] { return std::make_unique<Blank>(wholes); }, {}, 1, 0, 58}, TernaRadius, 32);
        BodyView view;
        view.towardsSun = {0, 0, 1};
        TVector<double> place{0, 0, 1};
        // From 80 to 42 it takes about 152 steps of 0.25 kilometres. Each is 50 milliseconds for
        // the planes but little more than 3 on the clock, so the test runs far faster than the
        // flight.
        const auto fly = [&](double from, double to) { // kilometres, 5 a second
            constexpr double time = 0.05;
            const int frames = static_cast<int>(std::abs(to - from) / 5 / time);
            for (int i = 0; i <= frames; ++i) {
                view.camera = place * (TernaRadius + std::lerp(from, to, double(i) / frames));
                planes.Follow(view, time);
                std::this_thread::sleep_for(std::chrono::milliseconds(3)); // somebody else paints
            }
        };
        fly(80, 42);
        EXPECT_LT(planes.GetCameraHeight(), 50) << "coasts don't wait for what isn't seen";
        // Whole squares that were begun on the way down don't count for the way up.
        const int before = wholes;
        place = {std::sin(aside), 0, std::cos(aside)};
        view.towardsSun = TVector<double>{std::sin(sun), 0, std::cos(sun)}.ToFloat();
        fly(42, 57);
        EXPECT_EQ(planes.GetCameraHeight() > 58, isOldOneBetter) << "the one from the way down";
        EXPECT_GT(wholes, before) << "and a finer one is being painted";
    }
}

// Else they would be too coarse for it when they are done.
TEST_F(Painted, SquaresAreForWhereAFallingShipWillBe) {
    // Is done at once, so that only the planes' choice of height decides what is shown.
    struct Blank : SquarePainter {
        void Paint(const Square& square, std::span<std::uint32_t>, std::atomic<int>& nextStrip,
                   const std::atomic<bool>&) const override {
            nextStrip = square.size / StripHeight + 1;
        }
    };
    PlanetPlanes planes({[] { return std::make_unique<Blank>(); }, {}, 1, 0}, TernaRadius, 32);
    BodyView view;
    view.towardsSun = {0, 0, 1};
    constexpr double step = 0.4; // kilometres: 8 a second
    for (double height = 100; height > 40; height -= step) {
        view.camera = {0, 0, TernaRadius + height};
        planes.Follow(view, 0.05f);
        std::this_thread::sleep_for(std::chrono::milliseconds(5)); // somebody else paints
        // The first 30 kilometres are for getting started. After that the square in use may be
        // meant for at most 15 percent more than the ship's height, which is 57.5 at 50
        // kilometres.
        if (height < 70) {
            EXPECT_LT(planes.GetCameraHeight(), 1.15 * height);
        }
    }
}

// Draws the same view from just above and just below 75 kilometres, where the ground takes over,
// and asks that the upper picture is sharp and that both are equally light in each part.
TEST_F(Planes, LookAsTheGroundDoesWhereItTakesOver) {
    const TVector<double> place = SphericalToDirection({1.05, 5.76}); // mountains
    up = place.ToFloat();
    const auto look = [&](double height) {
        const TVector<double> camera = place * (TernaRadius + height);
        game->starSystem->PrepareSurfaceAt(camera);
        for (int frame = 0; frame < 20; ++frame)
            Draw(camera, camera + TVector<double>{-place.z, -0.4, place.x} - place * 0.5);
        return Save(height > 75 ? "planes_globe.png" : "planes_ground.png");
    };
    const Picture globe = look(75.1), ground = look(74.9);
    int sharpness = 0, pixels = 0; // how much each pixel differs from those beside it
    for (UINT y = globe.height / 2; y < globe.height; ++y)
        for (UINT x = 1; x + 1 < globe.width; ++x, ++pixels)
            sharpness += std::abs(2 * int(globe.At(x, y) >> 8 & 255) - int(globe.At(x - 1, y) >> 8 & 255) -
                                  int(globe.At(x + 1, y) >> 8 & 255));
    EXPECT_GT(sharpness, 3 * pixels) << "half of it is a picture that is too coarse for the screen";
    // The way between both moves what is seen by a pixel or so: larger ones don't notice.
    constexpr UINT large = 16;
    const auto mean = [](const Picture& picture, UINT left, UINT top) { // of the green
        double sum = 0;
        for (UINT y = 0; y < large; ++y)
            for (UINT x = 0; x < large; ++x)
                sum += picture.At(left + x, top + y) >> 8 & 255;
        return sum / (large * large);
    };
    double difference = 0;
    int count = 0;
    // Blocks that don't fit into the picture whole are left out at its right and lower edges.
    for (UINT y = 0; y + large <= globe.height; y += large)
        for (UINT x = 0; x + large <= globe.width; x += large, ++count)
            difference += std::abs(mean(globe, x, y) - mean(ground, x, y));
    EXPECT_LT(difference / count, 3) << "more is other light on the hills";
}

// Between coasts the ground near by is seen from low down, but no longer from up there.
TEST_F(Planes, AreWholeForWhoeverRisesFromWhereAGameBegan) {
    // Both pictures are drawn from 70 kilometres. They differ only in the height the surface was
    // made ready for, so the one prepared at 3 has to do with what it has.
    const TVector<double> place = SphericalPosition{0.21, 1.397, 1}.ToPoint(); // woods and meadows
    // The camera looks straight down at the planet's middle, so an up along place would give no
    // direction for the top of the picture.
    up = {0, 1, 0};
    const auto rise = [&](double from) { // before there is time to paint anything
        game->starSystem->PrepareSurfaceAt(place * (TernaRadius + from));
        for (int frame = 0; frame < 3; ++frame)
            Draw(place * (TernaRadius + 70), {});
        return Save("planes_from" + std::to_string(int(from)) + ".png");
    };
    const Picture low = rise(3), high = rise(70);
    double difference = 0;
    for (std::size_t i = 0; i < low.pixels.size(); ++i)
        difference += Difference(low.pixels[i], high.pixels[i]);
    EXPECT_LT(difference / double(low.pixels.size()), 2);
}

// On mountains of ice, above and below the heights in which the ground's own picture comes out.
TEST_F(Planes, HaveTheLightOfTheGroundAtAnyHour) {
    const TVector<double> place = SphericalToDirection({0.75, 1.658}), north{0, 1, 0};
    TVector<double> east;
    north.Cross(east, place).Normalize();
    up = north.ToFloat();
    for (const double degrees : {4.0, 15.0, 70.0}) {
        const double sun = degrees * std::numbers::pi / 180;
        // SunDirection is the way the light travels, down and away from east, so the sun stands
        // the given degrees above the horizon. At 4 degrees the downward part is only 0.07.
        // UpdateLight has to follow, or the old light would stay.
        game->world->FindLocationSystem("Alba")->SunDirection =
            (place * -std::sin(sun) - east * std::cos(sun)).ToFloat();
        game->UpdateLight();
        double mean[2] = {}; // of the green
        // The flag also picks the mean: 0 is for the planes at 63 kilometres, 1 for the ground at
        // 47.
        for (const bool isNear : {false, true}) {
            const TVector<double> camera = place * (TernaRadius + (isNear ? 47 : 63));
            game->starSystem->PrepareSurfaceAt(camera);
            for (int frame = 0; frame < 5; ++frame)
                Draw(camera, {});
            const Picture picture = Save("planes_light" + std::to_string(int(degrees)) +
                                         (isNear ? "_ground.png" : "_planes.png"));
            for (const std::uint32_t pixel : picture.pixels)
                mean[isNear] += double(pixel >> 8 & 255) / double(picture.pixels.size());
        }
        EXPECT_NEAR(mean[0], mean[1], 20) << degrees;
    }
}

// What is painted beside the game while a ship flies is what a player finds who begins there. One who looks
// away sees it in reflections, until he turns round.
TEST_F(Planes, ArePaintedWhileTheCameraMoves) {
    const TVector<double> from = SphericalToDirection({1.05, 5.5}) * (TernaRadius + 150),
                          to = SphericalToDirection({1.05, 5.76}) * (TernaRadius + 150);
    // The reflections may be missing from a single frame, which is why two are drawn before the
    // wanted picture is taken.
    const auto draw = [&] {
        game->N5aApplication::Tick(0); // reflections aren't drawn in each frame
        Draw(to, {});
        return Read();
    };
    for (const auto seen : {TarnLocation::View::Everything, TarnLocation::View::BodiesOnly}) {
        SCOPED_TRACE(seen);
        mode = seen;
        game->starSystem->PrepareSurfaceAt(to);
        draw();
        const Picture wanted = draw();
        // Draws a new frame at each call, which also keeps the game asking for what is to be
        // painted. One pixel in 7 is compared, and up to 500 of these may be off by more than 12.
        const auto differs = [&] {
            const Picture now = draw();
            int count = 0;
            for (std::size_t i = 0; i < now.pixels.size(); i += 7)
                count += Difference(now.pixels[i], wanted.pixels[i]) > 12;
            return count > 500;
        };
        game->starSystem->PrepareSurfaceAt(from);
        EXPECT_TRUE(differs()) << "it isn't painted yet";
        // This is only a limit for slow machines. The loop ends as soon as the picture is right,
        // and isOther keeps the result of the last comparison.
        const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(5);
        bool isOther = true;
        while (isOther && std::chrono::steady_clock::now() < end) {
            // Whoever paints comes last: without a pause the drawing would take all processors.
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
            isOther = differs();
        }
        EXPECT_FALSE(isOther);
    }
}
