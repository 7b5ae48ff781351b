/*
 * Checks that the place of an object survives the way from a record into the game and back, and
 * that objects on the ground keep to it as it rises, turns or tilts. Tests make a record in the
 * planet, add an object from it, change the test location where needed and compare positions after
 * an update. The expected values come from a planet of 6000 m with a hill of 50 m, where longitude
 * 0 lies along X and longitude 90 along Z.
 */
#include "objects/artificial_object.h"
#include "objects/physics_settings.h"
#include "tests/objects/game.h"
#include "tests/objects/location.h"
#include "world/location.h"
#include "world/position.h"

namespace {

constexpr double degree = RadiansPerDegree;

// Objects come from records and go back into them.
class Places : public testing::Test {
protected:
    // The game owns the location. The plain pointer is kept so that tests can change it, and it
    // holds as long as the game keeps its star system.
    Places() {
        planet.Radius = 6;
        auto made = std::make_unique<TestLocation>(game);
        location = made.get();
        game.starSystem = std::move(made);
    }

    template <class Object>
    Object& Add(dmLocationObject& record) {
        auto* object = new Object(game);
        game.AddTask(object);
        object->InitFromDescription(&record);
        return *object;
    }

    // Takes degrees and stores radians. The planet owns the record, so the reference stays good
    // after the call.
    dmLocationObject& Record(double latitude, double longitude, double altitude, bool onGround) {
        dmLocationObject& record = *planet.AddObject(std::make_unique<dmLandscapeObject>());
        record.Latitude = latitude * degree;
        record.Longitude = longitude * degree;
        record.Altitude = altitude;
        record.OnGround = onGround;
        record.Orientation = N5mQuaternion::FromAngles(0.1f, 0.2f, 0.3f);
        return record;
    }

    static void ExpectNear(const TVector<double>& a, const TVector<double>& b) {
        EXPECT_LT((a - b).Length(), 0.001) << a.x << " " << a.y << " " << a.z;
    }

    // Declared before game, so the records are still there while the game and its objects are
    // destroyed.
    dmPlanet planet;
    GameApp game;
    TestLocation* location;
};

} // namespace

TEST_F(Places, AreTheSameAfterTwoSaves) {
    struct Plain : LiveObject {
        explicit Plain(GameApp& game)
            : LiveObject(game, nullptr, 1) {}
    };
    struct Case {
        double latitude, longitude, altitude;
    };
    for (const Case& at :
         {Case{10, 80, 7000}, {-30, 280, 8000}, {0, 180, 7000}, {90, 0, 9000}, {89.99999999, 200, 7000}})
        for (const bool onGround : {false, true})
            for (const bool artificial : {false, true}) {
                SCOPED_TRACE(testing::Message() << at.latitude << ", " << onGround << artificial);
                // On the ground the altitude counts from the terrain, so 7000 becomes 1000.
                const double altitude = onGround ? at.altitude - 6000 : at.altitude;
                dmLocationObject& record = Record(at.latitude, at.longitude, altitude, onGround);
                // Its last digit changes whenever it is made one long.
                constexpr N5mQuaternion turned{0.7047395f, 0.7048087f, -0.030133674f, 0.07535773f};
                record.Orientation = turned;
                TVector<double> first;
                // Round 0 gives the position to compare with. Rounds 1 and 2 build a new object
                // from a record that has been saved once and twice, so an error made in each save
                // would add up.
                for (int round = 0; round < 3; ++round) {
                    LiveObject* object = nullptr;
                    if (artificial) {
                        auto& placed = Add<ArtificialObject>(record);
                        placed.offset = {0.01, 0.02, 0}; // as small bodies set it
                        // The offset shifts the object but must stay out of the record. If it were
                        // saved, each round would add it again, and 0.01 is ten times what
                        // ExpectNear lets pass.
                        placed.UpdatePlacement();
                        object = &placed;
                    } else {
                        object = &Add<Plain>(record);
                    }
                    if (round == 0)
                        first = object->GetPosition();
                    ExpectNear(object->GetPosition(), first);
                    object->SaveToDescription();
                    object->SaveState(record);
                    object->AfterSave(record);
                    EXPECT_NEAR(record.Altitude, altitude, 0.001);
                    // This comparison is exact, so the orientation has to come back as it was read
                    // and not normalised on the way.
                    EXPECT_EQ(record.Orientation, turned);
                    game.RemoveTask(object);
                }
            }
}

TEST_F(Places, OnGroundFollowTheTerrain) {
    auto& object = Add<ArtificialObject>(Record(0, 90, 10, true));
    object.UpdatePlacement();
    // This is 6000 of radius, 50 of hill and 10 of altitude.
    ExpectNear(object.GetPosition(), {0, 0, 6060});
    location->hill = 150;
    object.UpdatePlacement();
    ExpectNear(object.GetPosition(), {0, 0, 6070}); // a tenth of the way
    // With true the object skips the gradual approach and goes straight to 6000 + 150 + 10.
    object.UpdatePlacement(true);
    ExpectNear(object.GetPosition(), {0, 0, 6160});
}

TEST_F(Places, OnGroundTurnWithThePlanet) {
    SetGlobalPhysicsFlags(TurnWithPlanets);
    game.clock.frameTime = 0.005f;
    location->rate = 0.0001f;
    dmLocationObject& record = Record(0, 90, 0, true);
    const N5mQuaternion before = record.Orientation;
    auto& object = Add<ArtificialObject>(record);
    object.UpdatePlacement();
    // At 0.0001 radians a second this makes 0.1 radians. One frame moves the object by about 3 mm,
    // so the result also shows that such small steps are not lost to rounding.
    for (int frame = 0; frame < 200000; ++frame) // a thousand seconds
        object.Update();
    SetGlobalPhysicsFlags(0x22);
    const TVector<double> turned = object.GetPosition();
    ExpectNear(turned, {6050 * std::sin(0.1), 0, 6050 * std::cos(0.1)});
    // Places the object afresh from the latitude and longitude it keeps. If the turn had moved the
    // position alone, the object would jump back by about 600 m.
    object.UpdatePlacement(true);
    EXPECT_LT((object.GetPosition() - turned).Length(), 0.1);

    object.SaveToDescription();
    // The object and its record must both have turned by 0.1 radians about Y. Turned vectors are
    // compared because a quaternion and its negative stand for the same rotation.
    for (const N5mQuaternion& now : {object.GetOrientation(), record.Orientation}) {
        N5mVector ahead, aheadBefore, expected;
        before.RotateVector(aheadBefore, {1, 0, 0});
        aheadBefore.TransformDirection(expected, N5mMatrix().RotationY(0.1));
        now.RotateVector(ahead, {1, 0, 0});
        EXPECT_LT((ahead - expected).Length(), 0.0002f);
    }
}

TEST_F(Places, OnTiltedGroundTiltAndStraightenUp) {
    auto& object = Add<ArtificialObject>(Record(0, 0, 0, true));
    const N5mQuaternion straight = object.GetOrientation();
    // Takes the first orientation out of the present one, which leaves the tilt alone. Level
    // ground gives (1, 0, 0).
    const auto up = [&] {
        N5mVector out;
        N5mQuaternion own;
        straight.Inverse(own).MultiplyInPlace(object.GetOrientation());
        return own.RotateVector(out, {1, 0, 0}); // up from the ground, at this place
    };
    // The frame of a place on the ground: X to the west, Y to the north, Z up.
    location->ground.matrix = {{0, 0, -1}, {0, 1, 0}, {1, 0, 0}, {}};
    location->ground.tilts = true;
    object.UpdatePlacement();
    EXPECT_NEAR(up().x, 1, 0.0001f);
    // Leans the ground by half a radian from X towards Y, so the y of up becomes sin 0.5, about
    // 0.479. One update is enough for this, unlike a change of height.
    location->ground.matrix = location->ground.matrix * N5mMatrix().RotationZ(0.5);
    object.UpdatePlacement();
    EXPECT_NEAR(up().y, std::sin(0.5f), 0.0001f);
    // The object has to stand straight again, so the tilt must not have gone into the orientation
    // it keeps.
    location->ground.tilts = false;
    object.UpdatePlacement();
    EXPECT_NEAR(up().x, 1, 0.0001f);
}

TEST_F(Places, OnAsteroidsAreOnTheirSurface) {
    struct Case {
        double latitude, altitude;
        TVector<double> place;
    };
    // In the north the trace finds the surface at 50, half the radius, and 5 of altitude make 55.
    // In the south it finds nothing, so the full radius counts and the object is 105 below the
    // centre.
    for (const Case& at : {Case{90, 5, {1000, 55, 0}}, Case{-90, 5, {1000, -105, 0}}}) {
        dmLocationObject& record = Record(at.latitude, 40, at.altitude, false);
        record.AsteroidIndex = 3;
        auto& object = Add<ArtificialObject>(record);
        object.UpdatePlacement();
        ExpectNear(object.GetPosition(), at.place);
        object.SaveToDescription();
        EXPECT_EQ(record.Latitude, at.latitude * degree);
        // All longitudes meet at a pole, so 40 cannot be worked out from the position and has to
        // be kept. In the same way the northern altitude comes back as 5, not as the -45 that the
        // radius of 100 would give.
        EXPECT_EQ(record.Longitude, 40 * degree);
        EXPECT_EQ(record.Altitude, at.altitude);
    }
}
