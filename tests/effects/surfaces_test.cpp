/*
 * Tests two kinds of surface by the pixels they leave. The water is drawn from several heights and
 * angles over a sky of one colour, so that a pixel that still has this colour shows no water. The
 * emblems are drawn on a small model of three planes, made here together with their textures: the
 * nodes are built first, then emblems are set, and each drawing stands between PrepareNodes and
 * RestoreNodes.
 */
#include "effects/emblems.h"
#include "effects/water_surface.h"
#include "tests/effects/stage.h"

#include <fstream>

namespace {

class Surfaces : public Stage {
protected:
    Surfaces()
        : Stage(320, 240) {}

    // Stands at a height over the water and looks north, down by an angle, with its head to one side.
    Picture DrawWater(WaterSurface& water, float height, double down, double tilt = 0) {
        BeginPicture(0x6080A0, 0x6080A0);
        N5mMatrix eye, projection;
        // The eye looks at a point one unit away. With the Z axis as up, the angle must stay short
        // of straight down, 1.5708, where the two would be parallel and leave no side to choose.
        N5mMatrix::LookAt(eye, {0, 0, height}, {0, float(std::cos(down)), height - float(std::sin(down))},
                          {0, 0, 1});
        eye.MultiplySelf(RotationZMatrix(tilt));
        N5mMatrix::PerspectiveFov(projection, 1, 4. / 3, 1, 60000);
        DevSetTransform(TransformProjection, projection, 1);
        DevSetTransform(TransformView, eye);
        water.Render(eye, projection);
        return EndPicture();
    }
};

} // namespace

TEST_F(Surfaces, WaterReachesFromBelowToTheHorizon) {
    std::filesystem::create_directory("Sea");
    // The stream is a temporary, closed at the end of this statement, so the file is complete
    // before WaterSurface is made for the folder.
    std::ofstream("Sea/planet.ini")
        << "[Water]\nReflectionTexture=Resources\\water_sky.tga\n"
           "EMBMTexture=Resources\\water_waves.tga\nSunTexture=Resources\\water_sun.tga\n";
    WaterSurface water("Sea\\");
    const D3DCOLOR sky = 0x6080A0;
    Sheet sheet(4);
    for (const double sunHeight : {0.1, 1.2}) {
        // The direction runs down from the sun, which stands this many radians up: 0.1 is close to
        // the horizon, 1.2 is about 69 degrees.
        water.SetSunDirection({0, float(-std::cos(sunHeight)), float(-std::sin(sunHeight))});
        for (const auto& [height, down, tilt] :
             {std::tuple{20.0f, 0.0, 0.0}, {300.0f, 0.5, 0.0}, {20.0f, 0.1, 0.7}, {50.0f, 1.5, 0.0}}) {
            const Picture picture = DrawWater(water, height, down, tilt);
            sheet.Add(picture);
            // Looking level puts the horizon at row 120 of 240; the rows next to it, 111 to 123,
            // are left out of the check.
            if (down == 0) {
                EXPECT_EQ(picture.At(160, 110), sky);
                for (UINT y = 124; y < Height; ++y)
                    for (const UINT x : {0u, 160u, 319u})
                        EXPECT_NE(picture.At(x, y), sky) << x << ", " << y;
            }
            // Half the field of view up and down is about 0.39 radians, so at 1.5 even the top of
            // the picture looks 1.1 below the horizon and must be water.
            if (down > 1) {
                EXPECT_NE(picture.At(0, 0), sky);
            }
        }
    }
    sheet.Save("water.png"); // to be looked at
    EXPECT_EQ(DrawWater(water, 20, -1).At(160, 239), sky) << "it looks up";
    for (const auto& [height, glitter] : {std::pair{1.5707963f, 1.0f}, {0.0f, 0.5f}, {-0.5235988f, 0.0f}}) {
        water.SetSunDirection({std::cos(height), 0, -std::sin(height)});
        EXPECT_NEAR(water.GetGlitter(), glitter, 1e-4);
    }
}

namespace {

// A plane as models have them, in a group of its name.
N5tNode* MakePlane(const char* name, float y) {
    // Five floats a vertex, position and then texture place, hence the stride of 20 bytes; four
    // such vertices make a strip of two triangles, 4 wide and 1 high.
    const float corners[] = {-2, y, 0, 0, 0, 2, y, 0, 1, 0, -2, y + 1, 0, 0, 1, 2, y + 1, 0, 1, 1};
    MeshData mesh;
    mesh.vertices.reset(DevMakeVertexBuffer(corners, sizeof corners, VertexPosition | VertexTexture1));
    mesh.material = std::make_unique<N5tMaterial>();
    mesh.material->Parse("DEFAULT", "", 0);
    mesh.material->textureCount = 1;
    mesh.material->colours.Emissive = mesh.material->colours.Diffuse = {1, 1, 1, 1};
    mesh.vertexFormat = VertexPosition | VertexTexture1;
    mesh.stride = 20;
    mesh.vertexCount = 4;
    mesh.primitiveType = D3DPT_TRIANGLESTRIP;
    mesh.primitiveCount = 2;
    auto* group = new N5tGrop(name, {}, 100);
    (new N5tObject("mesh", {}, 100, std::move(mesh)))->AttachTo(group);
    return group;
}

void WriteTga(const char* name, int width, const std::vector<D3DCOLOR>& columns) {
    std::ofstream file(name, std::ios::binary);
    const char header[18] = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, char(width), 0, char(width), 0, 32, 8};
    file.write(header, sizeof header);
    // Every row is the same and is shared out among the colours: with 8 pixels and 2 colours, x *
    // 2 / 8 gives 0 for pixels 0 to 3 and 1 for 4 to 7.
    for (int i = 0; i < width * width; ++i)
        file.write(reinterpret_cast<const char*>(
                       &columns[std::size_t(i % width) * columns.size() / std::size_t(width)]),
                   4);
}

} // namespace

TEST_F(Surfaces, ShipsWearEmblems) {
    WriteTga("red.tga", 8, {0xFFFF0000});
    WriteTga("green.tga", 8, {0xFF00FF00});
    WriteTga("stars.tga", 8, {0xFFFFFFFF, 0xFF0000FF});
    {
        N5tGrop model("ship", {}, 100);
        for (const auto& [name, y] :
             {std::pair{"InSignPlane_0_1", 2.0f}, {"NumberPlane_1_1", 0.0f}, {"StarsPlane_0_1", -2.0f}})
            MakePlane(name, y)->AttachTo(&model);
        ResourceCache textures;
        Emblems emblems(textures);
        emblems.BuildNodes(model);
        for (const Emblems::Row row : {Emblems::InSigns, Emblems::Stars, Emblems::Numbers})
            EXPECT_EQ(emblems.CountColumns(row), 1u) << row;
        view = N5mMatrix().TranslationXYZ(0, 0, 10);
        const auto draw = [&] {
            BeginPicture(0, 0);
            DevSetRenderState(StateCull, 1);
            emblems.PrepareNodes(true);
            model.Draw(DrawUnculled);
            emblems.RestoreNodes(true);
            return EndPicture();
        };
        const Picture bare = draw();
        EXPECT_EQ(At(bare, 0, 2.5f).Sum(), 0) << "planes without an emblem are hidden";

        emblems.SetEmblem(Emblems::InSigns, 0, 0, "red.tga", "");
        emblems.SetEmblem(Emblems::InSigns, 7, 0, "red.tga", "");
        emblems.SetEmblem(Emblems::Stars, 0, 0.5f, "stars.tga", "");
        DevBeginScene();
        // Fills two of the plane's four cells. Each is 1 metre wide, from -2 to 2: empty, red,
        // green, empty, as the samples below expect.
        emblems.BuildEmblem(Emblems::Numbers, 0, {"red.tga", "green.tga"}, {}, {1, 1});
        DevEndScene();
        const Picture dressed = draw();
        dressed.SavePng("emblems.png");
        const auto colour = [&](float x, float y) {
            const Seen seen = At(dressed, x, y);
            // Red counts 4, green 2 and blue 1, so 4 is red alone and 0 is dark.
            return (seen.r > 128) << 2 | (seen.g > 128) << 1 | (seen.b > 128);
        };
        EXPECT_EQ(colour(0, 2.5f), 4);
        EXPECT_EQ(colour(-0.5f, 0.5f), 4);
        EXPECT_EQ(colour(0.5f, 0.5f), 2);
        EXPECT_EQ(colour(-1.5f, 0.5f), 0) << "two cells of four are empty";
        // The plane's texture place here is 0.5 / 4 = 0.125; the shift of 0.5 given above makes it
        // 0.625, which is in the blue half.
        EXPECT_EQ(colour(-1.5f, -1.5f), 1) << "the right half of the stars";

        const DrawCallback unseen = [](N5tNode&, int, int) { return 0; };
        BeginPicture(0, 0);
        emblems.PrepareNodes(true);
        model.Draw(DrawUnculled | DrawWithCallback, &unseen);
        emblems.RestoreNodes(true);
        EXPECT_EQ(At(EndPicture(), -1.5f, -1.5f).Sum(), 0) << "a ship's shadow has no stars";

        emblems.Clear();
        EXPECT_EQ(emblems.CountColumns(Emblems::Stars), 0u);
        emblems.BuildNodes(model); // for another ship of the type
        EXPECT_EQ(model.FindByName("StarsPlane_0_1")->firstChild->firstChild->firstChild, nullptr);
    }
}
