/*
 * Writes small folders of planets, with a planet.ini and pictures that are mostly of one or two
 * colours, builds maps, globes, landscapes and rings from them and checks heights, colours or
 * drawn pixels. What the files say has to be there before an object is made of them, so tests that
 * change a key or a picture make their objects anew. The fixture gives each test an empty folder
 * and the means to paint, draw and read back. Ground maps take the planet's radius in metres,
 * globes and cameras in kilometres.
 */
#include "engine/core/spherical.h"
#include "planets/facing_picture.h"
#include "planets/forest.h"
#include "planets/global_texture.h"
#include "planets/globe_colours.h"
#include "planets/globe_kinds.h"
#include "planets/landscape.h"
#include "planets/mountain_surface.h"
#include "planets/planet_painter.h"
#include "planets/rings.h"
#include "platform/files.h"
#include "tests/universe/stage.h"

#include <array>
#include <fstream>
#include <functional>

// Folders of planets by somebody who has never seen ours.

namespace {

// Pictures painted here are squares of 64 pixels, so columns and rows in the tests are out of 64
// and the middle is at 32.
class OwnPlanet : public Stage {
protected:
    static constexpr int Side = 64;

    void SetUp() override {
        Stage::SetUp();
        // One for each: what is read of a planet's settings stays known by their path.
        const auto* const test = testing::UnitTest::GetInstance()->current_test_info();
        folder = (start / "own_planets" / test->name()).string() + '/';
        // An earlier run may have left files here, which would stand in for those that a test
        // means to be missing.
        std::filesystem::remove_all(folder);
        std::filesystem::create_directories(folder);
    }
    void WriteKey(const char* key, const std::string& value, const char* section = "COMMON") const {
        WriteProfileString(folder + "planet.ini", section, key, value);
    }
    // By column and row.
    std::string Paint(const char* name, const std::function<std::uint32_t(int, int)>& colourAt) const {
        // Row by row: pixel 65 is in column 1 of row 1. The path is given back so that it can go
        // straight into a key.
        std::vector<std::uint32_t> pixels;
        for (int i = 0; i < Side * Side; ++i)
            pixels.push_back(colourAt(i % Side, i / Side));
        WriteTga(folder + name, Side, Side, pixels);
        return folder + name;
    }
    std::string Paint(const char* name, std::uint32_t colour) const {
        return Paint(name, [=](int, int) { return colour; });
    }
    // The camera looks at the planet's centre with the sun behind it, so the middle of the picture
    // is fully lit. It can't be at the centre itself, from where there is no direction to look in.
    void Draw(const TVector<double>& camera, const std::function<void(const BodyView&)>& draw) {
        BodyView view;
        view.camera = camera;
        view.toEye = LookTo(-camera.ToFloat());
        view.projection = Lens(0.005, 4e6);
        NormalizeFloatVector(view.towardsSun, camera.ToFloat());
        DevBeginScene();
        DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
        draw(view);
        DevEndScene();
    }
    // All three rock layers share one picture, so only the dust and the rock can differ. The
    // globe's picture is laid once round the whole moon.
    void PaintMoon(std::uint32_t globe, std::uint32_t dust, std::uint32_t rock) const {
        WriteKey("GlobalTex0", Paint("globe.tga", globe));
        WriteKey("GlobalTexIsMap", "1");
        Paint("GlobalInfoMap.tga", 0xFF808080);
        WriteKey("GlobalHeightMap", "Universe\\Alba\\Pebble\\craters.tga");
        WriteKey("MountainsTex0", Paint("dust.tga", dust));
        for (const char* key : {"MountainsTex1", "MountainsTex2", "MountainsTex3"})
            WriteKey(key, Paint("rock.tga", rock));
    }
    Picture LookAtMoon(double height) { // kilometres
        constexpr double radius = 900;
        // Made anew with each call, so that keys and pictures changed since the last one count.
        const GroundMap map(folder, radius * 1000, GroundMap::Rock);
        const MountainSurface surface(folder, map);
        const auto rock = MakeRockGlobe(folder, radius);
        Draw({0, 0, -radius - height}, [&](const BodyView& view) {
            // The states have to last until the globe is drawn, since the surface is bound through
            // them.
            StateScope states;
            surface.Bind(states);
            rock->SetConstants(surface.GetLook(height));
            rock->Draw(view);
        });
        return Read();
    }
    // Along the middle row, where one of both outshines the other.
    int CountChangesFromRedToBlue() {
        const Picture picture = Read();
        int changes = 0;
        bool isRed = false;
        for (UINT x = 0; x < Width; ++x) {
            // A pixel counts as red or blue only when one leads by more than 30. Those between
            // keep the last answer, so a blurred border counts once: leads of 50, 10 and -40 make
            // one change, and so do 50 and -40.
            const int more =
                int(picture.At(x, Height / 2) >> 16 & 255) - int(picture.At(x, Height / 2) & 255);
            changes += isRed && more < -30;
            isRed = more > 30 || (isRed && more >= -30);
        }
        return changes;
    }

    std::string folder;
};

} // namespace

TEST_F(OwnPlanet, IsAsHighAsItsMapSays) {
    // Red scales the height: 0xCC is 204 of 255, and that part of 5000 is 4000. Green 0x40 puts
    // the ground below the sea: (2 * 64 / 255 - 1) * 5000 is -2490. Noise adds up to 625, of which
    // 0x40 gives 157. Blue stands for the woods, and alpha changes nothing, as the last row shows.
    const struct {
        std::uint32_t map, noise; // 0 for none
        double height;
        bool hasWoods;
    } rows[] = {{0xFFFFFFFF, 0, 5000, true},          {0xFFFFFFFF, 0xFFFFFFFF, 5625, true},
                {0xFFFFFFFF, 0xFF404040, 5157, true}, {0xFFCCFF00, 0, 4000, false},
                {0xFFFF40FF, 0, -2490, true},         {0x00CCFF00, 0, 4000, false}};
    for (const auto& [map, noise, height, hasWoods] : rows) {
        SCOPED_TRACE(testing::Message() << std::hex << map << ' ' << noise);
        Paint("GlobalInfoMap.tga", map);
        WriteKey("NoiseTex", noise ? Paint("noise.tga", noise) : "");
        const GroundMap ground(folder, TernaRadius * 1000);
        // The map has one colour all over, so any direction would do.
        const GroundMap::Place place = GroundMap::PlaceOf({0.6, 0.3, 0.2});
        EXPECT_NEAR(ground.HeightAt(place), height, 1);
        EXPECT_LE(ground.HeightAt(place), ground.GetHighest() + 1);
        EXPECT_EQ(ground.CoverAt(place) > 0.1, hasWoods);
    }
}

TEST_F(OwnPlanet, MayHaveAMapOfAnyShape) {
    // Neither side is a power of two, and it is three times as wide as it is high. The colour is
    // the one that means 4000 metres above.
    WriteTga(folder + "GlobalInfoMap.tga", 30, 10, std::vector<std::uint32_t>(300, 0xFFCCFF00));
    EXPECT_NEAR(GroundMap(folder, TernaRadius * 1000).HeightAt(GroundMap::PlaceOf({0.6, 0.3, 0.2})), 4000, 1);
}

// A road through a wood: half of its square is painted.
TEST_F(OwnPlanet, HasNoTreesOnItsRoads) {
    const std::string terna = "Universe/Alba/Terna/";
    std::filesystem::copy(terna + "GlobalInfoMap.tga", folder);
    std::filesystem::copy(terna + "planet.ini", folder);
    std::filesystem::copy(terna + "forest", folder + "forest");
    WriteKey("Location0_Latitude", "12", "SPECIAL LOCATIONS");
    WriteKey("Location0_Longitude", "80", "SPECIAL LOCATIONS");
    WriteKey("Location0_HeightMap", "", "SPECIAL LOCATIONS");
    // Alpha tells what is painted: the western half covers the ground, and the eastern one leaves
    // it as it is.
    WriteKey("Location0_Texture",
             Paint("road.tga", [](int x, int) { return x < Side / 2 ? 0xFF808080 : 0x00808080; }),
             "SPECIAL LOCATIONS");
    const GroundMap map(folder, TernaRadius * 1000);
    Forest forest(folder, map, TernaRadius);
    const auto at = [](double east) { // degrees
        // The first angle counts from the pole, so a latitude of 12 degrees becomes 78. The factor
        // turns degrees into radians.
        return SphericalToDirection({78 * 0.0174532925, (80 + east) * 0.0174532925});
    };
    // Trees stand round the place that is followed, so this comes before any question about them.
    forest.Follow(at(0) * (TernaRadius + 0.6), 100000);
    const auto hasTrees = [&](double east) {
        return forest.HasTreeAt(
            {at(east) * (TernaRadius * 1000 + map.HeightAt(GroundMap::PlaceOf(at(east)))), 400});
    };
    // On a radius of 6000 kilometres this is about 610 metres west of the middle. With 400 metres
    // round each place, neither question reaches over the road's edge.
    EXPECT_FALSE(hasTrees(-0.006));
    EXPECT_TRUE(hasTrees(0.006));
}

// It is painted. The grain, which moves coasts, doesn't flood low land.
TEST_F(OwnPlanet, NeedsNoPictureOfItsGlobe) {
    Paint("GlobalInfoMap.tga", 0xFF669200); // low land
    WriteKey("NoiseTex", Paint("noise.tga", 0xFF404040));
    const GroundMap map(folder, TernaRadius * 1000);
    // The globe's picture is prepared before it is loaded, with the same folder, map and radius,
    // as no key names one.
    PrepareGlobalTexture({}, folder, map, TernaRadius);
    const auto globe = MakeLandGlobe(folder, TernaRadius, LoadGlobalTexture(folder, map, TernaRadius));
    Draw({0, 0, -1.3 * TernaRadius}, [&](const BodyView& view) { globe->Draw(view); });
    const std::uint32_t middle = Save("no_picture.png").At(Width / 2, Height / 2);
    // Land has more green than blue, and a flooded place would be the other way round.
    EXPECT_GT(middle >> 8 & 255, middle & 255) << std::hex << middle;
}

// A high plain is no mountain: it is green up to the ice, unless no trees grow so high.
TEST_F(OwnPlanet, MayBeNothingButLand) {
    Paint("GlobalInfoMap.tga", 0xFFFFFFFF);
    for (const bool hasTrees : {true, false}) {
        // The whole globe is 5000 metres high, so a tree line at 2300 lies far below all of it.
        WriteKey("TreeLine", hasTrees ? "" : "2300");
        const GroundMap map(folder, TernaRadius * 1000);
        constexpr int size = 64;
        const std::vector<std::uint32_t> globe = PlanetPainter(folder, map, TernaRadius).PaintGlobe(size);
        for (const int degrees : {0, 45, -45}) {
            // The first pixel of a row: 45 degrees are 16 of the 64 rows, which leads to row 48,
            // and -45 to row 16.
            const std::uint32_t seen = globe[std::size_t(size / 2 + degrees * size / 180) * size];
            EXPECT_EQ((seen >> 8 & 255) > std::max(seen >> 16 & 255, seen & 255) + 10, hasTrees) << degrees;
        }
    }
}

// Its picture is blue where the sea is, and a little beyond. Near by there is nothing blue on land.
TEST_F(OwnPlanet, HasAShoreInTheColoursOfItsLand) {
    // Green is full in the west, which is land, and 0 in the east, which is sea.
    Paint("GlobalInfoMap.tga", [](int x, int) { return x < Side / 2 ? 0xFFFFFF00 : 0xFFFF0000; });
    const GroundMap map(folder, TernaRadius * 1000);
    constexpr std::uint32_t land = 0x804020, sea = 0x40A0FF;
    for (const bool hasAlpha : {false, true}) {
        SCOPED_TRACE(hasAlpha);
        // The picture has land only in columns 1 to 30, though the map has it in 0 to 31. Alpha,
        // where there is any, follows the map's coast and not the picture's.
        WriteKey("GlobalTex", Paint("globe.tga", [&](int x, int) {
                     return (x < Side / 2 - 1 && x > 0 ? land : sea) |
                            (x < Side / 2 || !hasAlpha ? 0xFF000000 : 0x40000000);
                 }));
        const GlobeColours colours(folder, map);
        const auto at = [&](double column) { return colours.At({column / Side, 0.5, 0}); };
        // Alpha is taken from the result itself, so this compares nothing but the colours. The
        // next lines ask for alpha: more than half is land.
        EXPECT_EQ(at(Side / 4 + 0.5), land | at(Side / 4 + 0.5) >> 24 << 24);
        EXPECT_GT(at(Side / 4 + 0.5) >> 24, 127u);
        EXPECT_LT(at(Side * 3 / 4 + 0.5) >> 24, 127u);
        // The last column of land, the first of the sea and one farther out. All are blue in the
        // picture, yet they have to show the land's colour.
        for (const int column : {Side / 2 - 1, Side / 2, Side / 2 + 6})
            EXPECT_EQ(at(column + 0.5) & 0xFFFFFF, land) << column;
    }
}

// Shallow water reaches farther into its picture than into the map.
TEST_F(OwnPlanet, HasNoWatersColourOnItsLand) {
    Paint("GlobalInfoMap.tga", [](int x, int) { return x < Side / 2 ? 0xFFFFFF00 : 0xFFFF0000; });
    const GroundMap map(folder, TernaRadius * 1000);
    constexpr std::uint32_t land = 0xFF606030, shallow = 0xFF40C0C0, deep = 0xFF103060;
    // Land fills columns 1 to 25 and shallow water column 0 and 26 to 34. The map's land goes up
    // to 31, so several of its columns are shallow in the picture.
    WriteKey("GlobalTex", Paint("globe.tga", [](int x, int) {
                 return x > 0 && x < Side / 2 - 6 ? land : x < Side / 2 + 3 ? shallow : deep;
             }));
    const GlobeColours colours(folder, map);
    for (int column = 0; column < Side / 2; ++column)
        EXPECT_EQ(colours.At({(column + 0.5) / Side, 0.5, 0}) | 0xFF000000, land) << column;
}

// North is at its lower edge, whatever kind of file it is. What can't be read is painted, for all who ask.
TEST_F(OwnPlanet, HasOneColourFromAfarAndFromNearBy) {
    Paint("GlobalInfoMap.tga", 0xFF809200);
    const GroundMap map(folder, TernaRadius * 1000);
    constexpr int width = 100, height = 60;
    constexpr std::uint32_t north = 0xFFC06020, south = 0xFF2060A0;
    std::vector<std::uint32_t> pixels(width * height, north);
    // The first 30 of the 60 rows are the north, which is read at v = 0.8 below, and the rest are
    // the south, at 0.2.
    std::fill(pixels.begin() + width * height / 2, pixels.end(), south);
    const std::string tga = folder + "globe.tga", dds = folder + "globe.dds";
    ASSERT_TRUE(WriteTga(tga, width, height, pixels));
    SetThreadTextureOptions(TextureFileLevels | TextureQualityFull | TextureKeepDXT);
    // Reads the same picture in both ways, as near by and as from afar, and wants the same colour
    // from each at two latitudes.
    const auto expect = [&](const std::string& path, std::uint32_t atNorth, std::uint32_t atSouth) {
        SCOPED_TRACE(path);
        WriteKey("GlobalTex", path);
        LoadGlobalTexture(folder, map, TernaRadius);
        const GlobeColours colours(folder, map);
        const SurfacePicture painted(LoadGlobalImage(folder, map));
        ASSERT_TRUE(painted);
        for (const auto& [v, colour] : {std::pair{0.8, atNorth}, {0.2, atSouth}}) {
            const N5mVector seen = painted.SampleSmoothly(0.4, v) * 255;
            const std::uint32_t near = colours.At({0.4, v, 0});
            for (const auto& [shift, channel] : {std::pair{16, seen.x}, {8, seen.y}, {0, seen.z}}) {
                // A format with five bits for a channel has steps of about 8, so no more can be
                // asked for.
                EXPECT_NEAR(near >> shift & 255, colour >> shift & 255, 8) << v << ' ' << shift;
                EXPECT_NEAR(channel, colour >> shift & 255, 8) << v << ' ' << shift;
            }
        }
    };
    expect(tga, north, south);
    // The order matters: the file of the last format, with four bytes for each pixel, is the one
    // that is taken apart below.
    for (const std::uint32_t code : {ImageDXT1, ImageDXT3, ImageDXT5, ImageRGB565, ImageARGB32}) {
        const TextureHolder texture(LoadTextureFileEx(tga.c_str(), 2, code, 1));
        ASSERT_EQ(D3DXSaveTextureToFile(dds.c_str(), D3DXIFF_DDS, texture.get()), S_OK);
        expect(dds, north, south);
    }
    std::string file = *ReadWholeFile(dds);
    constexpr std::size_t header = 128, flags = 80, alphaMask = 104;
    // The header no longer speaks of alpha and its mask is 0, so the zeros in each fourth byte
    // must not make the picture transparent.
    file[flags] = 0x40; // nothing but colours
    file.replace(alphaMask, 4, 4, '\0');
    for (std::size_t alpha = header + 3; alpha < file.size(); alpha += 4)
        file[alpha] = 0;
    WriteWholeFile(dds, file);
    expect(dds, north, south);

    // These seven numbers replace those from the flags to the alpha mask. In the first row the two
    // bytes are 0xFCFF: red and blue are 31 of 31 and green is 7 of 31, which is 0x39 of 0xFF. The
    // float is 0.5, and its length is given because its zeros would end the string.
    const struct {
        std::uint32_t layout[7]; // flags, a name, bits and masks
        std::string pixel;
        std::uint32_t seen;
    } rows[] = {{{0x41, 0, 16, 0x7C00, 0x3E0, 0x1F, 0x8000}, "\xFF\xFC", 0xFF39FF},
                {{0x20000, 0, 8, 0xFF, 0, 0, 0}, "\x60", 0x606060},
                {{4, 114, 0, 0, 0, 0, 0}, {"\0\0\0\x3F", 4}, 0x808080}}; // floats
    for (const auto& [layout, pixel, seen] : rows) {
        std::string other = file.substr(0, header);
        std::memcpy(&other[flags], layout, sizeof layout);
        for (int i = 0; i < width * height; ++i)
            other += pixel;
        WriteWholeFile(dds, other);
        expect(dds, seen, seen);
    }

    // The key still names this file, which now ends long before its last row. So the globe has to
    // be painted, with more green than blue.
    WriteWholeFile(dds, file.substr(0, 1000));
    LoadGlobalTexture(folder, map, TernaRadius);
    const std::uint32_t painted = GlobeColours(folder, map).At({0.4, 0.5, 0});
    EXPECT_GT(painted >> 8 & 255, (painted & 255) + 20) << std::hex << painted;
}

TEST_F(OwnPlanet, MayShareItsFolder) {
    // Mixes the colours of a hundred places into one number. Each step multiplies by 31, so
    // colours that change places change the sum, too.
    const auto colourOf = [&](const GroundMap& map) {
        std::uint32_t sum = 0;
        const GlobeColours colours(folder, map);
        for (int i = 0; i < 100; ++i)
            sum = sum * 31 + colours.At({(i % 10 + 0.5) / 10, (i / 10 + 0.5) / 10, 0});
        return sum;
    };
    std::vector<std::unique_ptr<GroundMap>> maps;
    std::vector<std::uint32_t> colours;
    // All maps are kept alive and asked a second time after the last one is made. A picture shared
    // by them would then have the last one's colours.
    for (const int number : {1, 2, 3}) {
        maps.push_back(std::make_unique<GroundMap>(folder, TernaRadius * 1000, GroundMap::Ground, number));
        PrepareGlobalTexture({.size = 64}, folder, *maps.back(), TernaRadius);
        LoadGlobalTexture(folder, *maps.back(), TernaRadius);
        colours.push_back(colourOf(*maps.back()));
    }
    for (std::size_t i = 0; i < maps.size(); ++i)
        EXPECT_EQ(colourOf(*maps[i]), colours[i]) << i;
}

// What is seen from afar serves near by, too, when nothing else is named.
TEST_F(OwnPlanet, MayHaveNothingButPicturesFromAfar) {
    constexpr std::uint32_t land = 0xFF804020;
    Paint("GlobalInfoMap.tga", 0xFF809200);
    WriteKey("SmallGlobalTex", Paint("small.tga", land));
    const GroundMap map(folder, TernaRadius * 1000);
    PrepareGlobalTexture({.mode = GlobalTextureSettings::PaintOtherSizes}, folder, map, TernaRadius);
    // The picture's alpha isn't of interest, so it is set on the side that is read.
    EXPECT_EQ(GlobeColours(folder, map).At({0.5, 0.5, 0}) | 0xFF000000, land);
    // The globe's own key falls back on the small picture, but the poles must not take it for
    // theirs.
    for (const char* key : {"GlobalTex0", "PoleTex", "PoleTex0", "PoleTex1"})
        EXPECT_EQ(ReadPlanetPicture(folder, key).empty(), std::string(key) != "GlobalTex0") << key;
}

TEST_F(OwnPlanet, MayHaveItsBumpsInAnyKindOfFile) {
    Paint("GlobalInfoMap.tga", 0xFF809200);
    // The highest value of x ^ y is 63, and four times that is 252, so no channel runs over into
    // the next.
    const std::string tga = Paint("bumps.tga", [](int x, int y) { return 0xFF000000 | 0x040404u * (x ^ y); }),
                      dds = folder + "bumps.dds";
    const TextureHolder texture(LoadTextureFileEx(tga.c_str(), 2, ImageARGB32, 1));
    ASSERT_EQ(D3DXSaveTextureToFile(dds.c_str(), D3DXIFF_DDS, texture.get()), S_OK);
    const auto heightWith = [&](const std::string& bumps) {
        WriteKey("NoiseTex", bumps);
        return GroundMap(folder, TernaRadius * 1000).HeightAt({0.3001, 0.4002, 0});
    };
    // Comes first for a reason: if no bumps were read at all, both kinds of file would agree as
    // well.
    EXPECT_NE(heightWith(tga), heightWith(""));
    EXPECT_EQ(heightWith(tga), heightWith(dds));
}

// They look alike: a file's first row is its upper one.
TEST_F(OwnPlanet, MayHaveItsAirItsPolesAndItsRingsInAnyKindOfFile) {
    // Green grows with the row and blue with the column, so no two pixels are alike and a picture
    // turned over or shifted can't pass.
    const std::string tga = Paint("any.tga", [](int x, int y) { return 0xFF400000u | y << 10 | x << 2; }),
                      dds = folder + "any.dds";
    const TextureHolder texture(LoadTextureFileEx(tga.c_str(), 2, ImageARGB32, 1));
    ASSERT_EQ(D3DXSaveTextureToFile(dds.c_str(), D3DXIFF_DDS, texture.get()), S_OK);
    const struct {
        const char* key;
        std::function<TextureHolder()> load;
    } rows[] = {{"AtmTex0", [&] { return LoadPlanetTexture(folder, "AtmTex0", false); }},
                {"AtmTex1",
                 [&] {
                     return LoadAirTexture(folder, "AtmTex1", {1, 1, 1});
                 }},
                {"PoleTex", [&] { return LoadPoleTexture(folder); }},
                {"RingsTex0", [&] { return LoadPlanetTexture(folder, "RingsTex0"); }}};
    for (const auto& [key, load] : rows) {
        // Gives back no pixels when the picture can't be loaded or locked.
        const auto read = [&](const std::string& path) {
            WriteKey(key, path);
            const TextureHolder picture = load();
            std::vector<std::uint32_t> pixels;
            void* bits = nullptr;
            UINT pitch = 0;
            D3DSURFACE_DESC level{};
            if (!picture || FAILED(picture->GetLevelDesc(0, &level)) ||
                FAILED(DevLockTexture(picture.get(), 0, bits, pitch)))
                return pixels;
            for (UINT y = 0; y < level.Height; ++y) {
                // A row in memory may be longer than its pixels, so each is found by the pitch and
                // only its width is copied.
                const auto* const row =
                    reinterpret_cast<const std::uint32_t*>(static_cast<const char*>(bits) + y * pitch);
                pixels.insert(pixels.end(), row, row + level.Width);
            }
            DevUnlockTexture(picture.get(), 0);
            return pixels;
        };
        const std::vector<std::uint32_t> pixels = read(tga);
        // Without this two pictures that both failed to load would be taken for alike.
        EXPECT_GE(pixels.size(), std::size_t{Side * Side}) << key;
        EXPECT_TRUE(pixels == read(dds)) << key;
    }
}

TEST_F(OwnPlanet, MayHaveCoastsAcrossThePicturesEdge) {
    Paint("GlobalInfoMap.tga", 0xFFFFFF00);
    const GroundMap map(folder, TernaRadius * 1000);
    constexpr std::uint32_t land = 0x804020;
    for (const int step : {1, -1}) {
        WriteKey("GlobalTex", Paint("globe.tga", [&](int x, int y) {
                     // The eastern half is moved by one row. The coasts therefore jump in the
                     // middle and again where the right edge meets the left one, down for one step
                     // and up for the other.
                     const int row = y + (x < Side / 2 ? 0 : step);
                     return row >= Side / 4 && row < Side * 3 / 4 ? 0xFF000000 | land : 0x4040A0FF;
                 }));
        EXPECT_EQ(GlobeColours(folder, map).At({0.5 / Side, 0.5, 0}) & 0xFFFFFF, land);
    }
}

// Colours that are all equally light lie on no line from dark to light. No picture has to be square.
TEST_F(OwnPlanet, KeepsTheColoursOfItsGround) {
    Paint("GlobalInfoMap.tga", 0xFFFFFFFF);
    constexpr std::uint32_t colours[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF};
    // With this one 4095 pixels are left, 1365 of each colour, and their mean is 0x555555 as well.
    std::vector<std::uint32_t> ground{0xFF555555}; // the rest of equal parts
    for (std::size_t i = 1; i < Side * Side; ++i)
        ground.push_back(colours[i % 3]);
    WriteTga(folder + "tert.tga", 2 * Side, Side / 2, ground);
    const GroundMap map(folder, TernaRadius * 1000);
    Landscape landscape(Landscape::Earth, folder, map, TernaRadius);
    // The ground is 5 kilometres high here, so the camera is 30 metres above it.
    const TVector<double> place = SphericalToDirection({1.2, 0.7}) * (TernaRadius + 5.03);
    landscape.Follow(place, 100);
    Draw(place, [&](const BodyView& view) { landscape.Draw(view); });
    const Picture picture = Save("own_colours.png");
    const auto isColoured = [](std::uint32_t pixel) {
        // Red and blue parts are counted. Where the ground had turned grey both channels would be
        // alike.
        return std::abs(int(pixel >> 16 & 255) - int(pixel & 255)) > 30;
    };
    EXPECT_GT(std::ranges::count_if(picture.pixels, isColoured), 50000);
}

// Unless their pictures show the whole globe.
TEST_F(OwnPlanet, RepeatsItsPicture) {
    // Each repetition brings one change from red to blue, so counting them tells how often the
    // picture is laid round the globe.
    WriteKey("GlobalTex0",
             Paint("tile.tga", [](int x, int) { return x < Side / 2 ? 0xFFFF2020 : 0xFF2020FF; }));
    WriteKey("GlobalTex1", Paint("near.tga", 0xFF00FF00));
    Paint("GlobalInfoMap.tga", 0xFF808080);
    constexpr double radius = 900;
    for (const bool isMap : {false, true}) {
        SCOPED_TRACE(isMap);
        WriteKey("GlobalTexIsMap", isMap ? "1" : "");
        const int repeats = isMap ? 1 : 4; // on half the globe
        const auto gas = MakeGasGlobe(folder, radius);
        Draw({0, 0, -4 * radius}, [&](const BodyView& view) {
            gas->SetConstants(GetGasLook(3 * radius, radius, {1, 1, 1}, {}));
            gas->Draw(view);
        });
        // One more or less is allowed, as a repetition may be cut off at the globe's rim.
        EXPECT_NEAR(CountChangesFromRedToBlue(), repeats, 1);

        LookAtMoon(3 * radius);
        EXPECT_NEAR(CountChangesFromRedToBlue(), repeats, 1);
        // From 27 kilometres the green picture is seen over the other one, but not if that is a
        // map of the whole globe.
        const std::uint32_t near = LookAtMoon(0.03 * radius).At(Width / 2, Height / 2);
        EXPECT_EQ((near >> 8 & 255) > (near & 255) + 40 && (near >> 8 & 255) > (near >> 16 & 255) + 40,
                  !isMap)
            << std::hex << near;
    }
}

// It is grey then, and no black hole in the sky.
TEST_F(OwnPlanet, MayBeAGiantWithoutPictures) {
    constexpr double radius = 1000;
    const auto gas = MakeGasGlobe(folder, radius);
    Draw({0, 0, -3 * radius}, [&](const BodyView& view) {
        gas->SetConstants(GetGasLook(2 * radius, radius, {1, 1, 1}, {}));
        gas->Draw(view);
    });
    EXPECT_GT(Read().At(Width / 2, Height / 2) & 255, 60u);
}

// The first of its layers is the darkest: the others aren't burnt.
TEST_F(OwnPlanet, MayBeAMoonWithDarkDust) {
    // The rock is six times as light as the dust, so if the dust alone set the scale the rock
    // would be far beyond white.
    PaintMoon(0xFF808080, 0xFF202020, 0xFFC0C0C0);
    const Picture picture = LookAtMoon(30);
    EXPECT_EQ(std::ranges::count(picture.pixels, 0xFFFFFF, [](D3DCOLOR pixel) { return pixel & 0xFFFFFF; }),
              0);
    EXPECT_GT(picture.At(Width / 2, Height / 2) & 255, 30u);
}

// What several of its pictures have of a colour is seen once. Grey rocks stay grey.
TEST_F(OwnPlanet, MayBeAColouredMoon) {
    constexpr std::uint32_t grey = 0xFF808080, brown = 0xFF905030;
    // In brown red is three times blue, 144 to 48. A brown globe with brown dust must still show
    // 3, where multiplying both would give 9.
    const struct {
        std::uint32_t globe, dust, rock, near; // 0: the globe's
    } rows[] = {{brown, brown, 0xFF704028, 0},
                {grey, brown, grey, 0},
                {brown, grey, grey, 0},
                {brown, brown, brown, grey},
                {grey, brown, brown, brown}};
    for (const auto& [globe, dust, rock, near] : rows) {
        PaintMoon(globe, dust, rock);
        WriteKey("GlobalTexIsMap", near ? "0" : "1");
        WriteKey("GlobalTex1", near ? Paint("near.tga", near) : "");
        for (const double height : {2000, 30, 3}) {
            SCOPED_TRACE(testing::Message()
                         << std::hex << globe << ' ' << dust << ' ' << near << ' ' << std::dec << height);
            const Picture picture = LookAtMoon(height);
            // The most starts at 0 and the least at 3, so that the first pixel can move either.
            std::array<double, 2> tints{0, 3}; // red for each part of blue: the most and the least
            for (const D3DCOLOR pixel : picture.pixels)
                if (const double blue = pixel & 255; blue > 40) {
                    const double tint = (pixel >> 16 & 255) / blue;
                    tints = {std::max(tints[0], tint), std::min(tints[1], tint)};
                }
            EXPECT_NEAR(tints[0], 3, 0.5);
            // Grey has a ratio of 1, so nothing may turn bluish to make up for the brown.
            EXPECT_GT(tints[1], 0.95);
        }
    }
}

// A strip that is longer than others are wide.
TEST_F(OwnPlanet, MayHaveLargePicturesOfItsGround) {
    PaintMoon(0xFF808080, 0xFF808080, 0xFF808080);
    constexpr int length = 9000;
    // Replaces the picture that PaintMoon has just written, whose path is in the keys already, so
    // it has to come after it.
    ASSERT_TRUE(WriteTga(folder + "rock.tga", length, 2, std::vector<std::uint32_t>(2 * length, 0xFF905030)));
    const std::uint32_t seen = LookAtMoon(3).At(Width / 2, Height / 2);
    // The strip has three times as much red as blue. If it were missing, the rest of the moon is
    // grey and would show both alike.
    EXPECT_GT(seen >> 16 & 255, 2 * (seen & 255)) << std::hex << seen;
}

// Their inner edge lies below in the picture.
TEST_F(OwnPlanet, HasItsRingsTheRightWayRound) {
    WriteKey("RingsTex0",
             Paint("ring.tga", [](int, int y) { return y < Side / 2 ? 0xFFFF2020 : 0xFF2020FF; }));
    constexpr double radius = 1000;
    // The rings reach from 1.2 to 2.9 radii, so their two halves meet at 2.05, between the two
    // places that are looked at below.
    const PlanetRings rings(folder, 1.2 * radius, 2.9 * radius, radius);
    // Seen from nearly straight above. The small shift keeps the line of sight off the y axis.
    Draw({0, 6 * radius, -0.1}, [&](const BodyView& view) { rings.Draw(view); });
    const Picture picture = Save("own_ring.png");
    const auto at = [&](double distance) { // to the right of the middle, in radii
        // The distance over the camera's height is the tangent of the angle, and the factor makes
        // it a part of half the width: 1.6 radii lie 0.46 of it from the middle.
        return picture.At(Width / 2 + static_cast<UINT>(distance / 6 * Width / 2 * 1.732), Height / 2);
    };
    const std::uint32_t inside = at(1.6), outside = at(2.5);
    EXPECT_GT(inside >> 16 & 255, 2 * (inside & 255)) << std::hex << inside;
    EXPECT_GT(outside & 255, 2 * (outside >> 16 & 255)) << std::hex << outside;
}

// The log names only files that somebody has to look for.
TEST_F(OwnPlanet, MayBeWithoutGroundAndGlow) {
    folder += "bare/";
    std::filesystem::create_directories(folder);
    // The settings exist but are empty, and the file is closed at the end of this line, before
    // anybody reads it.
    std::ofstream(folder + "planet.ini");
    // Begins before the first object is made, as each of them may complain while it looks for its
    // files.
    testing::internal::CaptureStderr();
    const GroundMap map(folder, TernaRadius * 1000);
    const Landscape landscape(Landscape::Earth, folder, map, TernaRadius);
    const PlanetPlanes planes(PlanetPlanes::Ground(folder, map, TernaRadius), TernaRadius, 256);
    EXPECT_FALSE(FacingPicture(folder + "shroud.tga"));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

// The ground's pixel shader and the painter of what is seen from high up know the same rules: where woods,
// meadows and snow begin, and what they look like.
TEST_F(OwnPlanet, HasTheSameGroundFromNearByAndFromAbove) {
    WriteKey("GlobalTex", Paint("globe.tga", 0xFF70685C));
    WriteKey("AngularSize", "20"); // else it would be too coarse for woods
    for (const char* season : {"", "_winter"}) {
        const auto add = [&](const char* layer, std::uint32_t colour) {
            // The name is a temporary that lasts until Paint returns, so its characters can be
            // handed over.
            Paint((std::string(layer) + season + ".tga").c_str(), colour);
        };
        add("tert", *season ? 0xFFC8D0DC : 0xFF30A020);
        add("terd", 0xFF103008);
        add("terd1", *season ? 0xFF8090A0 : 0xFFC07030);
        add("ters", 0xFF505050);
    }
    const struct {
        double height; // metres
        int noise, woods;
        const char* treeLine;
        bool isWinter = false;
    } rows[] = {{12, 128, 0, ""},         {300, 128, 0, ""},        {300, 100, 0, ""},
                {300, 140, 255, ""},      {300, 170, 255, ""},      {2000, 150, 0, "2300"},
                {2100, 170, 255, "2300"}, {2600, 110, 0, "2300"},   {2700, 128, 255, "2300"},
                {3000, 128, 0, "2300"},   {3000, 128, 0, "3100"},   {5000, 170, 255, ""},
                {300, 128, 0, "", true},  {300, 160, 255, "", true}};
    for (const auto& [height, noise, woods, treeLine, isWinter] : rows) {
        SCOPED_TRACE(testing::Message() << height << " metres, noise " << noise << ", woods " << woods
                                        << ", trees up to " << treeLine << (isWinter ? " in winter" : ""));
        Paint("GlobalInfoMap.tga", 0xFFFFFF00u | static_cast<std::uint32_t>(woods));
        // Each of the three colours becomes the noise itself: 100 gives 0x646464. What runs over
        // changes only alpha.
        WriteKey("NoiseTex", Paint("noise.tga", 0xFF010101u * static_cast<std::uint32_t>(noise)));
        WriteKey("amplitude", std::to_string(2 * height));
        WriteKey("waterl", std::to_string(height));
        WriteKey("TreeLine", treeLine);
        const GroundMap map(folder, TernaRadius * 1000);
        Landscape landscape(Landscape::Earth, folder, map, TernaRadius);
        PlanetPlanes planes(PlanetPlanes::Ground(folder, map, TernaRadius), TernaRadius, 256);
        // The first angle counts from the pole, so the winter rows lie about 44 degrees from the
        // equator and the others about 10.
        const TVector<double> place = SphericalToDirection({isWinter ? 0.8 : 1.4, 0.7}) * (TernaRadius + 59);
        landscape.Follow(place, 100);
        std::uint32_t seen[2]{};
        // The first picture is the landscape's own, the work of its shader. In the second the
        // painted planes are laid over the same landscape, and they are finished before they are
        // drawn.
        for (const bool isPainted : {false, true}) {
            Draw(place, [&](const BodyView& view) {
                landscape.Draw(view);
                if (isPainted) {
                    planes.Finish(view);
                    landscape.DrawPlanes(view, planes, 1, 1);
                }
            });
            seen[isPainted] = Read().At(Width / 2 + 20, Height / 2 + 20);
        }
        // Compared channel by channel, so that a difference in colour can't be made up for by one
        // in brightness.
        for (const int channel : {0, 8, 16})
            EXPECT_NEAR(int(seen[0] >> channel & 255), int(seen[1] >> channel & 255), 7)
                << std::hex << seen[0] << ' ' << seen[1];
    }
}
