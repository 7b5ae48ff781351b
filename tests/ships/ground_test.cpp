/*
 * Puts a simple planet under the ships of the fleet and checks landing, saving on the ground,
 * starting below it and heat in the air. The planet is a perfect sphere whose air and heat are
 * plain numbers that a test changes between frames. Heights are distances from its centre in
 * metres, with the ground at 6,000,000.
 */
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "scriptapi/object_members.h"
#include "tests/ships/fleet.h"

namespace {

// Never hit by anything; it only gives the ground an identity that a landed ship can point to.
struct Plain : Collidable {
    bool TestSegment(const TVector<double>&, const TVector<double>&, RayHit&, CollisionKinds) override {
        return false;
    }
};

struct Planet : TarnLocation {
    explicit Planet(dmLocation& record)
        : record(record) {}
    dmLocation* GetDescription() const override { return &record; }
    // In kilometres, unlike the distances in metres below.
    float Radius() const override { return 6000; }
    float SurfaceDistance(const TVector<double>& position, Collidable** surface) override {
        if (surface)
            *surface = &ground;
        return static_cast<float>(position.Length() - 6'000'000);
    }
    N5mVector AtmosphereDensity(const TVector<double>&) const override { return {density, density, density}; }

    dmLocation& record;
    Plain ground;
    float Heat(const TVector<double>& position) const override {
        // With the default of infinity the heat is felt everywhere.
        return position.Length() < hotBelow ? heat : 0;
    }
    float density = 0, heat = 0;
    double hotBelow = std::numeric_limits<double>::infinity(); // metres from its centre
};

class OverPlanet : public Fleet {
protected:
    OverPlanet() {
        place.Radius = 6000;
        auto made = std::make_unique<Planet>(place);
        planet = made.get();
        game.starSystem = std::move(made);
    }
    // Runs before the destructor of Fleet. The ships go while their planet still exists, and the
    // planet goes before the record it refers to, because the game that owns it would outlive that
    // record.
    ~OverPlanet() override {
        game.DeleteAllTasks();
        game.starSystem.reset();
    }

    Planet* planet;
    // The only contact point is 2 below the centre, so a landed ship has its centre at 6,000,002.
    dmShipInfo& type = AddType("lander", "[Ship]\nDimentionsX=4\nDimentionsY=3\nDimentionsZ=8\n"
                                         "Point0X=0\nPoint0Y=-2\nPoint0Z=0\n");
};

} // namespace

TEST_F(OverPlanet, StandsWhereItWasSavedAndIsSavedWhereItStands) {
    dmShip& record = AddRecord(type);
    record.OnGround = 1;
    record.Altitude = 1;
    record.Latitude = 1.5707963; // where its top looks up
    Ship& ship = AddShip(record);
    Fly(Frame);
    EXPECT_EQ(ship.GetCollidable(), &planet->ground);
    EXPECT_NEAR(ship.GetDistanceFromCentre(), 6'000'002, 0.1);
    EXPECT_EQ(ship.GetGearPosition(), 0);
    EXPECT_EQ(TakeEvents(), "ShipLanded ");

    // The distance is read between SaveState and AfterSave, because only there does the record
    // hold the height meant for the file: 1.5 above the ground, half of DimentionsY=3. AfterSave
    // puts the real position back. In flight both are the same.
    const auto save = [&] {
        ship.SaveToDescription();
        ship.SaveState(record);
        const double distance = record.CentreDistance();
        ship.AfterSave(record);
        EXPECT_NEAR(record.CentreDistance(), ship.GetDistanceFromCentre(), 0.01);
        return distance;
    };
    EXPECT_NEAR(save(), 6'000'001.5, 0.1) << "on its feet";
    ship.SetCollidable(nullptr);
    EXPECT_EQ(TakeEvents(), "ShipTakeOff ");
    ship.SetPosition({0, 6'004'000, 0});
    EXPECT_NEAR(save(), 6'004'000, 0.01);
}

// Wherever a script has put it. One in a dock below the ground is at home there.
TEST_F(OverPlanet, BeginsOverTheGroundAndNotInsideOfIt) {
    // The centre of the planet and a place 10 metres under its surface. Both a new ship and one
    // moved by MoveObject are lifted out, unless the record names a dock.
    for (const double distance : {0.0, 5'999'990.0}) {
        dmShip& record = AddRecord(type);
        record.Altitude = distance;
        Ship& ship = AddShip(record);
        EXPECT_GT(ship.GetDistanceFromCentre(), 6'000'010) << distance;
        MoveObject(record, {0, distance, 0});
        EXPECT_GT(ship.GetDistanceFromCentre(), 6'000'010) << distance;
        EXPECT_GT(ship.altitude, 10) << "the script that moves it asks at once";
        record.DockingObjectName = "Hangar";
        EXPECT_NEAR(AddShip(record).GetDistanceFromCentre(), distance, 1);
    }
}

TEST_F(OverPlanet, LandsOnItsGearHoweverItFlew) {
    dmShip& record = AddRecord(type);
    Ship& ship = AddShip(record);
    Fly(Frame);
    for (const N5mVector axis : {N5mVector{1, 0, 0}, {0, 0, 1}, {1, 1, 1}})
        for (const float angle : {0.0f, 0.7f, 1.5707963f, 3.1415927f, 4.7f}) {
            // Each round starts in flight again, so that no landing profits from the one before.
            ship.SetCollidable(nullptr);
            ship.SetPosition({0, 6'004'000, 0});
            ship.SetOrientation(N5mQuaternion().SetAxisAngle(WithLength(axis, 1), angle));
            record.OnGround = 1;
            ship.PlaceOnGround();
            EXPECT_GT(ToWorld(ship.GetOrientation(), {0, 1, 0}).y, 0.999f) << angle;
            EXPECT_NEAR(ship.GetDistanceFromCentre(), 6'000'002, 0.1);
            EXPECT_NEAR(ship.altitude, 2, 0.1);
        }
}

TEST_F(OverPlanet, HeatsUpInItsAir) {
    struct Warned : Ship {
        using Ship::Ship;
        void OnAtmosphereEntered() override { heard += "air "; }
        void OnDenseAtmosphereEntered() override { heard += "dense "; }
        void OnOverheating() override { heard += "hot "; }
        void OnOverheatDanger() override { heard += "danger "; }
        bool IsComputerControlled() const override { return isFlown; }
        bool isFlown = false;
        std::string heard;
    };
    Warned& ship = AddShip<Warned>(AddRecord(type));
    Fly(Frame);
    planet->density = 0.2f;
    Fly(1);
    EXPECT_EQ(ship.heard, "air ");
    planet->density = 0.9f;
    // Only the new warning is expected each time, as those already given are not repeated. Update
    // is called without the solver, so the ship still has the speed just set.
    for (const auto& [speed, heard] :
         {std::pair{300.0f, "dense "}, {1500.0f, "hot "}, {1800.0f, "danger "}}) {
        ship.heard.clear();
        ship.SetVelocity({speed, 0, 0});
        ship.Update();
        EXPECT_EQ(ship.heard, heard) << speed << " " << ship.GetAtmosphereHeat();
    }
    planet->density = 0;
    Fly(3);
    EXPECT_LT(ship.GetAtmosphereHeat(), 0.1f);
    ship.SetAtmoFire(2.5f);
    Fly(Frame);
    // The 2.5 set above is cut to 1.
    EXPECT_EQ(ship.GetAtmosphereHeat(), 1);
    ship.SetAtmoFire(0);
    Fly(3);
    ship.heard.clear();
    planet->heat = 0.5f; // of a star
    Fly(Frame);
    EXPECT_EQ(ship.heard, "hot ");
    planet->heat = 5;
    planet->hotBelow = 6'100'000;
    // This is 20 km above the hot zone, where a resting ship hears nothing. Falling at 8000 metres
    // a second it would be inside in 2.5 seconds, so the warning comes while its own heat is still
    // below 0.1.
    ship.SetPosition({0, 6'120'000, 0});
    ship.heard.clear();
    Fly(3);
    EXPECT_EQ(ship.heard, "");
    ship.SetVelocity({0, -8000, 0});
    ship.Update();
    EXPECT_EQ(ship.heard, "danger ") << "while it can still turn back";
    // A frame under the computer's control lies between the two warnings, so the same danger is
    // announced again when control returns.
    ship.isFlown = true;
    ship.Update();
    ship.isFlown = false;
    ship.heard.clear();
    ship.OverridePhysics(false);
    ship.Update();
    EXPECT_EQ(ship.heard, "danger ") << "who gets it back there must know it";
    EXPECT_LT(ship.GetAtmosphereHeat(), 0.1f);

    planet->density = 1.3f; // crushes it
    Fly(Frame);
    EXPECT_TRUE(ship.IsExploded());
    EXPECT_FALSE(ship.IsPhysicsEnabled());
}
