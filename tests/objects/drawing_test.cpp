/*
 * Draws small box models through object lists and a shadow picture, and checks single pixels,
 * numbers and log strings of what comes out. The fixture prepares device state, two model files,
 * the camera's matrices and a light, which the tests with pictures share. Those tests render
 * between DevBeginScene() and DevEndScene() and read the picture back afterwards. The test of the
 * drawing order needs no device: its objects append their names to one shared log, which is
 * cleared before each pass.
 */
#include "effects/silhouettes.h"
#include "engine/render/effect.h"
#include "engine/render/scene.h"
#include "objects/artificial_object.h"
#include "objects/object_shadow.h"
#include "objects/shadow_picture.h"
#include "player/ship_tarn.h"
#include "tests/objects/game.h"
#include "tests/objects/location.h"
#include "tests/render/sample_model.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"
#include "world/station.h"

namespace {

std::string BoxModel(float size) {
    ModelWriter model(ModelWriter::Binary);
    model.Open("MDLS", "box", N5mVector(), 2 * size, 0);
    model.Open("GROP", "size", N5mVector(), 2.0f, N5mMatrix().Scaling(size, size, size));
    AddSampleBox(model, {"Default", {}}, {});
    model.Close().Close();
    return model.Finish();
}

// The camera looks along Z, and so does the light.
class DrawnObjects : public Drawing {
protected:
    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        WriteWholeFile("wall.n5t", BoxModel(10));
        WriteWholeFile("ship.n5t", BoxModel(1));
        DevSetRenderState(StateCull, D3DCULL_CW);
        DevSetDepthTest(1);
        N5mMatrix matrix;
        DevSetTransform(TransformView, matrix);
        // The matrix has gone out as the view before it is overwritten here. With a field of view
        // of 1 radian, a point 5 to the right and 30 ahead lands at 5 / 30 / tan(0.5) = 0.31 of
        // the half width. In a picture 64 pixels wide that is about 10 pixels right of the middle.
        N5mMatrix::PerspectiveFov(matrix, 1, 1, 1, 1000);
        DevSetTransform(TransformProjection, matrix, 1);
        D3DLIGHT9 light{};
        light.Type = D3DLIGHT_DIRECTIONAL;
        light.Diffuse = {1, 1, 1, 1};
        light.Direction = {0, 0, 1};
        DevPushLight(light);
    }
    // Undoes SetUp() from its end: the light is popped, and tasks and effects go while what the
    // base has set up still stands.
    void TearDown() override {
        DevPopLight();
        game.DeleteAllTasks();
        ReleaseAllEffects();
        Drawing::TearDown();
    }

    GameApp game;
};

} // namespace

TEST_F(DrawnObjects, GetTheShadowOfThePlayersShip) {
    struct Port : ArtificialObject {
        using ArtificialObject::ArtificialObject;
        bool HasShadow() const override { return true; }
    };
    ArtificialObjectList list(game);
    dmPort record;
    record.Model = "wall.n5t";
    record.LoadDistance = 1;
    Port port(game);
    port.SetSynchronous(true);
    port.InitFromDescription(&record);
    // A million metres out, neighbouring floats lie 0.0625 apart. Positions are doubles, and the
    // camera below is just as far out, so what reaches the screen depends on their difference.
    port.SetPosition({1000000, 0, 40});
    port.SetOrientation(N5mQuaternion::FromAngles(0, 3.1415927f, 0)); // a port looks up along its Z axis
    list.Add(port);

    N5tScene model("ship.n5t", 0);
    struct Shape : ShipTarn {
        using ShipTarn::ShipTarn;
        // Goes past the ship class's own Render(), so that the shadow is that of the plain box set
        // below.
        void Render(DWORD flags, DrawExtra extra) override { LiveObject::Render(flags, extra); }
    } ship(game);
    ship.SetOrientation({});
    ship.SetModel(model.firstRoot);
    ship.SetPosition({1000005, 0, 22}); // between them, to the right
    // The ship is never added to the list. The list finds it through this pointer, as the last
    // check shows, where the shadow is gone with it.
    game.playerShip = &ship;
    game.light.sunDirection = {0, 0, 1};

    const auto draw = [&] {
        DevBeginScene();
        DevClear(ClearTarget | ClearDepth, 0);
        list.Render({{1000000, 0, 0}, {}, ArtificialObjectList::FreeObjects}, 0, {});
        DevEndScene();
        return Read();
    };
    const Picture shadow = draw();
    shadow.SavePng("shadow.png");
    // The middle of the wall stays fully lit. The shadow lies to the right, where the ship meets
    // the wall when it is moved along the light.
    EXPECT_EQ(shadow.At(32, 32), 0xFFFFFFu);
    EXPECT_LT(shadow.At(42, 32) & 0xFF, 0xC0u);
    // A destroyed ship casts nothing although the pointer still leads to it, and having no ship is
    // no error. The pointer is null before the ship, a local, goes out of scope.
    ship.destroyed = true;
    EXPECT_EQ(draw().At(42, 32), 0xFFFFFFu);
    game.playerShip = nullptr;
    EXPECT_EQ(draw().At(42, 32), 0xFFFFFFu);
}

// Two equal boxes share one picture. The one that turns must look different in the very next
// picture. The other changes without turning, and that has to show only after as many draws as
// there are places.
TEST_F(DrawnObjects, KeepTheirShadowsUntilTheyTurnOrSomethingOnThemMoves) {
    struct Shape : ArtificialObject {
        using ArtificialObject::ArtificialObject;
        void Render(DWORD flags, DrawExtra extra) override {
            // Folding changes what is rendered but neither position nor orientation, so comparing
            // those can't reveal it.
            if (!isFolded)
                LiveObject::Render(flags, extra);
        }
        bool isFolded = false;
    } still(game), turning(game);
    N5tScene model("ship.n5t", 0);
    constexpr unsigned places = 4;
    ShadowPicture shadows(places);
    const auto draw = [&] {
        DevBeginScene();
        const ShadowPicture::Cast casts[] = {{still, {0, 0, 1}}, {turning, {0, 0, 1}}};
        IDirect3DTexture9* const drawn = shadows.Draw(casts);
        DevEndScene();
        return ReadPicture(DevGetDevice(), drawn);
    };
    const auto showsCorner = [](const Picture& picture, UINT place) { // of a box that isn't turned
        const UINT side = picture.height;
        // Places lie side by side, each as wide as the picture is high. With a side of 128, place
        // 1 is sampled at x = 128 + 36 = 164, y = 36. That is 7/32 of the side from the place's
        // middle on both axes. An upright box has its corner there, while one turned by 45 degrees
        // (0.785) has a flat side, which ends nearer to the middle.
        return (picture.At(place * side + side * 9 / 32, side * 9 / 32) & 0xFF) > 0x80;
    };
    for (Shape* shape : {&still, &turning}) {
        shape->SetModel(model.firstRoot);
        shape->SetOrientation({});
    }
    const Picture first = draw();
    EXPECT_TRUE(showsCorner(first, 0) && showsCorner(first, 1));
    turning.SetOrientation(N5mQuaternion().FromMatrix(N5mMatrix().RotationZ(0.785f)));
    const Picture turned = draw();
    EXPECT_TRUE(showsCorner(turned, 0));
    EXPECT_FALSE(showsCorner(turned, 1));
    still.isFolded = true;
    // Three draws here and a fourth in the check below: one for each place.
    for (unsigned i = 1; i < places; ++i)
        draw();
    EXPECT_FALSE(showsCorner(draw(), 0));
    // Locals are destroyed in reverse order, so the model goes before the shapes and they have to
    // let go of it first.
    for (Shape* shape : {&still, &turning})
        shape->SetModel(nullptr);
}

TEST(ObjectShadows, FadeWithDistanceAndLowLight) {
    GameApp game;
    ShipTarn ship(game);
    game.playerShip = &ship;
    ArtificialObject object(game);
    object.SetDimensions({200, 0, 0}); // a radius of 100
    // The strength is 0.4 up to the radius and falls in a straight line to 0 at one and a half
    // times that: at 120 it is 0.4 * (150 - 120) / 50 = 0.24. From 150 on, the object isn't near
    // the camera either.
    const struct {
        double distance;
        float strength;
    } distances[] = {{50, 0.4f}, {99.9, 0.4f}, {120, 0.24f}, {149, 0.008f}, {150, 0}, {1000, 0}};
    for (const auto& [distance, strength] : distances) {
        ship.SetPosition({0, distance, 0});
        EXPECT_NEAR(object.GetShadowStrength(), strength, 0.001f) << distance;
        EXPECT_EQ(object.IsNearCamera(), strength > 0) << distance;
    }

    const struct {
        float degreesAbove, factor;
    } lights[] = {{90, 1}, {45, 1}, {5, 0.7036f}, {0, 0}, {-30, 0}};
    for (const auto& [degrees, factor] : lights) {
        const float angle = degrees * 0.017453292f;
        // The vector is the way the light travels: 90 degrees gives (0, -1, 0), straight down, and
        // a negative angle shines from below the horizon, where the factor must be 0.
        const ShadowLight light = BendShadowLight({std::cos(angle), -std::sin(angle), 0}, {0, 1, 0});
        EXPECT_NEAR(light.factor, factor, 0.001f) << degrees;
    }
}

TEST_F(DrawnObjects, AreOutlinedWhenNearAndPointsWhenFar) {
    struct Marker : SilhouetteMarker, SilhouettePoints {
        bool Accepts(LiveObject& object, int&) override { return &object != hidden; }
        void AddPoint(const N5mVector& point) override { points.push_back(point); }
        LiveObject* hidden = nullptr;
        std::vector<N5mVector> points;
    } marker;
    ArtificialObjectList list(game);
    dmLocationObject record;
    record.Model = "ship.n5t";
    record.LoadDistance = 1;
    ArtificialObject near(game), far(game), hidden(game);
    for (ArtificialObject* object : {&near, &far, &hidden}) {
        object->SetSynchronous(true);
        object->InitFromDescription(&record);
        list.Add(*object);
    }
    near.SetPosition({0, 0, 8});
    far.SetPosition({0, 0, 2000});
    // Farther away than the one that becomes a point, so it would add a second point if Accepts()
    // didn't turn it down.
    hidden.SetPosition({0, 0, 3000});
    marker.hidden = &hidden;
    list.Update({});

    DevClear(ClearTarget | ClearDepth | ClearStencil, DevMakeColor(0x20, 0x40, 0x60, 0));
    DevBeginScene();
    list.RenderTransparent({}, marker, marker);
    DevEndScene();
    // Each channel is taken from 0xFF: 0x20 becomes 0xDF, 0x40 becomes 0xBF and 0x60 becomes 0x9F.
    // The corner checked next keeps the cleared colour.
    EXPECT_EQ(Read().At(32, 32), 0xDFBF9Fu) << "the picture is inverted";
    EXPECT_EQ(Read().At(2, 2), 0x204060u);
    ASSERT_EQ(marker.points.size(), 1u);
    EXPECT_EQ(marker.points[0], (N5mVector{0, 0, 2000}));
}

// ---- The list of a location

namespace {

// Stands in for an object in the list and logs its name instead of drawing. A star marks the call
// with a matrix, which the list uses for objects on the ground. The record is a member, so it
// lives as long as the object initialised from it.
struct Listed : ArtificialObject {
    Listed(GameApp& game, const char* name, const TVector<double>& at, int order = 0, int onGround = 0)
        : ArtificialObject(game) {
        record.LoadDistance = 1;
        record.Name = name;
        record.OnGround = onGround;
        InitFromDescription(&record);
        SetPosition(at);
        drawOrder = order;
        SetSynchronous(true);
    }
    void RenderAt(const TVector<double>&, DWORD, DrawExtra) override { log += GetName() + " "; }
    void RenderAtWithMatrix(const TVector<double>&, const N5mMatrix&, DWORD, DrawExtra) override {
        log += "*" + GetName() + " ";
    }
    void AddToScene(Prototype*) override { ++instances; }

    dmLocationObject record;
    int instances = 0;
    static inline std::string log;
};

} // namespace

TEST(ObjectList, DrawsWhatIsNearTheFarthestFirst) {
    GameApp game;
    ArtificialObjectList list(game);
    Listed nearest(game, "nearest", {100, 0, 0}), farther(game, "farther", {0, 200, 0});
    // The drawing order counts before the distance: this one is a metre away, yet it comes ahead
    // of those behind it. With a LoadDistance of 1, an object 200 metres away is drawn and the one
    // at 1001 isn't.
    Listed first(game, "first", {0, 0, 1}, -1), away(game, "away", {0, 0, 1001});
    Listed ground(game, "ground", {0, 0, 300}, 0, 1);
    for (Listed* object : {&nearest, &farther, &first, &away, &ground})
        list.Add(*object);
    const auto draw = [&](ArtificialObjectList::Mode mode, const TVector<double>& camera = {}) {
        Listed::log.clear();
        list.Render({camera, {}, mode}, 0, {});
        return Listed::log;
    };
    EXPECT_EQ(draw(ArtificialObjectList::AllObjects), "first farther nearest ") << "there is no ground";
    auto made = std::make_unique<TestLocation>(game);
    made->hill = -5700;
    ground.place = {0, 1.5707963267948966, 0};
    game.starSystem = std::move(made);
    EXPECT_EQ(draw(ArtificialObjectList::AllObjects), "first *ground farther nearest ");
    EXPECT_EQ(draw(ArtificialObjectList::FreeObjects), "first farther nearest ");
    EXPECT_EQ(draw(ArtificialObjectList::GroundObjects), "*ground ");

    Listed::log.clear();
    // Here the sphere's false leaves out what is inside: "first" at 1 metre and "nearest" at 100
    // are skipped, "farther" at 200 is drawn.
    list.RenderInSphere({}, {{}, 150, false}, 0, {});
    EXPECT_EQ(Listed::log, "*ground farther ");

    // One without a model that can be read is looked for once, not in every frame.
    EXPECT_EQ(nearest.instances, 1);
    EXPECT_TRUE(nearest.IsInScene());
    // From here "nearest" is 1500 metres away and leaves the scene, while "away" is 499 metres
    // off. The update below brings "nearest" back, which adds it a second time.
    EXPECT_EQ(draw(ArtificialObjectList::AllObjects, {0, 0, 1500}), "away ");
    EXPECT_FALSE(nearest.IsInScene());
    list.Update({});
    EXPECT_EQ(nearest.instances, 2);
}
